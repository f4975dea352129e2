/**
 * Everything that opens by name: pages, whether pushed or in a modal, and bottom sheets. A file
 * exports the class of that name, and loads when it is first opened.
 */
export const PAGES = {
  // The value is a function, so listing a page here doesn't load it. The path is a plain literal
  // because a bundler has to see it to give the file a chunk of its own; a path put together at
  // run time would hide it. Callers pass the key as a string, so a new name means changing the
  // class, the key and those callers together.
  AboutPage: () => import('./settings/about/about.page'),
  AddPage: () => import('./add/add.page'),
  AddWalletPage: () => import('./add-wallet/add-wallet.page'),
  // Keys are sorted by character code, capitals before small letters, which is why AddWalletPage
  // comes before this one. The file is called add.page, as is that of AddPage; only the key and
  // the folder tell the two apart.
  AddressbookAddPage: () => import('./settings/addressbook/add/add.page'),
  AddressbookPage: () => import('./settings/addressbook/addressbook.page'),
  AddressbookViewPage: () => import('./settings/addressbook/view/view.page'),
  AdvancedPage: () => import('./settings/advanced/advanced.page'),
  // Lies in a folder below that of WalletAddressesPage, yet is an entry of its own: nested folders
  // don't make one page load another.
  AllAddressesPage: () =>
    import('./settings/wallet-settings/wallet-settings-advanced/wallet-addresses/all-addresses/all-addresses.page'),
  AltCurrencyPage: () => import('./settings/alt-currency/alt-currency.page'),
  AmountPage: () => import('./send/amount/amount.page'),
  ApiPage: () => import('./settings/api/api.page'),
  BackupGamePage: () => import('./backup/backup-game/backup-game.page'),
  BackupKeyPage: () => import('./backup/backup-key/backup-key.page'),
  BuyCardPage: () => import('./integrations/gift-cards/buy-card/buy-card.page'),
  BuyCoinbasePage: () => import('./integrations/coinbase/buy-coinbase/buy-coinbase.page'),
  CardCatalogPage: () => import('./integrations/gift-cards/card-catalog/card-catalog.page'),
  CardDetailsPage: () => import('./integrations/gift-cards/card-details/card-details.page'),
  ChooseFeeLevelPage: () => import('./send/choose-fee-level/choose-fee-level.page'),
  CoinSelectorPage: () => import('./includes/coin-selector/coin-selector.page'),
  CoinbasePage: () => import('./integrations/coinbase/coinbase.page'),
  CoinbaseSettingsPage: () =>
    import('./integrations/coinbase/coinbase-settings/coinbase-settings.page'),
  CoinbaseTxDetailsPage: () =>
    import('./integrations/coinbase/coinbase-tx-details/coinbase-tx-details.page'),
  // Its skip() opens DisclaimerPage by name, so neither file imports the other, and each can load
  // by itself.
  CollectEmailPage: () => import('./onboarding/collect-email/collect-email.page'),
  ConfirmCardPurchasePage: () =>
    import('./integrations/gift-cards/confirm-card-purchase/confirm-card-purchase.page'),
  ConfirmInvoicePage: () => import('./integrations/invoice/confirm-invoice/confirm-invoice.page'),
  ConfirmPage: () => import('./send/confirm/confirm.page'),
  CreateWalletPage: () => import('./add/create-wallet/create-wallet.page'),
  CustomAmountPage: () => import('./receive/custom-amount/custom-amount.page'),
  DatafeedPage: () => import('./trader/datafeed/datafeed.page'),
  // Not a variant of DatafeedPage but a separate file. Both keys are valid, so mixing them up
  // opens the other page without any error.
  DatafeednewPage: () => import('./trader/datafeednew/datafeednew.page'),
  DefaultWalletCurrencyPage: () =>
    import('./settings/default-wallet-currency/default-wallet-currency.page'),
  // Pushed by OnboardingPage and by skip() of CollectEmailPage, so both depend on this key.
  DisclaimerPage: () => import('./onboarding/disclaimer/disclaimer.page'),
  FeePolicyPage: () => import('./settings/fee-policy/fee-policy.page'),
  // The key has Modal in it and the file name doesn't. The key is what counts: the class has to be
  // called FingerprintModalPage.
  FingerprintModalPage: () => import('./fingerprint/fingerprint.page'),
  // PaperWalletPage opens this as a modal after a sweep, passing finishText and finishComment, and
  // waits until it is closed before it goes home.
  FinishModalPage: () => import('./finish/finish.page'),
  FullpostPage: () => import('./news/fullpost/fullpost.page'),
  GiftCardSettingsPage: () =>
    import('./integrations/gift-cards/gift-card-settings/gift-card-settings.page'),
  // Differs from GiftCardSettingsPage by one letter, in the key as well as in the folder. They are
  // two pages, so check the s when adding a link to either.
  GiftCardsSettingsPage: () =>
    import('./integrations/gift-cards/gift-cards-settings/gift-cards-settings.page'),
  HomePage: () => import('./home/home.page'),
  ImportWalletPage: () => import('./add/import-wallet/import-wallet.page'),
  // Sheets and other components lie beside the pages folder, hence the path that goes up one
  // level. Their keys end in Component, like the classes.
  IncomingDataMenuComponent: () =>
    import('../components/incoming-data-menu/incoming-data-menu.component'),
  InfoSheetComponent: () => import('../components/info-sheet/info-sheet.component'),
  InstructionsPage: () => import('./trader/instructions/instructions.page'),
  JoinWalletPage: () => import('./add/join-wallet/join-wallet.page'),
  LanguagePage: () => import('./settings/language/language.page'),
  LiveChatPage: () => import('./settings/live-chat/live-chat.page'),
  LockPage: () => import('./settings/lock/lock.page'),
  MultiSendPage: () => import('./send/multi-send/multi-send.page'),
  NewsmenuPage: () => import('./news/newsmenu/newsmenu.page'),
  NewssearchPage: () => import('./news/newssearch/newssearch.page'),
  NotificationsPage: () => import('./settings/notifications/notifications.page'),
  // Its button leads on to DisclaimerPage, again by key, so the later steps aren't loaded together
  // with this one.
  OnboardingPage: () => import('./onboarding/onboarding.page'),
  OptionsSheetComponent: () => import('../components/options-sheet/options-sheet.component'),
  // Whoever opens this has to pass privateKey, which is a required input of the page.
  PaperWalletPage: () => import('./paper-wallet/paper-wallet.page'),
  PinModalPage: () => import('./pin/pin-modal/pin-modal.page'),
  ProposalsPage: () => import('./home/proposals/proposals.page'),
  PurchasedCardsPage: () =>
    import('./integrations/gift-cards/purchased-cards/purchased-cards.page'),
  QuenroCardIntroPage: () =>
    import('./integrations/quenro-card/quenro-card-intro/quenro-card-intro.page'),
  // The folder name is doubled because the outer one groups the four Quenro entries and the inner
  // one holds just this page.
  QuenroCardPage: () => import('./integrations/quenro-card/quenro-card/quenro-card.page'),
  QuenroCardTopUpPage: () =>
    import('./integrations/quenro-card/quenro-card-top-up/quenro-card-top-up.page'),
  QuenroSettingsPage: () =>
    import('./integrations/quenro-card/quenro-settings/quenro-settings.page'),
  ReceivePage: () => import('./receive/receive.page'),
  ScanPage: () => import('./scan/scan.page'),
  SearchTxModalPage: () => import('./wallet-details/search-tx-modal/search-tx-modal.page'),
  SelectCurrencyPage: () => import('./add/select-currency/select-currency.page'),
  SellCoinbasePage: () => import('./integrations/coinbase/sell-coinbase/sell-coinbase.page'),
  SendFeedbackPage: () => import('./feedback/send-feedback/send-feedback.page'),
  SendPage: () => import('./send/send.page'),
  SessionLogPage: () => import('./settings/about/session-log/session-log.page'),
  SettingsPage: () => import('./settings/settings.page'),
  ShapeshiftConfirmPage: () =>
    import('./integrations/shapeshift/shapeshift-confirm/shapeshift-confirm.page'),
  ShapeshiftDetailsPage: () =>
    import('./integrations/shapeshift/shapeshift-details/shapeshift-details.page'),
  ShapeshiftPage: () => import('./integrations/shapeshift/shapeshift.page'),
  ShapeshiftSettingsPage: () =>
    import('./integrations/shapeshift/shapeshift-settings/shapeshift-settings.page'),
  ShapeshiftShiftPage: () =>
    import('./integrations/shapeshift/shapeshift-shift/shapeshift-shift.page'),
  SharePage: () => import('./settings/share/share.page'),
  // The folder is spelled nvxvazaar, while the key of TabNvxbazaar has a b. Paths have to follow
  // the folder, so changing the spelling here alone breaks the import. The page has two required
  // inputs, shop and logo.
  ShopTargetPage: () => import('./nvxvazaar/shop-target/shop-target.page'),
  // The key has neither Page nor Component at its end, though the file is a page like the others.
  // The exported class has to be named TabNews all the same.
  TabNews: () => import('./news/news.page'),
  TabNvxbazaar: () => import('./nvxvazaar/nvxvazaar.page'),
  // DisclaimerPage makes this the root once consent is given, and then selects a tab in it by
  // index.
  TabsPage: () => import('./tabs/tabs.page'),
  TopcoinsCurrencyPage: () => import('./trader/topcoins/currency/currency.page'),
  TopcoinsPage: () => import('./trader/topcoins/topcoins.page'),
  TransferToModalPage: () => import('./send/transfer-to-modal/transfer-to-modal.page'),
  TxDetailsPage: () => import('./tx-details/tx-details.page'),
  // One letter away from TxDetailsPage, but a different file in a different folder.
  TxpDetailsPage: () => import('./txp-details/txp-details.page'),
  UserstatsPage: () => import('./trader/userstats/userstats.page'),
  VelkersPage: () => import('./add/velkers/velkers.page'),
  WalletAddressesPage: () =>
    import('./settings/wallet-settings/wallet-settings-advanced/wallet-addresses/wallet-addresses.page'),
  WalletBalancePage: () => import('./wallet-details/wallet-balance/wallet-balance.page'),
  WalletDeletePage: () => import('./settings/wallet-settings/wallet-delete/wallet-delete.page'),
  WalletDetailsPage: () => import('./wallet-details/wallet-details.page'),
  WalletDuplicatePage: () =>
    import('./settings/wallet-settings/wallet-settings-advanced/wallet-duplicate/wallet-duplicate.page'),
  WalletExportPage: () =>
    import('./settings/wallet-settings/wallet-settings-advanced/wallet-export/wallet-export.page'),
  WalletGroupDeletePage: () =>
    import('./settings/wallet-group-settings/wallet-group-delete/wallet-group-delete.page'),
  WalletGroupExtendedPrivateKeyPage: () =>
    import('./settings/wallet-group-settings/wallet-group-extended-private-key/wallet-group-extended-private-key.page'),
  WalletGroupNamePage: () =>
    import('./settings/wallet-group-settings/wallet-group-name/wallet-group-name.page'),
  WalletGroupOnboardingPage: () =>
    import('./settings/wallet-group-settings/wallet-group-onboarding/wallet-group-onboarding.page'),
  WalletGroupQrExportPage: () =>
    import('./settings/wallet-group-settings/wallet-group-qr-export/wallet-group-qr-export.page'),
  WalletGroupSettingsPage: () =>
    import('./settings/wallet-group-settings/wallet-group-settings.page'),
  WalletInformationPage: () =>
    import('./settings/wallet-settings/wallet-settings-advanced/wallet-information/wallet-information.page'),
  // Shares the folder wallet-recover-page with WalletRecoverPage and lies one level deeper. The
  // folders end in -page, the files in .page.
  WalletMnemonicRecoverPage: () =>
    import('./settings/advanced/wallet-recover-page/wallet-mnemonic-recover-page/wallet-mnemonic-recover.page'),
  WalletNamePage: () => import('./settings/wallet-settings/wallet-name/wallet-name.page'),
  WalletRecoverPage: () => import('./settings/advanced/wallet-recover-page/wallet-recover.page'),
  WalletSelectorComponent: () => import('../components/wallet-selector/wallet-selector.component'),
  WalletServiceUrlPage: () =>
    import('./settings/wallet-settings/wallet-settings-advanced/wallet-service-url/wallet-service-url.page'),
  WalletSettingsPage: () => import('./settings/wallet-settings/wallet-settings.page'),
  WalletShowQrPage: () => import('./wallet-details/wallet-show-qr/wallet-show-qr.page'),
  WalletTabsPage: () => import('./wallet-tabs/wallet-tabs.page'),
  // The last key in order. A new entry belongs at its sorted place, where a name already taken is
  // easy to spot; TypeScript refuses the same key twice in one literal.
  WalletTransactionHistoryPage: () =>
    import('./settings/wallet-settings/wallet-settings-advanced/wallet-transaction-history/wallet-transaction-history.page'),
};
