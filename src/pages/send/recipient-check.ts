import { Injectable, inject } from '@angular/core';
import { env } from '../../environments/environment';
import type { Wallet } from '../../models/wallet';
import { ActionSheetProvider } from '../../providers/action-sheet/action-sheet.provider';
import { AddressProvider, type CoinAndNetwork } from '../../providers/address/address.provider';
import { AppProvider } from '../../providers/app/app.provider';
import { ExternalLinkProvider } from '../../providers/external-link/external-link.provider';
import { IncomingDataProvider } from '../../providers/incoming-data/incoming-data.provider';
import { TranslateProvider } from '../../providers/translate/translate.provider';
import { TwcProvider } from '../../providers/twc/twc.provider';

/** Tells whether a wallet can pay an address or a payment link, and why not. */
@Injectable({ providedIn: 'root' })
export class RecipientCheck {
  private readonly addresses = inject(AddressProvider);
  private readonly app = inject(AppProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly incomingData = inject(IncomingDataProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);

  checkCoinAndNetwork(wallet: Wallet, text: string): boolean {
    const found = this.recognize(text);
    if (found?.network !== wallet.network) return false;
    if (found.coin === wallet.coin) return true;
    // Addresses of Norvane and Bitcoin look the same. Only Bitcoin has those that begin with "bc1".
    const alike = ['btc', 'nvx'];
    const { Address } = this.twc.getTavrinNorvane();
    return (
      alike.includes(found.coin) &&
      alike.includes(wallet.coin) &&
      Address.isValid(this.addresses.extractAddress(text))
    );
  }

  /** Ends when the user has closed it. */
  explainRefusal(wallet: Wallet, text: string): Promise<void> {
    return this.checkIfLegacy(wallet, text)
      ? this.showLegacyAddrMessage(text)
      : this.showErrorMessage();
  }

  /** Whether it is an address of early Bitcoin Cash, which looks like one of Bitcoin. */
  private checkIfLegacy({ coin, network }: Wallet, text: string): boolean {
    const address = this.addresses.extractAddress(text);
    return (
      coin === 'bch' &&
      this.incomingData.isValidBitcoinCashLegacyAddress(address) &&
      this.recognize(address)?.network === network
    );
  }

  private recognize(text: string): CoinAndNetwork | undefined {
    try {
      return this.addresses.getCoinAndNetwork(text);
    } catch {
      return undefined; // A link whose address is of another coin than its scheme.
    }
  }

  private showErrorMessage(): Promise<void> {
    const sheet = this.sheets.createInfoSheet('default-error', {
      title: this.translate.instant('Error'),
      msg: this.translate.instant(
        'The wallet you are using does not match the network and/or the currency of the address provided',
      ),
    });
    void sheet.present();
    return new Promise((resolve) => sheet.onDidDismiss(() => resolve()));
  }

  private showLegacyAddrMessage(text: string): Promise<void> {
    const appName = this.app.info.nameCase;
    const sheet = this.sheets.createInfoSheet('legacy-address-info', { appName });
    void sheet.present();
    return new Promise((resolve) =>
      sheet.onDidDismiss((translate) => {
        if (translate) void this.externalLinks.open(`${env.addressTranslator}?addr=${text}`);
        resolve();
      }),
    );
  }
}
