import { Injectable, inject } from '@angular/core';
import type { CoinCode } from 'wallet-client';
import { coins, networkNames } from 'wallet-client/coins';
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
    // Those of Ethereum are the same on all networks, but a link may be for the main one alone.
    const fits = networkNames
      .flatMap((network) => this.addresses.getCoinsAndNetworks(address, network))
      .filter((fit) => !coin || fit.coin === coin);
    const [payable, ...others] = coinsOf(fits.filter((fit) => this.hasWallet(fit)));
    if (others.length) return this.ask([payable, ...others]);
    if (payable) return payable;
    const names = (coin ? [coin] : coinsOf(fits)).map(nameOf);
    throw new Error(
      this.translate.instant('You have no {coinName} wallet to pay this with.', {
        coinName: names.join(' / '),
      }),
    );
  }

  private hasWallet({ coin, network }: CoinAndNetwork): boolean {
    return this.profiles.getWallets({ coin, network, onlyComplete: true }).length > 0;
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

const coinsOf = (fits: CoinAndNetwork[]) => [...new Set(fits.map(({ coin }) => coin))];
const nameOf = (coin: CoinCode) => coins[coin].name;
