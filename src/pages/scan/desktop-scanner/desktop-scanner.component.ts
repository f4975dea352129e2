/*
 * Opens a camera in a video element and emits the text of one code at a time. Both enter() and
 * restart() run loadCamera, which settles on a device, records whether the camera may be used, and
 * then starts reading. After a code the picture is paused until restart() is called. The signals
 * for permission and device decide whether the template shows the video, a hint to connect a
 * camera, or a retry button.
 */
import {
  Component,
  ElementRef,
  OnDestroy,
  computed,
  inject,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular';
import { env } from '../../../environments/environment';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { Camera, isNoCamera, listCameras, onCamerasChange } from '../../../platform/camera/camera';
import { Logger } from '../../../providers/logger/logger';
import { ScannerProblemComponent } from '../scanner-problem.component';
import type { ScannerView } from '../scanner-view';

/** The scanner of the desktop and of browsers. It takes the first camera. */
@Component({
  selector: 'desktop-scanner',
  imports: [IonButton, ScannerProblemComponent, TranslatePipe],
  template: `
    <video #video [hidden]="!isVisible()"></video>
    @if (isVisible()) {
      <div class="guide"></div>
    } @else if (hasPermission() === false) {
      <scanner-problem [text]="'Enable the camera to get started.' | translate">
        <ion-button (click)="loadCamera()">{{ 'Retry camera' | translate }}</ion-button>
      </scanner-problem>
    } @else {
      <scanner-problem
        [text]="hasPermission() ? ('Please connect a camera to get started.' | translate) : ''"
      />
    }
  `,
})
export class DesktopScannerComponent implements OnDestroy, ScannerView {
  readonly scanned = output<string>();

  private readonly logger = inject(Logger);
  private readonly video = viewChild.required<ElementRef<HTMLVideoElement>>('video');
  /**
   * Made on first use, since the video element can't be queried before the view exists. The
   * template hides that element rather than removing it, so the same Camera serves throughout.
   */
  private readonly camera = computed(() => new Camera(this.video().nativeElement));

  /** The user's answer. Undefined until there is one. */
  protected readonly hasPermission = signal<boolean | undefined>(undefined);
  private readonly selectedDevice = signal<MediaDeviceInfo | undefined>(undefined);
  /**
   * With activateScanner off, the video shows without waiting for a camera.
   */
  protected readonly isVisible = computed(
    () => !env.activateScanner || (!!this.selectedDevice() && !!this.hasPermission()),
  );
  /** The camera must stay off after the page is left, whatever comes late. */
  private isEntered = false;
  /**
   * A camera plugged in while another is selected changes nothing.
   */
  private readonly stopListening = onCamerasChange(() => {
    if (this.isEntered && !this.selectedDevice()) void this.loadCamera();
  });

  enter(): void {
    this.isEntered = true;
    void this.loadCamera();
  }

  leave(): void {
    this.isEntered = false;
    this.camera().close();
  }

  ngOnDestroy(): void {
    this.leave();
    this.stopListening();
  }

  restart(): void {
    void this.loadCamera();
  }

  protected async loadCamera(): Promise<void> {
    const camera = this.camera();
    try {
      // The id is undefined until a device was selected; after that the same camera is opened
      // again.
      await camera.open({ deviceId: this.selectedDevice()?.deviceId });
      if (!this.isEntered) return;
      if (!this.selectedDevice()) {
        // Listed only after a camera was opened, as browsers withhold device ids until access is
        // granted.
        const [first] = await listCameras();
        if (first.deviceId !== camera.deviceId) await camera.change({ deviceId: first.deviceId });
        // Set after the change, so a change that fails leaves nothing selected.
        this.selectedDevice.set(first);
      }
      this.hasPermission.set(true);
    } catch (error) {
      const isMissing = isNoCamera(error);
      if (isMissing) {
        // Another one may be plugged in.
        this.selectedDevice.set(undefined);
        this.logger.error(
          'An error has occurred when trying to enumerate your video-stream-enabled devices.',
        );
      } else this.logger.warn('The camera could not be opened:', error);
      // A missing camera is no refusal: true leads to the hint to connect one, false to the retry
      // button.
      this.hasPermission.set(isMissing);
      return;
    }
    if (this.isEntered) await this.startScan();
    else camera.close();
  }

  private async startScan(): Promise<void> {
    // It may be paused since the last code.
    this.camera().play();
    const text = await this.camera().readCode();
    // No code was read, so nothing is emitted and the picture isn't paused.
    if (text === undefined) return;
    this.camera().pause();
    this.scanned.emit(text);
  }
}
