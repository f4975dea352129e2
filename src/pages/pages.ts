/**
 * Everything that opens by name: pages, whether pushed or in a modal, and bottom sheets. A file
 * exports the class of that name, and loads when it is first opened.
 */
export const PAGES = {
  HomePage: () => import('./home/home.page'),
  LiveChatPage: () => import('./settings/live-chat/live-chat.page'),
  ReceivePage: () => import('./receive/receive.page'),
  SendPage: () => import('./send/send.page'),
  TabNews: () => import('./news/news.page'),
  TabNvxbazaar: () => import('./nvxvazaar/nvxvazaar.page'),
  TabsPage: () => import('./tabs/tabs.page'),
  TopcoinsPage: () => import('./trader/topcoins/topcoins.page'),
  WalletDetailsPage: () => import('./wallet-details/wallet-details.page'),
  WalletTabsPage: () => import('./wallet-tabs/wallet-tabs.page'),
};
