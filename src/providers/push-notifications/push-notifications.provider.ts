import { Injectable, inject } from '@angular/core';
import { Platform } from '@ionic/angular';
import { firstValueFrom } from 'rxjs';
import type { Notification } from 'wallet-client';
import { networkReturns } from '../../models/load-patiently';
import { wait } from '../../models/wait';
import type { Wallet } from '../../models/wallet';
import { Push, PushMessaging } from '../../platform/push-messaging/push-messaging';
import { AppProvider } from '../app/app.provider';
import { ConfigProvider } from '../config/config.provider';
import { EventsProvider } from '../events/events.provider';
import { Logger } from '../logger/logger';
import { type Letter, Outbox } from '../outbox/outbox.provider';
import { PlatformProvider } from '../platform/platform.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { answerOf } from '../twc/answer-of';
import { TwcProvider } from '../twc/twc.provider';

/** Where and how the wallet service reaches this phone. */
interface Subscription {
  token: string;
  platform: 'ios' | 'android' | null;
  packageName: string;
}

/** Lets the wallet service reach this phone while the app is closed. */
@Injectable({ providedIn: 'root' })
export class PushNotificationsProvider {
  private readonly app = inject(AppProvider);
  private readonly config = inject(ConfigProvider);
  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly messaging = inject(PushMessaging);
  private readonly outbox = inject(Outbox);
  private readonly phone = inject(Platform);
  private readonly platform = inject(PlatformProvider);
  private readonly profiles = inject(ProfileProvider);
  private readonly twc = inject(TwcProvider);

  private readonly usePushNotifications = this.platform.isPhoneShell;
  /** Where pushes for this phone are sent. There while they are switched on, and asked for in each run. */
  private _token: string | null = null;
  /** The last one for a token. Those before it, from when pushes were on earlier, are not repeated. */
  private request?: Promise<string | undefined>;
  private isListening = false;

  constructor() {
    this.logger.debug('PushNotificationsProvider initialized');
    const send = this.outbox.add(() => this.letters());
    this.outbox.stopBy('pushes', async (client, subscription) => {
      const { token } = JSON.parse(subscription) as Subscription;
      await answerOf((done) => client.pushNotificationsUnsubscribe(token, done));
      this.logger.debug('Unsubscription Push Notifications Success.');
    });
    this.events.subscribe('twsEvent', (walletId, type) => {
      const wallet = this.profiles.getWallet(walletId);
      if (!wallet || type !== 'ScanFinished') return;
      // The service may have lost the wallet, and have refused what it was told until now: whoever
      // recreates one has it searched.
      this.outbox
        .forget(matterOf(wallet))
        .then(send)
        .catch((error) => this.logger.warn('The wallet service is told later:', error));
    });
  }

  /** One for each wallet that pushes may tell of. */
  private letters(): Letter[] {
    if (!this.usePushNotifications || !this.config.get().pushNotificationsEnabled) return [];
    return this.profiles.getWallets().map((wallet) => ({
      matter: matterOf(wallet),
      content: () => this.subscription(),
      send: async (content) => {
        const subscription = JSON.parse(content) as Subscription;
        await answerOf((done) => wallet.pushNotificationsSubscribe(subscription, done));
        this.logger.debug(`${wallet.name}: Subscription Push Notifications success.`);
      },
      wallet,
    }));
  }

  private subscription(): string | undefined {
    const { _token: token, platform } = this;
    if (!token) return undefined;
    const subscription: Subscription = {
      token,
      platform: platform.isIOS ? 'ios' : platform.isAndroid ? 'android' : null,
      packageName: this.app.info.packageNameId,
    };
    return JSON.stringify(subscription);
  }

  /** Starts in the background, if the user wants pushes. */
  init(): void {
    this.requestToken(true);
  }

  private requestToken(mayAsk: boolean): void {
    if (!this.isWanted()) return;
    this.logger.debug('Starting push notification registration...');
    const request = (this.request = this.messaging.getToken(mayAsk));
    const retryAfter = async (change: Promise<unknown>) => {
      await change;
      if (request === this.request) this.requestToken(false);
    };
    request.then(
      (token) => {
        if (token) this.register(token);
        // A user who refused is asked no more, but may still allow it in the settings of the phone.
        else void retryAfter(wait(5000));
      },
      (error) => {
        this.logger.warn('Could not register for push notifications:', error);
        // Android has no token to give while it is offline, or while Google is busy.
        void retryAfter(Promise.race([networkReturns(), firstValueFrom(this.phone.resume)]));
        // Takes the push that was tapped to start the app. Later, its wallet would open over other things.
        this.handlePushNotifications();
      },
    );
  }

  private register(token: string): void {
    // The user may have changed their mind meanwhile.
    if (!this.isWanted()) return;
    this.logger.debug('Got a token for push notifications');
    this._token = token;
    this.outbox.sendAll();
    this.handlePushNotifications();
  }

  /** Whether a token is still to be had. False once there is one. */
  private isWanted(): boolean {
    const { pushNotificationsEnabled } = this.config.get();
    return this.usePushNotifications && !this._token && pushNotificationsEnabled;
  }

  /** Called once it is stored that the user wants no pushes. */
  disable(): void {
    this._token = null;
    this.outbox.sendAll();
  }

  /** Takes what has been told out of the phone's tray. */
  clearAllNotifications(): void {
    if (!this._token) return;
    this.messaging
      .clearAll()
      .catch((error) => this.logger.warn('Could not clear the notifications:', error));
  }

  handlePushNotifications(): void {
    if (!this.usePushNotifications || this.isListening) return;
    this.isListening = true;
    this.messaging
      .listen((push) => this.handlePush(push))
      .catch((error) => this.logger.error('Could not listen to push notifications:', error));
  }

  private handlePush(push: Push): void {
    if (!this._token) return;
    this.logger.debug(`New Event Push onNotification: ${JSON.stringify(push)}`);
    const { notification_type, walletId, id, title, body, wasTapped } = push;
    if (!walletId) return;
    if (notification_type === 'CustomMessage') {
      // The message goes the way of those that the wallet service tells itself.
      const data = { subject: title, message: body };
      const notification = { id, type: notification_type, data } as unknown as Notification;
      this.findWallet(walletId)?.emit('notification', notification);
    } else if (wasTapped) {
      void this._openWallet(walletId);
    }
  }

  /** Hidden wallets are not found, so that no push opens them. */
  findWallet(walletIdHashed: string): Wallet | undefined {
    const { sha256 } = this.twc.getCryptoHelper();
    return this.profiles.getWallets().find(({ id }) => sha256(id) === walletIdHashed);
  }

  async _openWallet(walletIdHashed: string): Promise<void> {
    const wallet = this.findWallet(walletIdHashed);
    if (!wallet) return;
    // The app may have come to the front just now.
    await wait(1000);
    this.events.publish('OpenWallet', wallet);
  }
}

function matterOf({ id, baseUrl }: Wallet): string {
  return `pushes ${id} ${baseUrl}`;
}
