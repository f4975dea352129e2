/*
 * Gives every stored value its text, and with it whether it is sealed, what form it has and what
 * people call it. An entry of `Keys` is either a finished key or a function that makes one from an
 * id, a brand or a network, so code that walks over all entries has to tell the two apart. Two
 * helpers build the keys, and they and the shared contents must stand above `Keys`, which uses
 * them while it is being built. The table of older gift card texts may stand below, as it is read
 * only when a key is asked for.
 */
import { translatable } from '../../models/translatable';

/** The texts end the keys of all that is stored for one network. */
export const Network = { livenet: 'livenet', testnet: 'testnet' } as const;
/**
 * Made from the property names, while the stored texts end in the values, so name and value must
 * stay the same.
 */
export type Network = keyof typeof Network;

/** Names a stored value, and says whether it holds secrets, and is sealed. */
export interface StorageKey {
  /**
   * The full name in the storage. Keys with equal texts would share one record, so each needs its
   * own.
   */
  readonly text: string;
  readonly isSealed: boolean;
  /** What is stored there. Anything else is damaged. A `map` was a list in early versions. */
  readonly form?: 'record' | 'list' | 'map' | 'number';
  /** What people call it. Without a title, it comes back by itself, or nobody misses it. */
  readonly title?: string;
}

type Content = Pick<StorageKey, 'form' | 'title'>;

/**
 * Spreading an absent `content` adds nothing, so such a key has neither form nor title.
 */
const sealed = (text: string, content?: Content): StorageKey => ({
  text,
  isSealed: true,
  ...content,
});
const plain = (text: string, content?: Content): StorageKey => ({
  text,
  isSealed: false,
  ...content,
});

/**
 * Shared by the app identity and the accounts, so damage to either is told under the same title.
 */
const cards: Content = { form: 'record', title: translatable('Cards') };
const giftCards: Content = { form: 'record', title: translatable('Gift Cards') };
/**
 * Has no form, so a key that holds a record adds it, as `COINBASE_TXS` does. Being a proper name,
 * the title isn't marked for translation.
 */
const exchange: Content = { title: 'Coinbase' };
const swaps: Content = { title: 'ShapeShift' };

