/**
 * Everything that opens by name: pages, whether pushed or in a modal, and bottom sheets. A file
 * exports the class of that name, and loads when it is first opened.
 */
export const PAGES = {
  AddPage: () => import('./add/add.page'),
  AddWalletPage: () => import('./add-wallet/add-wallet.page'),
  BackupGamePage: () => import('./backup/backup-game/backup-game.page'),
  BackupKeyPage: () => import('./backup/backup-key/backup-key.page'),
  CollectEmailPage: () => import('./onboarding/collect-email/collect-email.page'),
  CreateWalletPage: () => import('./add/create-wallet/create-wallet.page'),
  DisclaimerPage: () => import('./onboarding/disclaimer/disclaimer.page'),
  FingerprintModalPage: () => import('./fingerprint/fingerprint.page'),
  FinishModalPage: () => import('./finish/finish.page'),
  HomePage: () => import('./home/home.page'),
  ImportWalletPage: () => import('./add/import-wallet/import-wallet.page'),
  InfoSheetComponent: () => import('../components/info-sheet/info-sheet.component'),
  JoinWalletPage: () => import('./add/join-wallet/join-wallet.page'),
  LiveChatPage: () => import('./settings/live-chat/live-chat.page'),
  OnboardingPage: () => import('./onboarding/onboarding.page'),
  OptionsSheetComponent: () => import('../components/options-sheet/options-sheet.component'),
  PinModalPage: () => import('./pin/pin-modal/pin-modal.page'),
  ReceivePage: () => import('./receive/receive.page'),
  ScanPage: () => import('./scan/scan.page'),
  SelectCurrencyPage: () => import('./add/select-currency/select-currency.page'),
  SendPage: () => import('./send/send.page'),
  TabNews: () => import('./news/news.page'),
  TabNvxbazaar: () => import('./nvxvazaar/nvxvazaar.page'),
  TabsPage: () => import('./tabs/tabs.page'),
  TopcoinsPage: () => import('./trader/topcoins/topcoins.page'),
  VelkersPage: () => import('./add/velkers/velkers.page'),
  WalletDetailsPage: () => import('./wallet-details/wallet-details.page'),
  WalletGroupOnboardingPage: () =>
    import('./settings/wallet-group-settings/wallet-group-onboarding/wallet-group-onboarding.page'),
  WalletSelectorComponent: () => import('../components/wallet-selector/wallet-selector.component'),
  WalletTabsPage: () => import('./wallet-tabs/wallet-tabs.page'),
};
