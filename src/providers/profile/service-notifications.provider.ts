import { Injectable, inject } from '@angular/core';
import type { Notification } from 'wallet-client';
import { debounce } from '../../models/debounce';
import { throttle } from '../../models/throttle';
import { translatable } from '../../models/translatable';
import type { Wallet } from '../../models/wallet';
import { ActionSheetProvider } from '../action-sheet/action-sheet.provider';
import { ConfigProvider } from '../config/config.provider';
import { EventsProvider } from '../events/events.provider';
import { Logger } from '../logger/logger';
import { PlatformProvider } from '../platform/platform.provider';
import { ReplaceParametersProvider } from '../replace-parameters/replace-parameters.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { answerOf } from '../twc/answer-of';
import { TxFormatProvider } from '../tx-format/tx-format.provider';
import { invalidateCache } from '../wallet/caches';

interface Notice {
  title: string;
  body: string;
}

/** Seconds between two questions to the wallet service. */
const UPDATE_PERIOD = 15;
const UPDATE_PERIOD_FAST = 5;

const THROTTLE_PERIOD = 10_000;
const NOTICE_PERIOD = 7_000;
/** Seconds after which news are told together: the app was closed, or the computer slept. */
const NEWS_AGE = 60;
/** The wallets tell what was missed one after the other. */
const MISSED_NEWS_PAUSE = 2_000;

const notices = translatable<Record<string, Notice>>({
  NewVelker: {
    title: 'New velker',
    body: 'A new velker just joined your wallet {{walletName}}.',
  },
  WalletComplete: {
    title: 'Wallet complete',
    body: 'Your wallet {{walletName}} is complete.',
  },
  WalletEnded: {
    title: 'Wallet canceled',
    body: 'The creator of your wallet {{walletName}} has canceled it. Nobody can join it any more.',
  },
  NewTxProposal: {
    title: 'New payment proposal',
    body: 'A new payment proposal has been created in your wallet {{walletName}}.',
  },
  NewIncomingTx: {
    title: 'New payment received',
    body: 'A payment of {{amountStr}} has been received into your wallet {{walletName}}.',
  },
  /** For a wallet whose balance is hidden. */
  HiddenIncomingTx: {
    title: 'New payment received',
    body: 'A payment has been received into your wallet {{walletName}}.',
  },
  TxProposalFinallyRejected: {
    title: 'Payment proposal rejected',
    body: 'A payment proposal in your wallet {{walletName}} has been rejected.',
  },
  TxConfirmation: {
    title: 'Transaction confirmed',
    body: 'The transaction from {{walletName}} that you were waiting for has been confirmed.',
  },
});