/** All that is stored. Released texts stay as they are, or stored records get lost. */
export const Keys = {
  CONFIG: sealed('config', { title: translatable('Settings, with the lock of the app') }),
  APP_IDENTITY: (network: Network) => sealed(`appIdentity-${network}`, cards),
  GA_CLIENT_ID: plain('ga:clientId'),
  QUOTA_TEST: plain('test'),

  PROFILE: sealed('profile', { form: 'record', title: translatable('Wallets') }),
  PROFILE_OLD: sealed('profileOld', { form: 'record', title: translatable('Keys') }),
  KEYS: sealed('keys', { form: 'list', title: translatable('Keys') }),
  /** Long histories lie in several parts. */
  TX_HISTORY: (walletId: string, part = 0) =>
    plain(`txsHistory-${walletId}${part ? `.${part}` : ''}`),
  LAST_ADDRESS: (walletId: string) => plain(`lastAddress-${walletId}`),
  /** By earlier versions. The profile has what is joined now. */
  JOINING_KEY: (walletId: string) => plain(`joiningKey-${walletId}`),
  BACKUP: (walletId: string) => plain(`backup-${walletId}`),
  BACKUP_WALLET_GROUP: (keyId: string) => plain(`walletGroupBackup-${keyId}`),
  HIDE_BALANCE: (walletId: string) => plain(`hideBalance-${walletId}`),
  HIDE_WALLET: (walletId: string) => plain(`hideWallet-${walletId}`),
  ORDER_WALLET: (walletId: string) => plain(`order-${walletId}`, { form: 'number' }),
  // Begins with a capital, unlike `keys`, which holds the list of keys itself.
  WALLET_GROUP_NAME: (keyId: string) => plain(`Key-${keyId}`),
  BALANCE_CACHE: (id: string) => plain(`balanceCache-${id}`, { form: 'record' }),
  HEARD: sealed('heard'),
  STANDING_ORDERS: sealed('standingOrders'),
  TX_CONFIRM_NOTIF: (txid: string) => plain(`txConfirmNotif-${txid}`),
  OPEN_PAYMENTS: sealed('openPayments', { form: 'list', title: translatable('Open payments') }),
  FOCUSED_WALLET_ID: plain('focusedWalletId'),
  REMOTE_PREF_STORED: plain('remotePrefStored'),

  AGREE_DISCLAIMER: plain('agreeDisclaimer'),
  LOCK_STATUS: plain('lockStatus'),
  FEEDBACK: plain('feedback', { form: 'record' }),
  SURVEY: plain('survey'),
  ETH_LIVE_CARD: plain('ethLiveCard'),
  EMAIL_LAW_COMPLIANCE: plain('emailLawCompliance'),
  SERVER_MESSAGE_DISMISSED: (messageId: string) => plain(`serverMessageDismissed-${messageId}`),
  HIDDEN_FEATURES: plain('hiddenFeatures'),
  // Joined by an underscore, where the other texts with an id have a hyphen. A hyphen here would
  // miss what is already stored.
  INITIAL_TX_CACHE_CLEARED: (walletId: string) => plain(`initialTxCacheCleared_${walletId}`),
  KEY_ONBOARDING: plain('keyOnboarding'),

  GIFT_CARD_USER_INFO: plain('amazonUserInfo'),
  ADDRESS_BOOK: (network: Network) =>
    plain(`addressbook-${network}`, { form: 'map', title: translatable('Address book') }),
  TOP_COINS_CURRENCY: plain('topCoinsCurrency', { form: 'record' }),
  TOP_COINS_CURRENCY_LIST: plain('topCoinsCurrencyList', { form: 'list' }),
  NEWS_LAST_DATE: plain('newsLastDate'),
  CLEAN_AND_SCAN_ADDRESSES: plain('CleanAndScanAddresses'),
  LAST_CURRENCY_USED: plain('lastCurrencyUsed'),

  QUENRO_ACCOUNTS_V2: (network: Network) => sealed(`quenroAccounts-v2-${network}`, cards),
  // The older text goes first: `Amazon.com` on livenet gives `amazonGiftCards-livenet`, while a
  // brand that isn't in the table, say `Shop`, gives `giftCards-Shop-livenet`.
  GIFT_CARDS: (brand: string, network: Network) =>
    sealed(getLegacyGiftCardKey(brand, network) ?? `giftCards-${brand}-${network}`, giftCards),
  // Has a form but no title, so damage can be noticed, though there is no name to tell it by.
  ACTIVE_GIFT_CARDS: (network: Network) => sealed(`activeGiftCards-${network}`, { form: 'record' }),
  GIFT_CARD_ACCESS_KEY: (invoiceId: string) => sealed(`giftCardAccessKey-${invoiceId}`, giftCards),
  // Only testnet gets an ending: `giftCardConfigCache` for livenet, `giftCardConfigCache-testnet`
  // for the other.
  GIFT_CARD_CONFIG_CACHE: (network: Network) =>
    plain(network === Network.livenet ? 'giftCardConfigCache' : `giftCardConfigCache-${network}`, {
      form: 'record',
    }),
  HIDE_GIFT_CARD_DISCOUNT_ITEM: plain('hideGiftCardDiscountItem'),
  COINBASE_TOKEN: (network: Network) => sealed(`coinbaseToken-${network}`, exchange),
  COINBASE_REFRESH_TOKEN: (network: Network) => sealed(`coinbaseRefreshToken-${network}`, exchange),
  COINBASE_ACCOUNT: (network: Network) => sealed(`coinbaseAccount-${network}`),
  COINBASE_STATE: (network: Network) => sealed(`coinbaseState-${network}`),
  // Comes out with the title of `exchange` and the form `record`, which the tokens with the same
  // title lack.
  COINBASE_TXS: (network: Network) =>
    plain(`coinbaseTxs-${network}`, { ...exchange, form: 'record' }),
  SHAPESHIFT_TOKEN: (network: Network) => sealed(`shapeshiftToken-${network}`, swaps),
  SHAPESHIFT_STATE: (network: Network) => sealed(`shapeshiftState-${network}`),
  SHAPESHIFT: (network: Network) => plain(`shapeShift-${network}`, { ...swaps, form: 'record' }),
};

/**
 * Found by the exact name of the brand, capitals and dots included. The texts are spelled as they
 * were stored, so `Mercado Livre` leads to `MercadoLibreGiftCards`, and mending the spelling would
 * lose those cards.
 */
const LEGACY_GIFT_CARD_KEYS = new Map([
  ['Amazon.com', { livenet: 'amazonGiftCards-livenet', testnet: 'amazonGiftCards-testnet' }],
  [
    'Amazon.co.jp',
    { livenet: 'amazonGiftCards-livenet-japan', testnet: 'amazonGiftCards-testnet-japan' },
  ],
  [
    'Mercado Livre',
    { livenet: 'MercadoLibreGiftCards-livenet', testnet: 'MercadoLibreGiftCards-testnet' },
  ],
]);

/** The first three brands were stored before the keys followed a rule. */
export function getLegacyGiftCardKey(brand: string, network: Network): string | undefined {
  // Gives undefined for a brand that isn't in the table, on which `GIFT_CARDS` falls back to the
  // rule.
  return LEGACY_GIFT_CARD_KEYS.get(brand)?.[network];
}
