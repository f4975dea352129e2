import { packageNameId } from '../assets/appConfig.json';

/** Where the services are that the app talks to. No address ends in a slash. */
export interface Hosts {
  /** Serves wallets, rates, market, news, shops and pictures, as the folder `services` does. */
  services: string;
  /** Takes the wallets' requests that would go to the first one. It may be the same. */
  secondServices: string;
  /** Tells people whether the wallet service is under maintenance. */
  statusPage: string;
  /**
   * Takes payments for shops. Invoices in coins of the test networks stand on the same host with
   * "test." in front.
   */
  payments: string;
  /** Holds the terms, the help, and what else the app opens of the web. */
  website: string;
  /** Show payments on the chains. Without a scheme: who opens a page puts it in front. */
  blockExplorer: string;
  norvaneExplorer: string;
  /** Trades coins, for people who log in through the app's own account there. */
  exchange?: { host: string; client_id: string; client_secret: string };
  /**
   * Swaps coins. Where people log in stands in `externalServices.json`, with what the service knows
   * the app by.
   */
  swaps?: string;
}

export type Settings = ReturnType<typeof settingsFor>;

/** Settings of a build whose services are at `hosts`. */
export function settingsFor(hosts: Hosts) {
  const { services, website, exchange, swaps = '' } = hosts;
  const walletService = `${services}/tws/api`;
  return {
    name: 'production',
    enableAnimations: true,
    activateScanner: true,
    walletService,
    /** Takes the wallets' requests that would go to the default one. */
    secondWalletService: `${hosts.secondServices}/tws/api`,
    /** Two more that users can name by a word: one for trials before a release, and one at home. */
    stagingWalletService: walletService,
    localWalletService: 'http://127.0.0.1:3232/tws/api',
    statusPage: hosts.statusPage,
    ratesAPI: {
      btc: `${services}/api/rates`,
      bch: `${services}/api/rates/bch`,
      nvx: `${walletService}/v1/fiatrates/NVX?provider=Binance`,
      eth: `${services}/api/rates/eth`,
    },
    /** Rates at a time, by currency. */
    historicRatesAPI: `${walletService}/v1/fiatrates`,
    /** Ends in a slash. */
    tradingService: `${services}/`,
    /** Pictures of the coins that it names. Ends in a slash. */
    coinLogos: `${services}/fernwick/logoscoinss/`,
    paymentService: hosts.payments,
    swaps: {
      api: swaps,
      website: swaps,
      /** Holds the terms, and articles. */
      information: swaps,
      /** Where people have their accounts verified. */
      accounts: swaps,
      helpDesk: swaps,
    },
    /** The API of the news site. Ends in a slash. */
    newsAPI: `${services}/news/wp-json/wp/v2/`,
    /** Lists the shops of the Shop tab. */
    shopDirectory: `${services}/fernwick/storedatav2.json`,
    /** Counts the pages that users open. Ends in a slash. Empty: nobody counts. */
    analyticsService: '',
    analyticsProperty: '',
    /** What people agree to when they use the app. */
    termsOfUse: `${website}/terms-of-use/`,
    privacyPolicy: `${website}/privacy-policy/`,
    /** The same as a document, and what becomes of the addresses that people get mails at. */
    privacyDocument: `${website}/fernwick/privacy-policy.pdf`,
    emailPrivacyPolicy: `${website}/about/privacy`,
    /** Pictures of the first brands, whose payments name no catalogue. */
    giftCardIcons: {
      amazon: `${services}/gift-cards/amazon/icon.svg`,
      mercadolibre: `${services}/gift-cards/mercadolivre/icon.svg`,
    },
    /** Where the app has an account of its own, to act for its users. */
    services: exchange && {
      coinbase: {
        redirect_uri: { mobile: 'fernwick://coinbase', desktop: `${exchange.host}/oauth/code` },
        production: { ...exchange, api: exchange.host },
        sandbox: { ...exchange, api: exchange.host },
      },
    },
    exchangeSupport: `${exchange?.host}/support`,
    /** Tells how people pay at the exchange. */
    exchangePaymentMethods: `${exchange?.host}/support/payment-methods`,
    downloadPage: `${website}/fernwick/`,
    /** Tells how to use backups of the first versions. */
    oldBackupHelp: `${website}/fernwick/old-backups`,
    /** Tells what a wallet with a single address is good for. */
    singleAddressHelp: `${website}/fernwick/single-address`,
    /** Tells what the password of a key protects. */
    encryptPasswordHelp: `${website}/fernwick/encrypt-password`,
    /** Tells which addresses of Bitcoin Cash are paid. */
    cashAddressHelp: `${website}/fernwick/cash-addresses`,
    /** Tells how to reach coins that Bitcoin addresses hold on the chain of Bitcoin Cash. */
    duplicateHelp: `${website}/fernwick/duplicates`,
    /** Tells why people of some countries can't be served. */
    bannedCountriesHelp: `${website}/fernwick/countries`,
    /** Tells why small amounts can be too small to spend. */
    lowAmountHelp: `${website}/hc/en-us/articles/What-does-the-Quenro-wallet-s-warning-amount-too-low-to-spend-mean-`,
    unconfirmedHelp: `${website}/hc/en-us/articles/Missing-transactions-Why-is-my-transaction-unconfirmed-`,
    /** Tells why a top-up of a payment card waits for a block. */
    cardConfirmationHelp: `${website}/hc/en-us/articles/Why-do-you-require-one-blockchain-confirmation-for-Quenro-Card-loads-`,
    /** Tells why shops hold back more on a payment card than they take. */
    cardHoldHelp: `${website}/hc/en-us/articles/Why-was-I-overcharged-on-my-Quenro-Card-account-Why-is-there-a-hold-on-my-account-`,
    /** Tells of the costs that the payment service adds to an invoice, and of the miners' fees. */
    networkCostHelp: `${website}/hc/en-us/articles/network-cost`,
    minerFeeHelp: `${website}/hc/en-us/articles/miner-fee`,
    helpPage: `${website}/quenro-app`,
    /** Where faults are reported and new features asked for. */
    issueTracker: `${website}/quenro/velk/issues`,
    /** Lists shops that take the app's coins. */
    merchantDirectory: `${website}/directory/?hideGiftCards=true`,
    /** Writes old addresses of Bitcoin Cash in today's form. Takes one as `addr`. */
    addressTranslator: `${website}/address-translator`,
    /** Where people talk to the support. Shown within the app. */
    liveChat: `${website}/chat`,
    /** Where they ask for help, wish for something new and report what is broken. */
    helpRequest: `${website}/requestHelp/create`,
    featureRequest: `${website}/wallet-feature-request/create`,
    issueReport: `${website}/request-help/wizard?category=wallet`,
    /** Where everyone may translate the app. */
    translationCommunity: `${website}/project/velk`,
    /** Holds the repository. Ends in a slash. */
    sourceCode: `${website}/quenro/`,
    /** Asks users what they think of the app. */
    survey: `${website}/fernwick/survey`,
    blockExplorer: hosts.blockExplorer,
    norvaneExplorer: hosts.norvaneExplorer,
    iosStorePage: '',
    androidStorePage: `market://details?id=${packageNameId}`,
  };
}
