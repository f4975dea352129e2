import { wait } from '../../models/wait';

/** How often the picture is searched for a code, in ms. */
const INTERVAL = 100;
/** In pixels: enough for the finest codes, and searched in a few milliseconds. */
const MAX_SIDE = 720;
/** In ms: time to turn away from a code that was read, before it is read again. */
const PAUSE = 3000;

/** A camera whose picture a video element shows. */
export class Camera {
  private opening?: Promise<MediaStream>;
  /** The search that gets the next code. */
  private search?: object;
  private lastText?: string;

  constructor(private readonly video: HTMLVideoElement) {
    video.muted = true;
    video.playsInline = true;
  }

  private get track(): MediaStreamTrack | undefined {
    return (this.video.srcObject as MediaStream | null)?.getVideoTracks()[0];
  }

  get deviceId(): string | undefined {
    return this.track?.getSettings().deviceId;
  }

  /** Whether the camera has a light. Known of an open camera only. */
  get hasLight(): boolean {
    return !!(this.track?.getCapabilities?.() as { torch?: boolean } | undefined)?.torch;
  }

  /** Opens a camera, for which the device may ask the user. One that is open stays as it is. */
  async open(wanted: MediaTrackConstraints): Promise<void> {
    // Phones take it away while the app is in the background.
    if (this.track?.readyState === 'ended') this.release();
    const video = { width: { ideal: 1280 }, height: { ideal: MAX_SIDE }, ...wanted };
    const opening = (this.opening ??= navigator.mediaDevices.getUserMedia({ video }));
    try {
      const stream = await opening;
      if (this.opening !== opening) return; // Closed meanwhile.
      if (this.video.srcObject === stream) return;
      this.video.srcObject = stream;
      this.play();
    } catch (error) {
      if (this.opening === opening) this.opening = undefined;
      throw error;
    }
  }

  /** Opens another camera in place of this one. A search for a code goes on. */
  change(wanted: MediaTrackConstraints): Promise<void> {
    // Many phones open one at a time.
    this.release();
    return this.open(wanted);
  }

  /** Closes the camera, also one that is still being opened. */
  close(): void {
    this.search = undefined;
    this.lastText = undefined;
    this.release();
  }

  play(): void {
    // Refused only if it is paused or closed at once.
    this.video.play().catch(() => undefined);
  }

  /** Shows a still picture, in which nobody searches. */
  pause(): void {
    this.video.pause();
    this.search = undefined;
  }

  async setLight(torch: boolean): Promise<void> {
    await this.track?.applyConstraints({ advanced: [{ torch } as MediaTrackConstraintSet] });
  }

  /** The text of the next QR code. Undefined if the camera stops first, or someone asks anew. */
  async readCode(): Promise<string | undefined> {
    const search = (this.search = {});
    const { decodeQR } = await import('qr/decode.js');
    const context = document
      .createElement('canvas')
      .getContext('2d', { willReadFrequently: true })!;
    const startedAt = performance.now();
    while (this.search === search) {
      const picture = this.takePicture(context);
      try {
        const text = picture && decodeQR(picture);
        const isDue = text !== this.lastText || performance.now() - startedAt > PAUSE;
        if (text !== undefined && isDue) return (this.lastText = text);
      } catch {
        // There is no code in this picture.
      }
      await wait(INTERVAL);
    }
    return undefined;
  }

  private release(): void {
    const stop = (stream: MediaStream) => stream.getTracks().forEach((track) => track.stop());
    this.opening?.then(stop, () => undefined);
    this.opening = undefined;
    this.video.srcObject = null;
  }

  /** The square in the middle, which is where people hold a code. */
  private takePicture(context: CanvasRenderingContext2D): ImageData | undefined {
    const { videoWidth, videoHeight } = this.video;
    const side = Math.min(videoWidth, videoHeight);
    if (!side) return undefined;
    const size = Math.min(side, MAX_SIDE);
    if (context.canvas.width !== size) Object.assign(context.canvas, { width: size, height: size });
    const [left, top] = [(videoWidth - side) / 2, (videoHeight - side) / 2];
    context.drawImage(this.video, left, top, side, side, 0, 0, size, size);
    return context.getImageData(0, 0, size, size);
  }
}

export function isRefusal(error: unknown): boolean {
  return (error as DOMException).name === 'NotAllowedError';
}

/** The device has none. Some engines say that none is as wanted, although any would do. */
export function isNoCamera(error: unknown): boolean {
  return ['NotFoundError', 'OverconstrainedError'].includes((error as DOMException).name);
}

export async function listCameras(): Promise<MediaDeviceInfo[]> {
  const devices = await navigator.mediaDevices.enumerateDevices();
  return devices.filter(({ kind }) => kind === 'videoinput');
}

/** Tells when a camera is plugged in or out. Gives what ends that. */
export function onCamerasChange(handler: () => void): () => void {
  // Browsers hide them from pages that are not safe.
  const devices = navigator.mediaDevices as MediaDevices | undefined;
  devices?.addEventListener('devicechange', handler);
  return () => devices?.removeEventListener('devicechange', handler);
}
