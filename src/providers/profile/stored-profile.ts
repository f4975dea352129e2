import { Injectable, inject, signal } from '@angular/core';
import type { Credentials } from 'wallet-client';
import { failToStore } from '../../models/obstacle';
import { Profile } from '../../models/profile';
import { Turns } from '../../models/turns';
import { DamageProvider } from '../damage/damage.provider';
import { KeyProvider } from '../key/key.provider';
import { Logger } from '../logger/logger';
import { Keys } from '../persistence/keys';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { TwcProvider } from '../twc/twc.provider';
import { EarlierWallets } from './earlier-wallets';

/** The profile as it is stored, and the only way to change it. */
@Injectable({ providedIn: 'root' })
export class StoredProfile {
  private readonly damage = inject(DamageProvider);
  private readonly earlier = inject(EarlierWallets);
  private readonly keys = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly twc = inject(TwcProvider);

  private readonly turns = new Turns();
  private readonly current = signal<Profile | undefined>(undefined);

  /** There after `load` or, on the first start, `create`. */
  get profile(): Profile {
    return this.current()!;
  }

  set profile(profile: Profile) {
    this.current.set(profile);
  }

  // Start

  /**
   * With what earlier versions have stored. False if there is no profile yet.
   * @param open fails for a wallet that can't be read.
   */
  async load(open: (wallet: Credentials) => void): Promise<boolean> {
    const stored = await this.persistence.getProfile<Partial<Profile>>();
    if (stored === undefined) return false;
    const { credentials = [], unreadable = [] } = stored;
    // This version may read what another one could not.
    const entries = [credentials, unreadable].flat() as Credentials[];
    this.profile = Profile.fromObj({ ...stored, credentials: entries, unreadable: [] });
    this.logger.info('Profile loaded');
    await this.settleOrLater();
    await this.upgradeMultipleCredentials();
    await this.joinEarlier().catch(this.leaveToNextStart);
    await this.earlier.keepBackupFlags(this.profile.credentials);
    this.setAsideUnless(open);

    const damaged = this.profile.unreadable.filter((entry) => !unreadable.includes(entry));
    // A profile that never had wallets has no keys beside it either, unless this version has seen
    // to them.
    const hadWallets = entries.length > 0 || this.profile.credentials.length > 0;
    const isEmptied = !hadWallets && !stored.lostKeys && this.keys.keys.length > 0;
    if (isEmptied) this.persistence.noteDamage(Keys.PROFILE);
    this.noteLost(isEmptied ? [{}] : damaged);
    return true;
  }

  create(): void {
    this.logger.info('Creating profile');
    const profile = Profile.create();
    // If there are keys, this profile takes the place of one that got lost.
    if (this.keys.keys.length) this.damage.note(Keys.PROFILE.title!);
    profile.addLostKeys(this.keys.keys.map(({ id }) => id));
    this.profile = profile;
    this.inBackground(this.persistence.storeNewProfile(profile));
  }

  /** One wallet that can't be read holds no other back. */
  private setAsideUnless(read: (wallet: Credentials) => unknown): void {
    const unreadable = this.profile.credentials.filter((wallet) => {
      try {
        read(wallet);
        return false;
      } catch {
        // Without the cause, which may quote a secret.
        this.logger.error('A stored wallet is damaged:', wallet.walletId);
        return true;
      }
    });
    if (unreadable.length) this.profile.setAside(unreadable);
  }

  private noteLost(entries: unknown[]): void {
    if (!entries.length) return;
    const lost = entries.map((entry) => Object(entry) as Partial<Credentials>);
    for (const { walletName } of lost)
      this.damage.note(walletName ? `“${walletName}”` : Keys.PROFILE.title!);
    const ids = this.keys.keys.map(({ id }) => id);
    // A lost wallet that names no key may be one of any.
    const isLost = (id: string) => lost.some(({ keyId }) => !keyId || keyId === id);
    this.profile.addLostKeys(ids.filter(isLost));
    // From then on, the damaged entries stand apart, and no start tells of them again.
    this.inBackground(this.turns.take(() => this.store(this.profile)));
  }

  /** Earlier versions kept the secrets of a key with each of its wallets. */
  private async upgradeMultipleCredentials(): Promise<void> {
    this.setAsideUnless((wallet) => this.twc.upgradeMultipleCredentialsV1([wallet]));
    const upgraded = this.earlier.upgrade(this.profile.credentials);
    if (!upgraded) return;
    const { keys, credentials } = upgraded;
    await this.storeLegacy();
    if (keys.length) this.logger.info(`Storing ${keys.length} migrated Keys`);
    await this.change((profile) => {
      profile.credentials = credentials;
      profile.noteEarlierKeys();
      for (const key of keys) profile.addKey(key.toObj());
      profile.dirty = true;
    }).catch(failToStore);
    await this.settleOrLater();
  }

  private async storeLegacy(): Promise<void> {
    try {
      await this.persistence.storeProfileLegacy(this.profile);
      this.logger.debug('Saved legacy Profile');
    } catch (error) {
      this.logger.error('Could not save legacy Profile', error);
    }
  }

  /** Wallets that an earlier version has made stay where it keeps them until they are stored here. */
  private async joinEarlier(): Promise<void> {
    const found = await this.earlier.find();
    if (!found) return;
    await this.change((profile) => {
      this.earlier.join(profile, found);
      profile.noteEarlierKeys();
    });
    await this.settle();
    if (!found.areKeysSound) this.damage.note(Keys.KEYS.title!);
    await this.persistence.forgetEarlierWallets(found.areKeysSound);
  }

  // Changes

  /** Changes what is stored, and only then what the app shows: all of that is still there after its end. */
  change(change: (profile: Profile) => void): Promise<void> {
    return this.turns.take(async () => {
      const profile = Profile.fromObj(this.profile);
      change(profile);
      if (profile.dirty) await this.store(profile);
    });
  }

  private async store(profile: Profile): Promise<void> {
    try {
      await this.persistence.storeProfile(profile);
    } catch (error) {
      this.logger.error('Could not save the profile:', error);
      throw error;
    }
    this.profile = profile;
  }

  /** Follows each change that brings a key or deletes something. The next start makes up for it. */
  settle(): Promise<void> {
    return this.turns.take(async () => {
      const { newKeys, deletedKeys, deletedWallets } = this.profile;
      if (!newKeys.length && !deletedKeys.length && !deletedWallets.length) return;
      await this.keys.addKeys(newKeys);
      // A key or wallet that was deleted may have come back since.
      for (const id of deletedKeys.filter((id) => !this.profile.isKeyInUse(id))) {
        if (this.keys.holds(id)) await this.keys.removeKey(id);
        await this.persistence.removeAllWalletGroupData(id);
      }
      for (const id of deletedWallets.filter((id) => !this.profile.hasWallet(id))) {
        await this.persistence.removeAllWalletData(id);
      }
      const settled = { newKeys: [], deletedKeys: [], deletedWallets: [] };
      await this.store(Object.assign(Profile.fromObj(this.profile), settled));
    });
  }

  /**
   * Settles new keys now or at the next start. Nothing of them gets lost meanwhile: the profile
   * holds them.
   */
  settleOrLater(): Promise<void> {
    return this.settle().catch(this.leaveToNextStart);
  }

  private readonly leaveToNextStart = (error: unknown): void =>
    this.logger.error('Could not store the keys yet:', error);

  private inBackground(work: Promise<unknown>): void {
    work.catch((error) => this.logger.error(error));
  }
}
