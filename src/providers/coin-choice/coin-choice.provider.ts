import { Injectable, inject } from '@angular/core';
import type { CoinCode } from 'wallet-client';
import { coins } from 'wallet-client/coins';
import { AddressProvider, type CoinAndNetwork } from '../address/address.provider';
import { OverlayProvider } from '../overlay/overlay.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { TranslateProvider } from '../translate/translate.provider';

/** Decides which coin pays an address. */
@Injectable({ providedIn: 'root' })
export class CoinChoiceProvider {
  private readonly addresses = inject(AddressProvider);
  private readonly overlays = inject(OverlayProvider);
  private readonly profiles = inject(ProfileProvider);
  private readonly translate = inject(TranslateProvider);

  /**
   * That of the user's wallets, and where wallets of several coins could pay, the user chooses. Fails
   * with a text for people if there is none, and with `PAYMENT_CANCELLED` if they choose none.
   * @param coin the only one that counts, as a link has named it
   */
  async choose(address: string, coin?: CoinCode): Promise<CoinCode> {
    const fits = this.addresses
      .getCoinsAndNetworks(address)
      .filter((fit) => !coin || fit.coin === coin);
    const [payable, ...others] = fits.filter((fit) => this.hasWallet(fit)).map(({ coin }) => coin);
    if (others.length) return this.ask([payable, ...others]);
    if (payable) return payable;
    const names = (coin ? [coin] : fits.map(({ coin }) => coin)).map(nameOf);
    throw new Error(
      this.translate.instant('You have no {coinName} wallet to pay this with.', {
        coinName: names.join(' / '),
      }),
    );
  }

  private hasWallet({ coin, network }: CoinAndNetwork): boolean {
    // Addresses of Ethereum are the same on all networks.
    const filter = { coin, network: coin === 'eth' ? undefined : network, onlyComplete: true };
    return this.profiles.getWallets(filter).length > 0;
  }

  private async ask(coins: CoinCode[]): Promise<CoinCode> {
    const { data } = await this.overlays.openActionSheet({
      header: this.translate.instant('Bitcoin or Norvane?'),
      buttons: [
        ...coins.map((coin) => ({ text: nameOf(coin), data: coin })),
        { text: this.translate.instant('Cancel'), role: 'cancel' },
      ],
    }).closed;
    if (!data) throw new Error('PAYMENT_CANCELLED');
    return data as CoinCode;
  }
}

const nameOf = (coin: CoinCode) => coins[coin].name;
