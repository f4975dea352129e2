/** The texts end the keys of all that is stored for one network. */
export const Network = { livenet: 'livenet', testnet: 'testnet' } as const;
export type Network = keyof typeof Network;

/** Where each record is stored. Released texts stay as they are, or stored records get lost. */
export const Keys = {
  CONFIG: 'config',
  APP_IDENTITY: (network: Network) => `appIdentity-${network}`,

  PROFILE: 'profile',
  PROFILE_OLD: 'profileOld',
  KEYS: 'keys',
  /** Long histories lie in several parts. */
  TX_HISTORY: (walletId: string, part = 0) => `txsHistory-${walletId}${part ? `.${part}` : ''}`,
  LAST_ADDRESS: (walletId: string) => `lastAddress-${walletId}`,
  JOINING_KEY: (walletId: string) => `joiningKey-${walletId}`,
  BACKUP: (walletId: string) => `backup-${walletId}`,
  BACKUP_WALLET_GROUP: (keyId: string) => `walletGroupBackup-${keyId}`,
  HIDE_BALANCE: (walletId: string) => `hideBalance-${walletId}`,
  HIDE_WALLET: (walletId: string) => `hideWallet-${walletId}`,
  ORDER_WALLET: (walletId: string) => `order-${walletId}`,
  WALLET_GROUP_NAME: (keyId: string) => `Key-${keyId}`,
  BALANCE_CACHE: (id: string) => `balanceCache-${id}`,
  TX_CONFIRM_NOTIF: (txid: string) => `txConfirmNotif-${txid}`,
  FOCUSED_WALLET_ID: 'focusedWalletId',
  REMOTE_PREF_STORED: 'remotePrefStored',

  AGREE_DISCLAIMER: 'agreeDisclaimer',
  FEEDBACK: 'feedback',
  SURVEY: 'survey',
  ETH_LIVE_CARD: 'ethLiveCard',
  SERVER_MESSAGE_DISMISSED: (messageId: string) => `serverMessageDismissed-${messageId}`,
  KEY_ONBOARDING: 'keyOnboarding',

  GIFT_CARD_USER_INFO: 'amazonUserInfo',
  ADDRESS_BOOK: (network: Network) => `addressbook-${network}`,
  CLEAN_AND_SCAN_ADDRESSES: 'CleanAndScanAddresses',
  LAST_CURRENCY_USED: 'lastCurrencyUsed',

  QUENRO_ACCOUNTS_V2: (network: Network) => `quenroAccounts-v2-${network}`,
  GIFT_CARDS: (brand: string, network: Network) =>
    getLegacyGiftCardKey(brand, network) ?? `giftCards-${brand}-${network}`,
  ACTIVE_GIFT_CARDS: (network: Network) => `activeGiftCards-${network}`,
  GIFT_CARD_ACCESS_KEY: (invoiceId: string) => `giftCardAccessKey-${invoiceId}`,
  GIFT_CARD_CONFIG_CACHE: (network: Network) =>
    network === Network.livenet ? 'giftCardConfigCache' : `giftCardConfigCache-${network}`,
  HIDE_GIFT_CARD_DISCOUNT_ITEM: 'hideGiftCardDiscountItem',
  COINBASE_TOKEN: (network: Network) => `coinbaseToken-${network}`,
  COINBASE_REFRESH_TOKEN: (network: Network) => `coinbaseRefreshToken-${network}`,
  COINBASE_STATE: (network: Network) => `coinbaseState-${network}`,
  COINBASE_TXS: (network: Network) => `coinbaseTxs-${network}`,
  SHAPESHIFT_TOKEN: (network: Network) => `shapeshiftToken-${network}`,
  SHAPESHIFT_STATE: (network: Network) => `shapeshiftState-${network}`,
};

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
  return LEGACY_GIFT_CARD_KEYS.get(brand)?.[network];
}

const CREDENTIALS =
  /^(config|profile|profileOld|keys)$|^(appIdentity|quenroAccounts-v2|giftCards|amazonGiftCards|MercadoLibreGiftCards|activeGiftCards|giftCardAccessKey|coinbaseToken|coinbaseRefreshToken|coinbaseState|shapeshiftToken|shapeshiftState)-/;

/** True if the value holds secrets, and is stored sealed. */
export function isCredentialKey(key: string): boolean {
  return CREDENTIALS.test(key);
}

/** True for what opens the account at the exchange. */
export function isExchangeToken(key: string): boolean {
  return /^coinbase(Refresh)?Token-/.test(key);
}
