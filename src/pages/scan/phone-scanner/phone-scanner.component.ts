/*
 * Takes the phone's scanner from entering the page to one emitted code. With permission known,
 * enter() activates it at once; otherwise it is initialized first, and activated when permission
 * is there. activate() then shows the picture and waits for a code. The provider's capabilities
 * are copied into a signal, from which currentState is worked out. Because the page can be left
 * during a wait, isStillEntered() is asked before going on.
 */
import { Component, OnDestroy, inject, output, signal } from '@angular/core';
import { IonButton, IonIcon } from '@ionic/angular';
import { cameraReverseOutline, flashOutline } from 'ionicons/icons';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { QrScanner } from '../../../platform/qr-scanner/qr-scanner';
import { EventsProvider } from '../../../providers/events/events.provider';
import { Logger } from '../../../providers/logger/logger';
import { ScanProvider } from '../../../providers/scan/scan.provider';
import { ScannerProblemComponent } from '../scanner-problem.component';
import type { ScannerView } from '../scanner-view';

type ScannerState = 'unauthorized' | 'denied' | 'unavailable' | 'loading' | 'visible';

/** The scanner of the phone build, with its light and its second camera. */
@Component({
  selector: 'phone-scanner',
  imports: [IonButton, IonIcon, ScannerProblemComponent, TranslatePipe],
  templateUrl: './phone-scanner.component.html',
  providers: [QrScanner, ScanProvider],
})
export class PhoneScannerComponent implements OnDestroy, ScannerView {
  readonly scanned = output<string>();

  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly scanProvider = inject(ScanProvider);

  protected readonly icons = { cameraReverseOutline, flashOutline };
  /**
   * Undefined until the capabilities are first looked at. Leaving the page doesn't clear it.
   */
  protected readonly currentState = signal<ScannerState | undefined>(undefined);
  protected readonly capabilities = signal(this.scanProvider.getCapabilities());
  protected readonly lightActive = signal(false);
  protected readonly cameraToggleActive = signal(false);
  /** The camera must stay off after the page is left, whatever comes late. */
  private isEntered = false;
  /** A code was handed on. Only the page knows when the next one is wanted. */
  private isDone = false;

  enter(): void {
    this.isEntered = true;
    // Subscribed before initialization is started below, so its event can't be missed.
    this.events.subscribe('scannerServiceInitialized', this.onInitialized);
    if (this.capabilities().hasPermission) void this.activate();
    else void this.start();
  }

  leave(): void {
    this.isEntered = false;
    this.isDone = false;
    this.events.unsubscribe('scannerServiceInitialized', this.onInitialized);
    this.cameraToggleActive.set(false);
    this.lightActive.set(false);
    // Set directly, to match the camera toggle that was just cleared.
    this.scanProvider.frontCameraEnabled = false;
    this.scanProvider.deactivate();
  }

  ngOnDestroy(): void {
    // The page may have called leave() already, and then there is nothing more to free.
    if (this.isEntered) this.leave();
  }

  restart(): void {
    // Has to be cleared first, or activate() would stop before it scans.
    this.isDone = false;
    void this.activate();
  }

  protected async authorize(): Promise<void> {
    await this.scanProvider.initialize();
    this._refreshScanView();
  }

  protected openSettings(): void {
    this.scanProvider.openSettings();
  }

  protected attemptToReactivate(): void {
    this.scanProvider.reinitialize();
  }

  protected async toggleLight(): Promise<void> {
    try {
      this.lightActive.set(await this.scanProvider.toggleLight());
    } catch (error) {
      this.logger.warn('scanner error: ', error);
    }
  }

  protected async toggleCamera(): Promise<void> {
    try {
      this.cameraToggleActive.set(await this.scanProvider.toggleCamera());
      this.updateCapabilities();
      // The light counts as off after a change of camera. If the change fails, this is skipped and
      // the toggle keeps its value.
      this.lightActive.set(false);
    } catch (error) {
      this.logger.warn('scanner error: ', error);
    }
  }

  /**
   * An arrow function in a field, so that unsubscribe gets the very function that was subscribed.
   */
  private readonly onInitialized = (): void => {
    this.logger.debug('Scanner initialization finished, reinitializing scan view...');
    this._refreshScanView();
  };

  private async start(): Promise<void> {
    if (!this.scanProvider.isInitialized()) await this.scanProvider.gentleInitialize();
    // If the page was left during the wait, authorize() isn't run.
    if (this.isStillEntered()) await this.authorize();
  }

  private _refreshScanView(): void {
    if (!this.isStillEntered()) return;
    this.updateCapabilities();
    this.handleCapabilities();
    // Without permission the view stays at the state just worked out, such as 'unauthorized'.
    if (this.capabilities().hasPermission) void this.activate();
  }

  private async activate(): Promise<void> {
    try {
      await this.scanProvider.activate();
    } catch (error) {
      this.logger.error(error);
      return;
    }
    if (!this.isStillEntered()) return;
    this.logger.info('Scanner activated, setting to visible...');
    this.updateCapabilities();
    this.handleCapabilities();
    // Comes after handleCapabilities(), whose result it replaces.
    this.currentState.set('visible');
    // An activation that comes late, such as from the initialization event, must not scan again
    // while the last code is being dealt with.
    if (this.isDone) return;
    // It may be paused since the last code.
    this.scanProvider.resumePreview();
    try {
      const text = await this.scanProvider.scan();
      // Leaves isDone unset, so a later activation scans anew.
      if (text === undefined) return;
      this.isDone = true;
      this.scanProvider.pausePreview();
      this.scanned.emit(text);
    } catch (error) {
      this.logger.error(error);
    }
  }

  private updateCapabilities(): void {
    this.capabilities.set(this.scanProvider.getCapabilities());
  }

  /**
   * The first match wins, so the order matters: with isDenied true and hasPermission false the
   * state is 'denied', not 'unauthorized'. When nothing is lacking, the state stays as it was, and
   * it is activate() that sets 'visible'.
   */
  private handleCapabilities(): void {
    const { hasPermission, isAvailable, isDenied, isRestricted } = this.capabilities();
    if (!this.scanProvider.isInitialized()) this.currentState.set('loading');
    else if (!isAvailable) this.currentState.set('unavailable');
    else if (isDenied || isRestricted) this.currentState.set('denied');
    else if (!hasPermission) this.currentState.set('unauthorized');
    this.logger.debug('Scan view state set to: ', this.currentState());
  }

  /**
   * More than a question: it also switches the camera off when the page was left, so a scanner
   * that started late doesn't keep running.
   */
  private isStillEntered(): boolean {
    if (!this.isEntered) this.scanProvider.deactivate();
    return this.isEntered;
  }
}
