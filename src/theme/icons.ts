import { addIcons } from 'ionicons';
import activity from '../assets/tab-icons/tab-activity.svg';
import back from '../assets/tab-icons/tab-button-back.svg';
import close from '../assets/tab-icons/close.svg';
import chat from '../assets/tab-icons/tab-chat.svg';
import news from '../assets/tab-icons/tab-news.svg';
import receive from '../assets/tab-icons/tab-receive.svg';
import send from '../assets/tab-icons/tab-send.svg';
import shop from '../assets/tab-icons/tab-shop.svg';
import trade from '../assets/tab-icons/tab-trade.svg';
import wallet from '../assets/tab-icons/tab-wallet.svg';

/**
 * Makes the icons of the first screen known by name: `<ion-icon name="tab-trade" />`. Whoever imports one
 * of Ionic's there loads those of all pages with it.
 */
export function registerIcons(): void {
  addIcons({
    close: inline(close),
    'tab-activity': inline(activity),
    'tab-button-back': inline(back),
    'tab-chat': inline(chat),
    'tab-news': inline(news),
    'tab-receive': inline(receive),
    'tab-send': inline(send),
    'tab-shop': inline(shop),
    'tab-trade': inline(trade),
    'tab-wallet': inline(wallet),
  });
}

/** As text in the program, an icon is there with the first picture of the screen. */
function inline(svg: string): string {
  return `data:image/svg+xml;utf8,${svg}`;
}
