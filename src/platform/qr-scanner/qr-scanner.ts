import { ElementRef, Injectable, OnDestroy, inject } from '@angular/core';
import { Camera, isRefusal, listCameras } from '../camera/camera';
import { SystemQuestion } from '../system-question/system-question';
import { ViewStore } from '../view-store/view-store';

/** What is known of a phone's cameras, and of the user's will. */
export interface ScannerStatus {
  authorized?: boolean;
  denied?: boolean;
  /** By who manages the phone. */
  restricted?: boolean;
  canEnableLight?: boolean;
  canChangeCamera?: boolean;
  canOpenSettings?: boolean;
}

/** The user's last answer: no phone tells it before the camera is opened. */
const MAY_USE_CAMERA = 'mayUseCamera';

/**
 * Reads QR codes on phones. The component that provides it gets the picture of the camera behind its
 * content.
 */
@Injectable()
export class QrScanner implements OnDestroy {
  private readonly question = inject(SystemQuestion);
  private readonly store = inject(ViewStore);
  private readonly preview = document.createElement('video');
  private readonly camera = new Camera(this.preview);
  private facingMode: 'environment' | 'user' = 'environment';

  constructor() {
    this.preview.hidden = true;
    inject<ElementRef<HTMLElement>>(ElementRef).nativeElement.prepend(this.preview);
  }

  ngOnDestroy(): void {
    this.destroy();
  }

  /** Asks the user nothing. */
  async getStatus(): Promise<ScannerStatus> {
    const mayUseCamera = await this.store.get<boolean>(MAY_USE_CAMERA);
    return {
      authorized: mayUseCamera === true,
      denied: mayUseCamera === false,
      canEnableLight: this.camera.hasLight,
      canChangeCamera: (await listCameras()).length > 1,
      canOpenSettings: true,
    };
  }

  /** Opens the camera, for which the phone may ask the user. */
  async prepare(): Promise<ScannerStatus> {
    const wasRefused = (await this.store.get<boolean>(MAY_USE_CAMERA)) === false;
    try {
      await this.open();
    } catch (error) {
      // Who refused before is asked no more: only the settings of the phone can change that.
      if (!wasRefused || !isRefusal(error)) throw error;
    }
    return this.getStatus();
  }

  async show(): Promise<ScannerStatus> {
    await this.open();
    this.preview.hidden = false;
    return this.getStatus();
  }

  /** The text of the next code. Undefined if the camera stops first, or someone asks anew. */
  scan(): Promise<string | undefined> {
    return this.camera.readCode();
  }

  pausePreview(): void {
    this.camera.pause();
  }

  resumePreview(): void {
    this.camera.play();
  }

  enableLight(): Promise<void> {
    return this.camera.setLight(true);
  }

  disableLight(): Promise<void> {
    return this.camera.setLight(false);
  }

  useFrontCamera(): Promise<void> {
    return this.use('user');
  }

  useBackCamera(): Promise<void> {
    return this.use('environment');
  }

  hide(): void {
    this.preview.hidden = true;
  }

  /** Frees the camera. Shown again, it begins with the one on the back. */
  destroy(): void {
    this.camera.close();
    this.facingMode = 'environment';
  }

  async openSettings(): Promise<void> {
    const { AndroidSettings, IOSSettings, NativeSettings } =
      await import('capacitor-native-settings');
    await NativeSettings.open({
      optionAndroid: AndroidSettings.ApplicationDetails,
      optionIOS: IOSSettings.App,
    });
  }

  private async open(): Promise<void> {
    try {
      await this.question.ask(() => this.camera.open({ facingMode: this.facingMode }));
      await this.store.set(MAY_USE_CAMERA, true);
    } catch (error) {
      if (isRefusal(error)) await this.store.set(MAY_USE_CAMERA, false);
      throw error;
    }
  }

  private async use(facingMode: 'environment' | 'user'): Promise<void> {
    const before = this.facingMode;
    this.facingMode = facingMode;
    try {
      await this.camera.change({ facingMode });
    } catch (error) {
      this.facingMode = before;
      if (!this.preview.hidden) await this.camera.open({ facingMode: before });
      throw error;
    }
  }
}
