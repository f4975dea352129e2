/**
 * Everything that opens by name: pages, whether pushed or in a modal, and bottom sheets. A file
 * exports the class of that name, and loads when it is first opened.
 */
export const PAGES = {
  CollectEmailPage: () => import('./onboarding/collect-email/collect-email.page'),
  DisclaimerPage: () => import('./onboarding/disclaimer/disclaimer.page'),
  FingerprintModalPage: () => import('./fingerprint/fingerprint.page'),
  FinishModalPage: () => import('./finish/finish.page'),
  HomePage: () => import('./home/home.page'),
  InfoSheetComponent: () => import('../components/info-sheet/info-sheet.component'),
  LiveChatPage: () => import('./settings/live-chat/live-chat.page'),
  OnboardingPage: () => import('./onboarding/onboarding.page'),
  OptionsSheetComponent: () => import('../components/options-sheet/options-sheet.component'),
  PinModalPage: () => import('./pin/pin-modal/pin-modal.page'),
  ReceivePage: () => import('./receive/receive.page'),
  ScanPage: () => import('./scan/scan.page'),
  SendPage: () => import('./send/send.page'),
  TabNews: () => import('./news/news.page'),
  TabNvxbazaar: () => import('./nvxvazaar/nvxvazaar.page'),
  TabsPage: () => import('./tabs/tabs.page'),
  TopcoinsPage: () => import('./trader/topcoins/topcoins.page'),
  VelkersPage: () => import('./add/velkers/velkers.page'),
  WalletDetailsPage: () => import('./wallet-details/wallet-details.page'),
  WalletSelectorComponent: () => import('../components/wallet-selector/wallet-selector.component'),
  WalletTabsPage: () => import('./wallet-tabs/wallet-tabs.page'),
};
