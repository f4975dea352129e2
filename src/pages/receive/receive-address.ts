import { DestroyRef, inject, signal } from '@angular/core';
import { Platform } from '@ionic/angular';
import type { Subscription } from 'rxjs';
import type { Notification } from 'wallet-client';
import { wait } from '../../models/wait';
import { type Wallet, canReceive } from '../../models/wallet';
import { ActionSheetProvider } from '../../providers/action-sheet/action-sheet.provider';
import { ErrorSheetProvider } from '../../providers/error-sheet/error-sheet.provider';
import { EventsProvider } from '../../providers/events/events.provider';
import { Logger } from '../../providers/logger/logger';
import { TwcErrorProvider } from '../../providers/twc-error/twc-error.provider';
import { WalletProvider } from '../../providers/wallet/wallet.provider';

/** Failures after which the user is told. */
const RETRY_LIMIT = 3;

/**
 * The address at which a wallet is paid next, as one screen shows it: a payment to it brings a new
 * one. Made in the constructor of the screen, which passes on when it is shown and left.
 */
export class ReceiveAddress {
  /** As people see it: those of Bitcoin Cash have their scheme in front. Empty until it is there. */
  readonly address = signal('');
  /** The same in the QR code, which follows the text with a delay. */
  readonly mainAddress = signal('');
  readonly loading = signal(false);
  /** While a new address takes the place of another. */
  readonly playAnimation = signal(false);
  readonly newAddressError = signal(false);

  private retryCount = 0;
  private isGone = false;
  private onResumeSubscription?: Subscription;

  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly platform = inject(Platform);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly twcError = inject(TwcErrorProvider);
  private readonly walletProvider = inject(WalletProvider);

  constructor(private readonly getWallet: () => Wallet | undefined) {
    this.events.subscribe('twsEvent', this.twsEventHandler);
    inject(DestroyRef).onDestroy(() => {
      this.isGone = true;
      this.events.unsubscribe('twsEvent', this.twsEventHandler);
      this.leave();
    });
  }

  enter(): void {
    this.onResumeSubscription ??= this.platform.resume.subscribe(() => void this.setAddress());
    void this.setAddress();
  }

  leave(): void {
    this.onResumeSubscription?.unsubscribe();
    this.onResumeSubscription = undefined;
  }

  /** @param failed whether the service has just given out an address that isn't one. */
  async setAddress(newAddr = false, failed = false): Promise<void> {
    const wallet = this.getWallet();
    if (!wallet || !canReceive(wallet)) return;
    this.loading.set(newAddr || !this.address());
    try {
      const address = await this.walletProvider.getAddress(wallet, newAddr);
      this.newAddressError.set(false);
      this.loading.set(false);
      const view = this.walletProvider.getAddressView(wallet.coin, wallet.network, address);
      this.playAnimation.set(!!this.address() && this.address() !== view);
      await this.updateQrAddress(view, newAddr);
    } catch (error) {
      await this.retry(error, newAddr, failed);
    }
  }

  /** Says that the address, or the text of the QR code, was copied. */
  showFullAddr(text: string): void {
    const { coin } = this.getWallet()!;
    void this.sheets.createInfoSheet('address-copied', { coin, address: text }).present();
  }

  private async retry(error: unknown, newAddr: boolean, failed: boolean): Promise<void> {
    if (this.isGone) return; // Nobody waits for it, and the error would show on another screen.
    this.retryCount++;
    this.logger.warn(`Retrying to create new adress:${this.retryCount}`);
    if (this.retryCount > RETRY_LIMIT) {
      this.retryCount = 0;
      this.loading.set(false);
      this.showErrorInfoSheet(error);
      return;
    }
    this.logger.warn(this.twcError.msg(error, 'Receive'));
    const isInvalid = (error as Error).message === 'INVALID_ADDRESS';
    // The stored address serves on when there is no new one.
    await (isInvalid && !failed ? this.setAddress(newAddr, true) : this.setAddress());
  }

  private showErrorInfoSheet(error: unknown): void {
    this.newAddressError.set(true);
    void this.errorSheet.tell(error);
  }

  private async updateQrAddress(address: string, newAddr: boolean): Promise<void> {
    if (newAddr) await wait(400);
    this.address.set(address);
    await wait(200);
    this.playAnimation.set(false);
    this.mainAddress.set(address);
  }

  private readonly twsEventHandler = (
    walletId: string,
    type: string,
    { data }: Notification,
  ): void => {
    if (walletId !== this.getWallet()?.id || type !== 'NewIncomingTx') return;
    const [bareAddress] = this.address().split(':').reverse();
    if (bareAddress && bareAddress === data?.['address']) void this.setAddress(true);
  };
}