/** Hears what the wallet service has to tell of the wallets, and passes it on to screens and people. */
@Injectable({ providedIn: 'root' })
export class ServiceNotifications {
  private readonly actionSheets = inject(ActionSheetProvider);
  private readonly config = inject(ConfigProvider);
  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly platform = inject(PlatformProvider);
  private readonly replaceParameters = inject(ReplaceParametersProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly txFormat = inject(TxFormatProvider);

  /** Messages to everyone come once for each wallet. */
  private readonly knownMessages = new Set<string>();
  private missed: { notice: Notice; wallet: Wallet }[] = [];
  /** Blocks of the test network come in bursts: of those in a period, only the last one passes. */
  private readonly throttledTwsEvent = throttle(
    (notification: Notification, wallet: Wallet) => this.newTwsEvent(notification, wallet),
    THROTTLE_PERIOD,
  );

  async listenTo(wallet: Wallet): Promise<void> {
    wallet.on('notification', (notification) => this.receive(notification, wallet));
    wallet.on('listening', () => {
      // The balance may lack a payment that no notification will tell of.
      const isStale = wallet.cachedStatus?.isValid;
      invalidateCache(wallet);
      // A history that nobody has looked at yet is fetched as a whole later. A search for funds may
      // have ended meanwhile.
      const alsoUpdateHistory = !!(wallet.completeHistory || wallet.scanning);
      if (isStale || alsoUpdateHistory) {
        this.events.publish('Local/TxAction', { walletId: wallet.id, alsoUpdateHistory });
      }
    });
    await this.askForNews(wallet);
  }

  /**
   * Comes again whenever a wallet was hidden or shown: nobody asks for news of a hidden one, unless its
   * funds are looked for. If it fails, the wallet is not listened to in this run.
   */
  async askForNews(wallet: Wallet): Promise<void> {
    // It may have been deleted while its search began.
    if (wallet.started === false || (wallet.hidden && !wallet.scanning)) {
      wallet.pauseNotifications();
      return;
    }
    // Of a hidden one, what happened before the search is no news: other wallets have told the messages.
    const lastNotificationId = wallet.hidden
      ? undefined
      : this.config.get().lastNotificationsFor?.[wallet.id];
    try {
      await answerOf((done) =>
        wallet.initialize({ notificationIncludeOwn: true, lastNotificationId }, done),
      );
    } catch (error) {
      this.logger.error('Could not init notifications err:', error);
      return;
    }
    // Completes the credentials if the last velker has joined meanwhile.
    wallet.openWallet(() => undefined);
  }

  /** While a screen shows what happens in the wallet. */
  setFastRefresh(wallet: Wallet): void {
    this.logger.debug(`Wallet ${wallet.id} set to fast refresh`);
    wallet.setNotificationsInterval(UPDATE_PERIOD_FAST);
  }

  setSlowRefresh(wallet: Wallet): void {
    this.logger.debug(`Wallet ${wallet.id} back to slow refresh`);
    wallet.setNotificationsInterval(UPDATE_PERIOD);
  }

  private receive(notification: Notification, wallet: Wallet): void {
    // Those made of a push message have no time. What happened before them may not have been told yet.
    if (notification.createdOn) this.saveLastNotificationId(wallet, notification.id);
    if (this.platform.isDesktopShell) this.showDesktopNotifications(notification, wallet);

    const { type } = notification;
    // Nor do they name a network and a coin.
    const data: Partial<Notification['data']> = notification.data;
    if (data.network && data.network !== wallet.network) return;
    if (data.coin && data.coin !== wallet.coin) return;
    if (type === 'NewBlock' && data.network === 'testnet') {
      // Nobody else hears of one that does not pass.
      invalidateCache(wallet);
      this.throttledTwsEvent(notification, wallet);
    } else {
      this.newTwsEvent(notification, wallet);
    }
  }

  private saveLastNotificationId(wallet: Wallet, id: string): void {
    this.config.set({ lastNotificationsFor: { [wallet.id]: id } }, { inBackground: true });
  }

  private newTwsEvent(notification: Notification, wallet: Wallet): void {
    const { type } = notification;
    if (type === 'CustomMessage' && !this.platform.isDesktopShell) {
      this.showDesktopNotifications(notification, wallet);
    } else {
      this.events.publish('twsEvent', wallet.id, type, notification);
    }
  }

  private showDesktopNotifications(notification: Notification, wallet: Wallet): void {
    if (!this.config.get().desktopNotificationsEnabled) return;
    const isMessage = notification.type === 'CustomMessage';
    const notice = isMessage ? this.messageOf(notification) : this.noticeOf(notification, wallet);
    if (!notice) return;
    if (!isMessage && notification.createdOn < Date.now() / 1000 - NEWS_AGE) {
      this.missed.push({ notice, wallet });
      this.tellOfMissed();
    } else {
      this.show(notice, { hasMarkup: isMessage, dismiss: !isMessage });
    }
  }

  private readonly tellOfMissed = debounce(() => {
    const missed = this.missed.splice(0);
    if (missed.length === 1) {
      this.show(missed[0].notice);
      return;
    }
    const lines = missed.map(({ notice, wallet }) => `${wallet.name}: ${notice.title}`);
    const countOf = (line: string) => lines.filter((other) => other === line).length;
    const body = [...new Set(lines)].map((line) => `${line} (${countOf(line)})`).join('\n');
    const title = this.translate.instant('While you were away');
    this.show({ title, body }, { dismiss: false });
  }, MISSED_NEWS_PAUSE);

  /** @param options.dismiss whether it goes by itself. */
  private show({ title, body }: Notice, { hasMarkup = false, dismiss = true } = {}): void {
    if (this.platform.getOS().OSName === 'MacOS') {
      this.showOsNotifications({ title, body });
      return;
    }
    // Messages may hold markup, but names of wallets are shown as they are.
    const text = hasMarkup ? body : body.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`);
    const markup = text.replace(/\r\n|\r|\n/g, '<br>');
    void this.showInAppNotification({ title, body: markup }, dismiss);
  }

  private messageOf({ id, data }: Notification): Notice | undefined {
    const { subject, message } = data as { subject?: string; message?: string };
    if (!message || this.knownMessages.has(id)) return undefined;
    if (id) this.knownMessages.add(id);
    return { title: subject ?? '', body: message };
  }

  private noticeOf({ type, data }: Notification, wallet: Wallet): Notice | undefined {
    const isOwn = data.creatorId === wallet.velkerId;
    if (type === 'NewVelker' && isOwn) return undefined;
    if (type === 'NewTxProposal' && (isOwn || wallet.m < 2)) return undefined;
    if (!Object.hasOwn(notices, type) || wallet.hidden) return undefined;

    const isAmountHidden = type === 'NewIncomingTx' && wallet.balanceHidden;
    const amountStr = this.txFormat.formatAmountStr(wallet.coin, data['amount'] as number) ?? '';
    const { title, body } = notices[isAmountHidden ? 'HiddenIncomingTx' : type];
    return {
      title: this.translate.instant(title),
      body: this.replaceParameters.replace(this.translate.instant(body), {
        amountStr,
        walletName: wallet.name,
      }),
    };
  }

  private async showInAppNotification(notice: Notice, dismiss: boolean): Promise<void> {
    const sheet = this.actionSheets.createInfoSheet('in-app-notification', notice);
    await sheet.present();
    if (dismiss) setTimeout(() => void sheet.dismiss(), NOTICE_PERIOD);
  }

  private showOsNotifications(notice: Notice): void {
    window.desktop!.showNotice(notice);
  }
}
