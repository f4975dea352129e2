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

  private isAvailable = true;
  private hasPermission = false;
  private isDenied = false;
  private isRestricted = false;
  private canEnableLight = false;
  private canChangeCamera = false;
  private canOpenSettings = false;

  private initializeStarted = false;
  private initializeCompleted = false;
  private lightEnabled = false;
  frontCameraEnabled = false;

  /** Readies the camera if that takes no question to the user. */
  async gentleInitialize(): Promise<void> {
    if (this.initializeStarted) {
      void this.scanner.getStatus().then((status) => this.completeInitialization(status));
      return;
    }
    this.initializeStarted = true;
    this.logger.debug('Trying to pre-initialize the scanner');
    const status = await this.scanner.getStatus();
    this.checkCapabilities(status);
    if (status.authorized) {
      this.logger.debug('Camera permission already granted.');
      await this.initialize();
    } else {
      this.logger.debug('Camera permission not yet granted: the scanner waits.');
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
      this.completeInitialization(await this.scanner.getStatus());
    }
  }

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
    this.initializeCompleted = true;
    this.checkCapabilities(status);
  }

  /** The text of the next code. Undefined if the scanner stops first, or someone asks anew. */
  async scan(): Promise<string | undefined> {
    this.logger.info('Scanning...');
    const text = await this.scanner.scan();
    if (text !== undefined) this.logger.debug('Scan success');
    return text;
  }

  pausePreview(): void {
    this.scanner.pausePreview();
  }

  resumePreview(): void {
    this.scanner.resumePreview();
  }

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
    return (this.frontCameraEnabled = !isFront);
  }

  /** Where the user can let the app use the camera. */
  openSettings(): void {
    this.logger.info('Attempting to open device settings...');
    this.scanner.openSettings().catch((error) => this.logger.error(error));
  }

  getCapabilities() {
    const { isAvailable, hasPermission, isDenied, isRestricted } = this;
    const { canEnableLight, canChangeCamera, canOpenSettings } = this;
    return {
      ...{ isAvailable, hasPermission, isDenied, isRestricted },
      ...{ canEnableLight, canChangeCamera, canOpenSettings },
    };
  }

  private completeInitialization(status: ScannerStatus): void {
    this.checkCapabilities(status);
    this.initializeCompleted = true;
    this.events.publish('scannerServiceInitialized');
  }

  private checkCapabilities(status: ScannerStatus): void {
    this.logger.info('scannerService is reviewing platform capabilities...');
    this.hasPermission = !!status.authorized;
    this.isDenied = !!status.denied;
    this.isRestricted = !!status.restricted;
    this.canEnableLight = !!status.canEnableLight;
    this.canChangeCamera = !!status.canChangeCamera;
    this.canOpenSettings = !!status.canOpenSettings;
    this.logCapabilities();
  }

  private logCapabilities(): void {
    const not = (fact: boolean) => (fact ? '' : 'not ');
    const access = this.isRestricted
      ? 'restricted'
      : this.isDenied
        ? 'denied'
        : `${not(this.hasPermission)}authorized`;
    this.logger.debug(`A camera is ${not(this.isAvailable)}available to this app.`);
    this.logger.debug(`Camera access is ${access}.`);
    this.logger.debug(
      `Support for opening device settings is ${not(this.canOpenSettings)}available on this platform.`,
    );
    this.logger.debug(`A light is ${not(this.canEnableLight)}available on this platform.`);
    this.logger.debug(`A second camera is ${not(this.canChangeCamera)}available on this platform.`);
  }
}
