/**
 * Settings of the build. Every host of an outside service stands here, and by default they name the
 * services that run locally beside the app.
 */
const SERVICES = 'http://127.0.0.1:3232';

const SWAP_SERVICE = 'http://localhost:3236';

const walletService = `${SERVICES}/tws/api`;

const EXCHANGE = 'http://127.0.0.1:3235';
const exchange = {
  host: EXCHANGE,
  api: EXCHANGE,
  client_id: 'fernwick',
  client_secret: 'known-to-the-local-exchange',
};

export const env = {
  name: 'production',
  enableAnimations: true,
  activateScanner: true,
  walletService,
  /** Takes the wallets' requests that would go to the default one. */
  secondWalletService: 'http://127.0.0.1:2053/tws/api',
  /** Two more that users can name by a word: one for trials before a release, and one at home. */
  stagingWalletService: walletService,
  localWalletService: 'http://127.0.0.1:3232/tws/api',
  /** Tells people whether the wallet service is under maintenance. */
  statusPage: 'http://127.0.0.1:3230/health',
  ratesAPI: {
    btc: `${SERVICES}/api/rates`,
    bch: `${SERVICES}/api/rates/bch`,
    nvx: `${walletService}/v1/fiatrates/NVX?provider=Binance`,
    eth: `${SERVICES}/api/rates/eth`,
  },
  /** Rates at a time, by currency. */
  historicRatesAPI: `${walletService}/v1/fiatrates`,
  /** Ends in a slash. */
  tradingService: `${SERVICES}/`,
  /** Pictures of the coins that it names. Ends in a slash. */
  coinLogos: `${SERVICES}/fernwick/logoscoinss/`,
  /**
   * Takes payments for shops. Ends without a slash. Invoices in coins of the test networks stand on
   * the same host with "test." in front.
   */
  paymentService: 'http://localhost:3234',
  /**
   * Swaps coins. Where people log in stands in `externalServices.json`, with what the service knows
   * the app by. All end without a slash.
   */
  swaps: {
    api: SWAP_SERVICE,
    website: SWAP_SERVICE,
    /** Holds the terms, and articles. */
    information: SWAP_SERVICE,
    /** Where people have their accounts verified. */
    accounts: SWAP_SERVICE,
    helpDesk: SWAP_SERVICE,
  },
  /** The API of the news site. Ends in a slash. */
  newsAPI: `${SERVICES}/news/wp-json/wp/v2/`,
  /** Lists the shops of the Shop tab. */
  shopDirectory: `${SERVICES}/fernwick/storedatav2.json`,
  /** Counts the pages that users open. Ends in a slash. Empty: nobody counts. */
  analyticsService: '',
  analyticsProperty: '',
  /** What people agree to when they use the app. */
  termsOfUse: `${SERVICES}/terms-of-use/`,
  privacyPolicy: `${SERVICES}/privacy-policy/`,
  /** The same as a document, and what becomes of the addresses that people get mails at. */
  privacyDocument: `${SERVICES}/fernwick/privacy-policy.pdf`,
  emailPrivacyPolicy: `${SERVICES}/about/privacy`,
  /** Pictures of the first brands, whose payments name no catalogue. */
  giftCardIcons: {
    amazon: `${SERVICES}/gift-cards/amazon/icon.svg`,
    mercadolibre: `${SERVICES}/gift-cards/mercadolivre/icon.svg`,
  },
  /** Where the app has an account of its own, to act for its users. */
  services: {
    coinbase: {
      redirect_uri: { mobile: 'fernwick://coinbase', desktop: `${EXCHANGE}/oauth/code` },
      production: exchange,
      sandbox: exchange,
    },
  },
  exchangeSupport: `${EXCHANGE}/support`,
  /** Tells how people pay at the exchange. */
  exchangePaymentMethods: `${EXCHANGE}/support/payment-methods`,
  downloadPage: `${SERVICES}/fernwick/`,
  /** Tells how to use backups of the first versions. */
  oldBackupHelp: `${SERVICES}/fernwick/old-backups`,
  /** Tells what a wallet with a single address is good for. */
  singleAddressHelp: `${SERVICES}/fernwick/single-address`,
  /** Tells what the password of a key protects. */
  encryptPasswordHelp: `${SERVICES}/fernwick/encrypt-password`,
  /** Tells which addresses of Bitcoin Cash are paid. */
  cashAddressHelp: `${SERVICES}/fernwick/cash-addresses`,
  /** Tells how to reach coins that Bitcoin addresses hold on the chain of Bitcoin Cash. */
  duplicateHelp: `${SERVICES}/fernwick/duplicates`,
  /** Tells why people of some countries can't be served. */
  bannedCountriesHelp: `${SERVICES}/fernwick/countries`,
  /** Tells why small amounts can be too small to spend. */
  lowAmountHelp: `${SERVICES}/hc/en-us/articles/What-does-the-Quenro-wallet-s-warning-amount-too-low-to-spend-mean-`,
  unconfirmedHelp: `${SERVICES}/hc/en-us/articles/Missing-transactions-Why-is-my-transaction-unconfirmed-`,
  /** Tells why a top-up of a payment card waits for a block. */
  cardConfirmationHelp: `${SERVICES}/hc/en-us/articles/Why-do-you-require-one-blockchain-confirmation-for-Quenro-Card-loads-`,
  /** Tells why shops hold back more on a payment card than they take. */
  cardHoldHelp: `${SERVICES}/hc/en-us/articles/Why-was-I-overcharged-on-my-Quenro-Card-account-Why-is-there-a-hold-on-my-account-`,
  /** Tells of the costs that the payment service adds to an invoice, and of the miners' fees. */
  networkCostHelp: `${SERVICES}/hc/en-us/articles/network-cost`,
  minerFeeHelp: `${SERVICES}/hc/en-us/articles/miner-fee`,
  helpPage: `${SERVICES}/quenro-app`,
  /** Where faults are reported and new features asked for. */
  issueTracker: `${SERVICES}/quenro/velk/issues`,
  /** Lists shops that take the app's coins. */
  merchantDirectory: `${SERVICES}/directory/?hideGiftCards=true`,
  /** Writes old addresses of Bitcoin Cash in today's form. Takes one as `addr`. */
  addressTranslator: `${SERVICES}/address-translator`,
  /** Where people talk to the support. Shown within the app. */
  liveChat: `${SERVICES}/chat`,
  /** Where they ask for help, wish for something new and report what is broken. */
  helpRequest: `${SERVICES}/requestHelp/create`,
  featureRequest: `${SERVICES}/wallet-feature-request/create`,
  issueReport: `${SERVICES}/request-help/wizard?category=wallet`,
  /** Where everyone may translate the app. */
  translationCommunity: `${SERVICES}/project/velk`,
  /** Holds the repository. Ends in a slash. */
  sourceCode: `${SERVICES}/quenro/`,
  /** Asks users what they think of the app. */
  survey: `${SERVICES}/fernwick/survey`,
  /** Without a scheme: who opens a page of an explorer puts it in front. */
  blockExplorer: '127.0.0.1:3232',
  norvaneExplorer: '127.0.0.1:3232',
  iosStorePage: '',
  androidStorePage: 'market://details?id=org.fernwick.wallet',
};
