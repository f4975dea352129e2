/*
 * Moves a wallet's status from the event bus into signals for the template. Entering the page
 * publishes Local/WalletFocus and listens for Local/WalletUpdate; the handler then copies the
 * wallet's cached status. A complete status leads to `openCompleteWallet`, which closes the
 * overlay before it publishes OpenWallet. Deleting the wallet is the other way out, and turns into
 * the same opening if the wallet proves to be complete. Pausing and resuming the app count as
 * leaving and entering.
 */
import { Component, DestroyRef, OnDestroy, OnInit, inject, input, signal } from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonCard,
  IonCardContent,
  IonContent,
  IonHeader,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
  IonSkeletonText,
  IonTitle,
  IonToolbar,
  Platform,
} from '@ionic/angular';
import { checkmark, copyOutline, timeOutline } from 'ionicons/icons';
import { Subscription } from 'rxjs';
import { BarCloseButton } from '../../../components/bar-close-button/bar-close-button.component';
import { QrCodeComponent } from '../../../components/qr-code/qr-code.component';
import { CopyToClipboard } from '../../../directives/copy-to-clipboard/copy-to-clipboard';
import type { CachedStatus, Wallet } from '../../../models/wallet';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { Share } from '../../../platform/share/share';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { EventsProvider } from '../../../providers/events/events.provider';
import type { Topics } from '../../../providers/events/topics';
import { Logger } from '../../../providers/logger/logger';
import { Overlay } from '../../../providers/overlay/overlay';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { answerOf } from '../../../providers/twc/answer-of';
import { WalletDeletion } from '../../settings/deletion/wallet-deletion';

/**
 * Shows the invitation to a shared wallet until all velkers have joined, and then opens the wallet.
 * The home screen asks the service for news, and tells when there are any.
 */
@Component({
  selector: 'page-velkers',
  imports: [
    BarCloseButton,
    CopyToClipboard,
    IonButton,
    IonButtons,
    IonCard,
    IonCardContent,
    IonContent,
    IonHeader,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonSkeletonText,
    IonTitle,
    IonToolbar,
    QrCodeComponent,
    TranslatePipe,
  ],
  templateUrl: './velkers.page.html',
})
export class VelkersPage implements OnInit, OnDestroy {
  /** Wallets that were found complete in this run: each is opened once. */
  private static readonly processed = new Set<string>();

  readonly walletId = input.required<string>();

  protected readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;
  protected readonly icons = { checkmark, copyOutline, timeOutline };
  protected readonly secret = signal<string | undefined>(undefined);
  /** Why the first request failed. Later ones leave on the screen what is known. */
  protected readonly error = signal<string | undefined>(undefined);
  protected readonly velkers = signal<CachedStatus['wallet']['velkers']>([]);
  protected readonly isEnded = signal(false);
  /**
   * Set in `ngOnInit`, because a required input can't be read yet while the class is being
   * constructed.
   */
  protected wallet!: Wallet;

  /**
   * Guards the two ways into `openCompleteWallet` within this page: an update and a deletion that
   * didn't go through. The second doesn't look at `processed`. It stays true once set.
   */
  private isOpening = false;

  private readonly actionSheets = inject(ActionSheetProvider);
  private readonly deletion = inject(WalletDeletion);
  private readonly destroyRef = inject(DestroyRef);
  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly overlay = inject(Overlay);
  private readonly platform = inject(Platform);
  private readonly popup = inject(PopupProvider);
  private readonly profiles = inject(ProfileProvider);
  private readonly sharing = inject(Share);
  private readonly translate = inject(TranslateProvider);
  private readonly subscriptions = new Subscription();

  ngOnInit(): void {
    this.logger.info('Loaded: VelkersPage');
    this.wallet = this.profiles.getWallet(this.walletId())!;
    // Ionic's page hooks don't run when the app goes to the background or returns, so both are
    // passed on by hand. Resuming thus also asks for the status again.
    this.subscriptions.add(this.platform.resume.subscribe(() => this.ionViewWillEnter()));
    this.subscriptions.add(this.platform.pause.subscribe(() => this.ionViewWillLeave()));
  }

