import { env } from '../../environments/environment';

export type LockMethod = 'pin' | 'fingerprint' | 'disabled';

/** What holds until the user changes it. A stored record begins with the first key, `limits`. */
export const configDefault = {
  limits: {
    totalVelkers: 6,
    mPlusN: 100,
  },
  wallet: {
    requiredVelkers: 2,
    totalVelkers: 3,
    spendUnconfirmed: false,
    reconnectDelay: 5000,
    idleDurationMin: 4,
    settings: {
      unitName: 'BTC',
      unitToSatoshi: 100_000_000,
      unitDecimals: 8,
      unitCode: 'btc',
      alternativeName: 'US Dollar',
      alternativeIsoCode: 'USD',
      /** Empty: the language of the device. */
      defaultLanguage: '',
      feeLevel: 'normal',
    },
  },
  tws: { url: env.walletService },
  download: {
    quenro: { url: env.downloadPage },
    velk: { url: env.downloadPage },
  },
  rateApp: {
    quenro: { ios: env.iosStorePage, android: env.androidStorePage, wp: '' },
    velk: { ios: env.iosStorePage, android: env.androidStorePage, wp: '' },
  },
  lock: {
    /** Null: the user has never chosen. */
    method: null as LockMethod | null,
    value: null as string | null,
    bannedUntil: null,
  },
  showIntegration: {
    coinbase: false,
    debitcard: true,
    amazon: true,
    mercadolibre: true,
    shapeshift: true,
    giftcards: true,
  },
  pushNotificationsEnabled: true,
  desktopNotificationsEnabled: true,
  confirmedTxsNotifications: { enabled: true },
  emailNotifications: { enabled: false, email: '' as string | null },
  log: { weight: 3 },
  blockExplorerUrl: {
    btc: `${env.blockExplorer}/#/BTC/`,
    bch: `${env.blockExplorer}/#/BCH/`,
    nvx: `${env.norvaneExplorer}/#/`,
    eth: `${env.blockExplorer}/#/ETH/`,
  },
  trader: { baseUrl: env.tradingService },
};

type PerWallet<T> = Record<string, T>;

/** The maps by wallet id begin with the first wallet that needs them. */
export type Config = typeof configDefault & {
  aliasFor?: PerWallet<string>;
  twsFor?: PerWallet<string>;
  emailFor?: PerWallet<string> | null;
  touchIdFor?: PerWallet<boolean>;
  lastNotificationsFor?: PerWallet<string>;
};
