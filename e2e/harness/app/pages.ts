/** Stands in for `src/pages/pages.ts`. */
export const PAGES = {
  // Every page sits behind an import() of its own, so its script is fetched when first asked for.
  // The keys are the names that push, setRoot, openModal and tab items use.
  AmountPage: () => import('./amount.page'),
  ConfirmPage: () => import('./confirm.page'),
  FinishModalPage: () => import('./finish-modal.page'),
  HomePage: () => import('./home.page'),
  InfoSheetComponent: () => import('./info-sheet.component'),
  MarketPage: () => import('./market.page'),
  PinModalPage: () => import('./pin-modal.page'),
  ReceivePage: () => import('./receive.page'),
  ScanPage: () => import('./scan.page'),
  SearchTxModalPage: () => import('./search-tx-modal.page'),
  // hooks.spec.ts delays this script to bring the page late.
  SendPage: () => import('./send.page'),
  TabsPage: () => import('./tabs.page'),
  VelkersPage: () => import('./velkers.page'),
  WalletDetailsPage: () => import('./wallet-details.page'),
  WalletTabsPage: () => import('./wallet-tabs.page'),
};
