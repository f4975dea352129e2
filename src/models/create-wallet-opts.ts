import type { CoinCode, NetworkName } from 'wallet-client';

/** What creating, joining or importing a wallet may be told. */
export interface CreateWalletOpts {
  coin: CoinCode;
  /** `livenet` unless given. */
  networkName?: NetworkName;
  name?: string;
  /** Signatures that a payment needs, and velkers. */
  m?: number;
  n?: number;
  /** This velker's name in a shared wallet. */
  myName?: string;
  singleAddress?: boolean;
  /** Address of the wallet service. */
  twsurl?: string;
  /** The invitation to a shared wallet. */
  secret?: string;
  /** Of the wallet that this one is to share its memos with. */
  walletPrivKey?: string;
  /** The id of that wallet. An import then takes no other velkers and no other `m`. */
  duplicateOf?: string;

  /** The stored key that the wallet is added to. Otherwise it gets a key from what follows, or a new one. */
  keyId?: string;
  mnemonic?: string;
  passphrase?: string | null;
  extendedPrivateKey?: string;
  /** Opens the stored key. A key from a phrase or an extended private key is stored under it. */
  password?: string;

  account?: number;
  addressType?: string;
  derivationStrategy?: string;
  useLegacyPurpose?: boolean;
  useLegacyCoinType?: boolean;
  /** False for keys of early wallets, which derive in a way of their own. */
  compliantDerivation?: boolean;
}
