/*
 * Wraps the platform's scanner and remembers what its answers say about permission, light and
 * camera. Getting ready starts in `gentleInitialize` or `initialize`, and both end in
 * `completeInitialization`, which stores the status, marks the provider as initialized and
 * publishes `scannerServiceInitialized`. Screens then read the result through `getCapabilities`.
 * The light and camera flags record the last switch that succeeded here; they are not read back
 * from the scanner.
 */
import { Injectable, inject } from '@angular/core';
import { QrScanner, type ScannerStatus } from '../../platform/qr-scanner/qr-scanner';
import { EventsProvider } from '../events/events.provider';
import { Logger } from '../logger/logger';

/** The phone's scanner, and what is known of it. Each scanner screen has one of its own. */
@Injectable()
export class ScanProvider {
  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly scanner = inject(QrScanner);

  /**
   * Turns false when `prepare` fails. Nothing here turns it back, so a later success still reports
   * no camera.
   */
  private isAvailable = true;
  /**
   * Until the first answer arrives, each flag taken from it reads as false.
   */
  private status: ScannerStatus = {};

  /**
   * Set by the first `gentleInitialize` and not cleared by `reinitialize`.
   */
  private initializeStarted = false;
  private initializeCompleted = false;
  private lightEnabled = false;
  frontCameraEnabled = false;

  /** Readies the camera if that takes no question to the user. */
  async gentleInitialize(): Promise<void> {
    if (this.initializeStarted) {
      // Later calls only refresh the status and publish the event again. The caller does not wait
      // for that.
      void this.scanner.getStatus().then((status) => this.completeInitialization(status));
      return;
    }
    // Set before the first wait, so that a second call in the meantime does not prepare the camera
    // too.
    this.initializeStarted = true;
    this.logger.debug('Trying to pre-initialize the scanner');
    const status = await this.scanner.getStatus();
    this.checkCapabilities(status);
    if (status.authorized) {
      this.logger.debug('Camera permission already granted.');
      await this.initialize();
    } else {
      this.logger.debug('Camera permission not yet granted: the scanner waits.');
      // Counts as initialized even without permission: listeners are told, and `hasPermission` is
      // false.
      this.completeInitialization(status);
    }
  }

  /** Readies the camera, for which the phone may ask the user. */
  async initialize(): Promise<void> {
    this.logger.info('Initializing scanner...');
    try {
      this.completeInitialization(await this.scanner.prepare());
    } catch (error) {
      this.isAvailable = false;
      this.logger.error(error);
      // A failure still completes the initialization, so that those who wait for the event hear of
      // it and find `isAvailable` false.
      this.completeInitialization(await this.scanner.getStatus());
    }
  }

  /**
   * Returns before the camera is ready; `isInitialized` gives false until the new attempt ends.
   */
  reinitialize(): void {
    this.initializeCompleted = false;
    this.scanner.destroy();
    void this.initialize();
  }

  isInitialized(): boolean {
    return this.initializeCompleted;
  }

  /** Shows what the camera sees. */
  async activate(): Promise<void> {
    this.logger.info('Activating scanner...');
    const status = await this.scanner.show();
    // Showing the picture counts as initialized as well, but publishes no event.
    this.initializeCompleted = true;
    this.checkCapabilities(status);
  }

  /** The text of the next code. Undefined if the scanner stops first, or someone asks anew. */
  async scan(): Promise<string | undefined> {
    this.logger.info('Scanning...');
    const text = await this.scanner.scan();
    // An empty text would count as a success: only undefined stands for a scan that ended without
    // a code.
    if (text !== undefined) this.logger.debug('Scan success');
    return text;
  }

  pausePreview(): void {
    this.scanner.pausePreview();
  }

  resumePreview(): void {
    this.scanner.resumePreview();
  }

  /**
   * Does not wait for the light to go out, and ignores a failure of that. The flag is cleared at
   * once, so a second call goes straight to hiding.
   */
  deactivate(): void {
    this.logger.info('Deactivating scanner...');
    if (this.lightEnabled) {
      this.scanner.disableLight().catch(() => undefined);
      this.lightEnabled = false;
    }
    this.hide();
    this.destroy();
  }

  hide(): void {
    this.scanner.hide();
  }

  destroy(): void {
    this.scanner.destroy();
  }

  /** Tells whether it is on now. */
  async toggleLight(): Promise<boolean> {
    this.logger.info('Toggling light...');
    const isOn = this.lightEnabled;
    try {
      await (isOn ? this.scanner.disableLight() : this.scanner.enableLight());
    } catch (error) {
      this.logger.error(`Scan Provider Error (${isOn ? 'disableLight' : 'enableLight'})`, error);
      // The flag is still unchanged here, so the next call tries the same switch again.
      throw error;
    }
    return (this.lightEnabled = !isOn);
  }

  /** Tells whether the front camera is in use now. */
  async toggleCamera(): Promise<boolean> {
    this.logger.info('Toggling camera...');
    const isFront = this.frontCameraEnabled;
    try {
      await (isFront ? this.scanner.useBackCamera() : this.scanner.useFrontCamera());
    } catch (error) {
      const step = isFront ? 'useBackCamera' : 'useFrontCamera';
      this.logger.error(`Scan Provider Error (${step})`, error);
      throw error;
    }
    // The light went out with the other camera, and most front cameras have none.
    this.lightEnabled = false;
    // Asked anew, as the capabilities depend on the camera in use: `canEnableLight` may be true
    // for the back one and false for the front one.
    this.checkCapabilities(await this.scanner.getStatus());
    return (this.frontCameraEnabled = !isFront);
  }

  /** Where the user can let the app use the camera. */
  openSettings(): void {
    this.logger.info('Attempting to open device settings...');
    this.scanner.openSettings().catch((error) => this.logger.error(error));
  }

  getCapabilities() {
    const { isAvailable, status } = this;
    return {
      isAvailable,
      hasPermission: !!status.authorized,
      isDenied: !!status.denied,
      isRestricted: !!status.restricted,
      canEnableLight: !!status.canEnableLight,
      canChangeCamera: !!status.canChangeCamera,
      canOpenSettings: !!status.canOpenSettings,
    };
  }

  /**
   * The status and the flag are set before the event goes out, so that a listener who reads them
   * finds the new values.
   */
  private completeInitialization(status: ScannerStatus): void {
    this.checkCapabilities(status);
    this.initializeCompleted = true;
    this.events.publish('scannerServiceInitialized');
  }

  private checkCapabilities(status: ScannerStatus): void {
    this.logger.info('scannerService is reviewing platform capabilities...');
    // Replaces the whole status. A flag that the new one lacks becomes false and does not linger
    // from the old one.
    this.status = status;
    this.logCapabilities();
  }

  private logCapabilities(): void {
    const facts = this.getCapabilities();
    const not = (fact: boolean) => (fact ? '' : 'not ');
    // Restricted wins over denied, and denied over the permission: with both `restricted` and
    // `denied` set, the log says "restricted", and with an empty status "not authorized".
    const access = facts.isRestricted
      ? 'restricted'
      : facts.isDenied
        ? 'denied'
        : `${not(facts.hasPermission)}authorized`;
    this.logger.debug(`A camera is ${not(facts.isAvailable)}available to this app.`);
    this.logger.debug(`Camera access is ${access}.`);
    this.logger.debug(
      `Support for opening device settings is ${not(facts.canOpenSettings)}available on this platform.`,
    );
    this.logger.debug(`A light is ${not(facts.canEnableLight)}available on this platform.`);
    this.logger.debug(
      `A second camera is ${not(facts.canChangeCamera)}available on this platform.`,
    );
  }
}
