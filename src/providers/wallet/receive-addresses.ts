import { Injectable, inject } from '@angular/core';
import type { Balance } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { AddressProvider } from '../address/address.provider';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { PopupProvider } from '../popup/popup.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { answerOf } from '../twc/answer-of';
import { TwcProvider } from '../twc/twc.provider';
import { TwcErrorProvider } from '../twc-error/twc-error.provider';

/** An address of a wallet, with its path below the wallet's own. */
export type WalletAddress = Parameters<Parameters<Wallet['createAddress']>[1]>[1];

/** Each wallet has one current address, which is stored and shown until it was paid to. */
@Injectable({ providedIn: 'root' })
export class ReceiveAddresses {
  private readonly address = inject(AddressProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly popup = inject(PopupProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);
  private readonly twcError = inject(TwcErrorProvider);

  private isPopupOpen = false;

  async getAddress(wallet: Wallet, forceNew = false): Promise<string> {
    const current = await this.persistence.getLastAddress(wallet.id);
    if (current && !forceNew && !isLegacyAddress(wallet, current)) return current;
    return this.renewAddress(wallet, forceNew);
  }

  /** Puts another address in place of the current one, which stays if that fails. */
  async renewAddress(wallet: Wallet, isAskedFor = false): Promise<string> {
    if (!wallet.isComplete()) throw new Error(this.twcError.msg('WALLET_NOT_COMPLETE'));
    if (wallet.needsBackup) throw new Error(this.twcError.msg('WALLET_NEEDS_BACKUP'));

    const address = await this.createAddress(wallet, isAskedFor);
    await this.persistence.storeLastAddress(wallet.id, address);
    return address;
  }

  private async createAddress(wallet: Wallet, isAskedFor: boolean): Promise<string> {
    this.logger.info('Creating address for wallet:', wallet.id);
    try {
      const { address } = await answerOf<WalletAddress>((done) => wallet.createAddress({}, done));
      if (this.address.isValid(address)) return address;
      this.logger.error('Invalid address generated:', address);
    } catch (cause) {
      if (cause instanceof this.twc.getErrors().MAIN_ADDRESS_GAP_REACHED) {
        this.logger.warn(this.twcError.msg(cause, 'Server Error'));
        // Members of a shared wallet use up addresses by merely looking at it.
        if (isAskedFor) this.tellOfLimit();
        const [newest] = await this.getMainAddresses(wallet, { limit: 1 });
        return newest.address;
      }
      const prefix = this.translate.instant('Could not create address');
      throw new Error(this.twcError.msg(cause, prefix), { cause });
    }
    throw new Error('INVALID_ADDRESS');
  }

  /** The service gives out no more addresses until one of them is paid to. */
  private tellOfLimit(): void {
    if (this.isPopupOpen) return;
    this.isPopupOpen = true;
    void this.popup
      .showAlert(null, this.twcError.msg('MAIN_ADDRESS_GAP_REACHED'))
      .finally(() => (this.isPopupOpen = false));
  }

  /** The entry of the list that is the current address. */
  async isAddressUsed(
    wallet: Wallet,
    byAddress: Balance['byAddress'],
  ): Promise<Balance['byAddress'][number] | undefined> {
    const current = await this.persistence.getLastAddress(wallet.id);
    return byAddress.find(({ address }) => address === current);
  }

  async expireAddress(walletId: string): Promise<void> {
    this.logger.info('Cleaning Address', walletId);
    await this.persistence.clearLastAddress(walletId);
  }

  getMainAddresses(
    wallet: Wallet,
    opts: { doNotVerify?: boolean; limit?: number } = {},
  ): Promise<WalletAddress[]> {
    return answerOf((done) => wallet.getMainAddresses({ ...opts, reverse: true }, done));
  }
}

/** Addresses of Bitcoin Cash once looked like those of Bitcoin. */
function isLegacyAddress({ coin }: Wallet, address: string): boolean {
  return coin === 'bch' && /^[CHmn]/.test(address);
}
