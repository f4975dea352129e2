/** What the scanner page needs of the part that shows the camera. */
export interface ScannerView {
  /** The page is shown, or the app is back on screen. */
  enter(): void;
  /** Frees the camera. */
  leave(): void;
  /** Looks for the next code. After each one it waits to be asked. */
  restart(): void;
}
