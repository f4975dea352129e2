import { Injectable, inject } from '@angular/core';
import type { Balance } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { AddressProvider } from '../address/address.provider';
import { Logger } from '../logger/logger';
import { PersistenceProvider, type StoredAddress } from '../persistence/persistence.provider';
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
  /** By wallet, the address that the service has given out last, until the device has stored it. */
  private readonly unstored = new Map<string, WalletAddress>();

  async getAddress(wallet: Wallet, forceNew = false): Promise<string> {
    if (!wallet.areMembersKnown()) throw new Error(this.twcError.msg('MEMBERS_UNCONFIRMED'));
    if (wallet.isKeyMissing) throw new Error(this.twcError.msg('KEY_MISSING'));
    const current = forceNew ? undefined : await this.readAddress(wallet);
    return current ?? this.renewAddress(wallet, forceNew);
  }

  /** Gives none that the keys of the wallet don't give as well: the store could be tampered with. */
  private async readAddress(wallet: Wallet): Promise<string | undefined> {
    const stored = await this.persistence.getLastAddress(wallet.id);
    if (typeof stored === 'object') {
      if (isOwn(wallet, stored)) return stored.address;
      this.logger.error('The stored address is none of this wallet:', wallet.id);
    } else if (stored) {
      const addresses = await this.getMainAddresses(wallet).catch(() => []);
      const found = addresses.find(({ address }) => address === stored);
      if (found) return this.store(wallet, found);
    }
    return undefined;
  }

  private async store(wallet: Wallet, { address, path }: WalletAddress): Promise<string> {
    await this.persistence.storeLastAddress(wallet.id, { address, path });
    this.unstored.delete(wallet.id);
    return address;
  }

  /** Puts another address in place of the current one, which stays if that fails. */
  async renewAddress(wallet: Wallet, isAskedFor = false): Promise<string> {
    if (!wallet.isComplete()) throw new Error(this.twcError.msg('WALLET_NOT_COMPLETE'));
    if (wallet.needsBackup) throw new Error(this.twcError.msg('WALLET_NEEDS_BACKUP'));
    // The service gives out few addresses that nobody pays: a full disk must not use them up.
    const unstored = this.unstored.get(wallet.id);
    return this.store(wallet, unstored ?? (await this.createAddress(wallet, isAskedFor)));
  }

  private async createAddress(wallet: Wallet, isAskedFor: boolean): Promise<WalletAddress> {
    this.logger.info('Creating address for wallet:', wallet.id);
    const shown = await this.persistence.getLastAddress(wallet.id);
    const after = typeof shown === 'object' && isOwn(wallet, shown) ? shown.path : undefined;
    try {
      const created = await answerOf<WalletAddress>((done) =>
        wallet.createAddress({ after }, done),
      );
      if (this.address.isValid(created.address)) {
        this.unstored.set(wallet.id, created);
        return created;
      }
      this.logger.error('Invalid address generated:', created.address);
    } catch (cause) {
      if (cause instanceof this.twc.getErrors().MAIN_ADDRESS_GAP_REACHED) {
        this.logger.warn(this.twcError.msg(cause, 'Server Error'));
        // Told only if the user asked for an address: velkers of a shared wallet use them up by
        // merely looking at it.
        if (isAskedFor) this.tellOfLimit();
        const [newest] = await this.getMainAddresses(wallet, { limit: 1 });
        return newest;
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
    const stored = await this.persistence.getLastAddress(wallet.id);
    const current = typeof stored === 'object' ? stored.address : stored;
    return byAddress.find(({ address }) => address === current);
  }

  async expireAddress(walletId: string): Promise<void> {
    this.logger.info('Cleaning Address', walletId);
    this.unstored.delete(walletId);
    await this.persistence.clearLastAddress(walletId);
  }

  getMainAddresses(
    wallet: Wallet,
    opts: { doNotVerify?: boolean; limit?: number } = {},
  ): Promise<WalletAddress[]> {
    // A wallet whose key is missing shows none: people copy addresses to be paid there.
    if (wallet.isKeyMissing) return Promise.resolve([]);
    return answerOf((done) => wallet.getMainAddresses({ ...opts, reverse: true }, done));
  }
}

function isOwn(wallet: Wallet, address: StoredAddress): boolean {
  try {
    return wallet.isOwnAddress(address);
  } catch {
    // The stored path is none.
    return false;
  }
}