  /** The answer comes after this call, and so finds the handler. */
  ionViewWillEnter(): void {
    this.requestStatus();
    this.events.subscribe('Local/WalletUpdate', this.walletUpdate);
  }

  ionViewWillLeave(): void {
    this.events.unsubscribe('Local/WalletUpdate', this.walletUpdate);
  }

  ngOnDestroy(): void {
    this.subscriptions.unsubscribe();
    // Published however the page was closed, so that lists are told even if the user just leaves.
    this.events.publish('Local/WalletListChange');
  }

  protected requestStatus(): void {
    // Takes an old failure off the screen while the new request is under way. What is known of the
    // velkers and the secret stays.
    this.error.set(undefined);
    this.events.publish('Local/WalletFocus', { walletId: this.wallet.id });
  }

  protected close(): void {
    void this.overlay.dismiss();
  }

  protected showFullInfo(): void {
    // Expects that a status has already brought the secret: the `!` checks nothing at run time.
    void this.actionSheets.createInfoSheet('velkers', { secret: this.secret()! }).present();
  }

  protected shareAddress(): void {
    this.sharing
      .share({ text: this.secret() })
      .catch((error) => this.logger.warn('Could not share the invitation:', error));
  }

  protected async showDeletePopup(): Promise<void> {
    const agreed = await this.popup.showConfirm(
      this.translate.instant('Confirm'),
      this.translate.instant('Are you sure you want to cancel and delete this wallet?'),
      null,
      null,
      this.destroyRef,
    );
    if (agreed) await this.deleteWallet();
  }

  /**
   * An arrow function in a field keeps `this` when the event bus calls it, and gives subscribe and
   * unsubscribe the same reference. A method bound anew for each call could not be unsubscribed.
   */
  private readonly walletUpdate = ({
    walletId,
    finished,
    error,
  }: Topics['Local/WalletUpdate'][0]): void => {
    // The topic carries news of other wallets and of requests still running too. For a page on
    // wallet 'a', both { walletId: 'b', finished: true } and { walletId: 'a', finished: false }
    // end here.
    if (!finished || walletId !== this.wallet.id) return;
    // Comes before the check of the status, so that a failure shows even if nothing is cached. A
    // success has no error and clears the last one.
    this.error.set(error);
    const status = this.wallet.cachedStatus?.wallet;
    // Without a cached status the signals keep their last values.
    if (!status) return;
    this.velkers.set(status.velkers);
    this.secret.set(status.secret);
    this.isEnded.set(status.status === 'ended');
    if (status.status !== 'complete' || VelkersPage.processed.has(walletId)) return;
    // Noted before the opening starts, not after it: another complete update may arrive while
    // `openWallet` is still waiting for its answer.
    VelkersPage.processed.add(walletId);
    void this.openCompleteWallet();
  };

  private async openCompleteWallet(): Promise<void> {
    if (this.isOpening) return;
    this.isOpening = true;
    // A failure is only logged. The steps below run all the same, so a wallet that couldn't be
    // opened just now, say offline, is still handed to whoever listens for OpenWallet.
    await answerOf((done) => this.wallet.openWallet(done)).catch((error) =>
      this.logger.error(error),
    );
    // Someone who has closed the page may be paying from another wallet by now.
    if (this.destroyRef.destroyed) return;
    // Awaited, so that the overlay has been dismissed before listeners react to OpenWallet.
    await this.overlay.dismiss();
    this.events.publish('Local/WalletListChange');
    this.events.publish('OpenWallet', this.wallet);
  }

  private async deleteWallet(): Promise<void> {
    // A falsy result counts as not deleted. The page then stays as it is, unless the wallet has
    // become complete in the meantime.
    if (!(await this.deletion.run(this.wallet.keyId, [this.wallet]))) {
      // The last velker was faster, and may have paid in.
      if (this.wallet.isComplete()) await this.openCompleteWallet();
      return;
    }
    this.events.publish('Local/WalletListChange');
    // Isn't awaited: the method ends at once, and the page remains for another second after the
    // list was told.
    setTimeout(() => this.close(), 1000);
  }
}
