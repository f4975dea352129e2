/*
 * Holds what the forms ask about a new key and turns it into options for making the wallet.
 * `newKeySource` gives the starting values, `requireRecoveryPhrase` adds the form rule, and
 * `KeySourceReader` interprets the input on submission. The reader checks the path before the
 * secret and stops at the first problem, so one attempt shows at most one alert. Callers must tell
 * undefined, a refusal, from an empty object, a random key.
 */
import { Injectable, inject } from '@angular/core';
import { SchemaPathTree, required } from '@angular/forms/signals';
import type { CoinCode } from 'wallet-client';
import type { CreateWalletOpts } from '../../../models/create-wallet-opts';
import { withoutMarks } from '../../../models/pasted-text';
import { DerivationPathHelperProvider } from '../../../providers/derivation-path-helper/derivation-path-helper.provider';
import { Logger } from '../../../providers/logger/logger';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';

/** Where a new key comes from: from chance, or from what the user types. */
export type SeedSource = 'new' | 'set';

/** What the forms for a new wallet and for joining one ask alike. */
export interface KeySource {
  twsURL: string;
  selectedSeed: SeedSource;
  /** Or an extended private key. */
  recoveryPhrase: string;
  derivationPath: string;
}

/** A random key at the default wallet service. */
export function newKeySource(twsURL: string): KeySource {
  return { twsURL, selectedSeed: 'new', recoveryPhrase: '', derivationPath: '' };
}

export function requireRecoveryPhrase(path: SchemaPathTree<KeySource>): void {
  // The condition reads the choice through `valueOf`, so the rule follows each change of
  // `selectedSeed`.
  required(path.recoveryPhrase, { when: ({ valueOf }) => valueOf(path.selectedSeed) === 'set' });
}

type PathOptions = Pick<
  CreateWalletOpts,
  'networkName' | 'derivationStrategy' | 'account' | 'useLegacyPurpose' | 'useLegacyCoinType'
>;

type KeyOptions = PathOptions & Pick<CreateWalletOpts, 'mnemonic' | 'extendedPrivateKey'>;

/** Reads what was typed of a key. */
@Injectable({ providedIn: 'root' })
export class KeySourceReader {
  private readonly logger = inject(Logger);
  private readonly paths = inject(DerivationPathHelperProvider);
  private readonly popup = inject(PopupProvider);
  private readonly translate = inject(TranslateProvider);

  /** Gives the options for the key, or nothing if the user was told what is wrong. */
  async read(
    { selectedSeed, recoveryPhrase, derivationPath }: KeySource,
    coin: CoinCode | undefined,
    n: number,
  ): Promise<KeyOptions | undefined> {
    // A random key needs no options, and the path is not even looked at, so a leftover one cannot
    // cause a refusal.
    if (selectedSeed === 'new') return {};
    const pathOptions = await this.readPath(derivationPath, coin, n);
    if (!pathOptions) return undefined;
    // Marks go first, so that spaces between them and the text are at the ends when `trim` runs.
    const secret = withoutMarks(recoveryPhrase).trim();
    if (!secret) {
      return this.refuse(this.translate.instant('Please enter the wallet recovery phrase'));
    }
    const kind = isExtendedPrivateKey(secret) ? 'extendedPrivateKey' : 'mnemonic';
    return { [kind]: secret, ...pathOptions };
  }

  /** As `read`, for what the path alone tells. */
  async readPath(
    derivationPath: string,
    coin: CoinCode | undefined,
    n: number,
  ): Promise<PathOptions | undefined> {
    const networkName = this.paths.getNetworkName(derivationPath);
    const derivationStrategy = this.paths.getDerivationStrategy(derivationPath);
    const account = this.paths.getAccount(derivationPath);
    // The account is compared with undefined because 0 is valid: "m/45'" gives account 0 and must
    // pass.
    if (!networkName || !derivationStrategy || account === undefined) {
      return this.refuse(this.translate.instant('Invalid derivation path'));
    }
    if (!this.paths.isValidDerivationPathCoin(derivationPath, coin)) {
      return this.refuse(this.translate.instant('Invalid derivation path for selected coin'));
    }
    const { purpose, coinCode } = this.paths.parsePath(derivationPath);
    // With "m/44'/0'/0'", n = 2 gives true and n = 1 false. A path under 48' gives false for any
    // n.
    const useLegacyPurpose = purpose === "44'" && n > 1;
    if (useLegacyPurpose) this.logger.debug('Using 44 for Multisig');
    // For 'bch', "m/44'/0'/0'" gives true and "m/48'/145'/0'" false.
    const useLegacyCoinType = coin === 'bch' && coinCode === "0'";
    if (useLegacyCoinType) this.logger.debug('Using 0 for BCH creation');
    return { networkName, derivationStrategy, account, useLegacyPurpose, useLegacyCoinType };
  }

  /**
   * Resolves to undefined once the alert's promise does, so callers can return it directly as
   * their own refusal.
   */
  private async refuse(text: string): Promise<undefined> {
    await this.popup.showAlert(this.translate.instant('Error'), text);
  }
}

/**
 * Looks for 'prv' from the second character, so the first may vary, as in 'xprv'. Spaces rule out
 * a phrase of several words, and the length must be at least 109. The text has to be trimmed
 * beforehand.
 */
function isExtendedPrivateKey(text: string): boolean {
  return !text.includes(' ') && text.indexOf('prv') === 1 && text.length > 108;
}
