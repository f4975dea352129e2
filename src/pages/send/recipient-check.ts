import { Injectable, inject } from '@angular/core';
import { env } from '../../environments/environment';
import type { Wallet } from '../../models/wallet';
import { ActionSheetProvider } from '../../providers/action-sheet/action-sheet.provider';
import { AddressProvider } from '../../providers/address/address.provider';
import { AppProvider } from '../../providers/app/app.provider';
import { ErrorSheetProvider } from '../../providers/error-sheet/error-sheet.provider';
import { ExternalLinkProvider } from '../../providers/external-link/external-link.provider';
import { TextRecognition } from '../../providers/incoming-data/text-recognition';
import { TranslateProvider } from '../../providers/translate/translate.provider';

/** Tells whether a wallet can pay an address or a payment link, and why not. */
@Injectable({ providedIn: 'root' })
export class RecipientCheck {
  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly addresses = inject(AddressProvider);
  private readonly app = inject(AppProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly texts = inject(TextRecognition);
  private readonly translate = inject(TranslateProvider);

  /** Whether this very wallet can pay it. */
  canPay({ coin, network }: Wallet, text: string): boolean {
    return this.addresses
      .getCoinsAndNetworks(text, network)
      .some((fit) => fit.coin === coin && fit.network === network);
  }

  /**
   * Whether the wallet could pay the bare address. Links of Norvane pass in wallets of Bitcoin, and
   * the other way round: another wallet then pays.
   */
  checkCoinAndNetwork(wallet: Wallet, text: string): boolean {
    return (
      this.isOnNetwork(wallet, text) && this.canPay(wallet, this.addresses.extractAddress(text))
    );
  }

  /** Tells why the wallet can't pay the text. Ends when the user has closed it. */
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
      this.texts.isValidBitcoinCashLegacyAddress(address) &&
      this.isOnNetwork({ network }, address)
    );
  }

  private isOnNetwork({ network }: Pick<Wallet, 'network'>, text: string): boolean {
    return this.addresses.getCoinsAndNetworks(text, network).some((fit) => fit.network === network);
  }

  private showErrorMessage(): Promise<void> {
    return this.errorSheet.tell(
      this.translate.instant(
        'The wallet you are using does not match the network and/or the currency of the address provided',
      ),
    );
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
