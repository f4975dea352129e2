import { Injectable, inject } from '@angular/core';
import type { Callback, Notification } from 'wallet-client';
import { KeyQueues } from '../../models/key-queues';
import { wait } from '../../models/wait';
import type { Wallet } from '../../models/wallet';
import { Push, PushMessaging } from '../../platform/push-messaging/push-messaging';
import { AppProvider } from '../app/app.provider';
import { ConfigProvider } from '../config/config.provider';
import { EventsProvider } from '../events/events.provider';
import { Logger } from '../logger/logger';
import { PlatformProvider } from '../platform/platform.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { answerOf } from '../twc/answer-of';
import { TwcProvider } from '../twc/twc.provider';

/** Lets the wallet service reach this phone while the app is closed. */
@Injectable({ providedIn: 'root' })
export class PushNotificationsProvider {
  private readonly app = inject(AppProvider);
  private readonly config = inject(ConfigProvider);
  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly messaging = inject(PushMessaging);
  private readonly platform = inject(PlatformProvider);
  private readonly profiles = inject(ProfileProvider);
  private readonly twc = inject(TwcProvider);

  private readonly usePushNotifications = this.platform.isPhoneShell;
  /** Where pushes for this phone are sent. There while they are switched on. Never stored. */
  private _token: string | null = null;
  private isListening = false;
  /** By wallet: a subscription that reaches the service late must not undo its end. */
  private readonly changes = new KeyQueues();

  constructor() {
    this.logger.debug('PushNotificationsProvider initialized');
  }

  /** Starts in the background, if the user wants pushes. */
  init(): void {
    this.requestToken(true);
  }

  private requestToken(mayAsk: boolean): void {
    if (!this.isWanted()) return;
    this.logger.debug('Starting push notification registration...');
    this.messaging.getToken(mayAsk).then(
      (token) => this.register(token),
      (error) => this.logger.warn('Could not register for push notifications:', error),
    );
  }

  private register(token?: string): void {
    if (!token) {
      // Who refused is asked no more, but may still allow it in the settings of the phone.
      setTimeout(() => this.requestToken(false), 5000);
      return;
    }
    // The user may have changed their mind meanwhile.
    if (!this.isWanted()) return;
    this.logger.debug('Got a token for push notifications');
    this._token = token;
    this.enable();
    this.handlePushNotifications();
  }

  /** False once there is a token. */
  private isWanted(): boolean {
    const { pushNotificationsEnabled } = this.config.get();
    return this.usePushNotifications && !this._token && pushNotificationsEnabled;
  }

  /** Subscribes all wallets, also hidden ones. */
  enable(): void {
    if (!this._token) {
      this.logger.warn(
        'No token available for this device. Cannot set push notifications. Needs registration.',
      );
      return;
    }
    for (const wallet of this.profiles.getWallets({ showHidden: true })) this._subscribe(wallet);
  }

  disable(): void {
    if (!this._token) {
      this.logger.warn('No token available for this device. Cannot disable push notifications.');
      return;
    }
    for (const wallet of this.profiles.getWallets({ showHidden: true })) this._unsubscribe(wallet);
    this._token = null;
  }

  /** For a wallet that is new in the profile. */
  updateSubscription(wallet: Wallet): void {
    if (this._token) this._subscribe(wallet);
    else this.logger.warn('Push notifications disabled for this device. Nothing to do here.');
  }

  /** For a wallet that has left the profile. */
  unsubscribe(wallet: Wallet): void {
    if (this._token) this._unsubscribe(wallet);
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
      // Goes the way of what the wallet service tells itself.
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

  _subscribe(wallet: Wallet): void {
    const { isIOS, isAndroid } = this.platform;
    const platform = isIOS ? 'ios' : isAndroid ? 'android' : null;
    const { packageNameId: packageName } = this.app.info;
    const token = this._token!;
    this.change(wallet, 'Subscription Push Notifications', 'success', (done) =>
      wallet.pushNotificationsSubscribe({ token, platform, packageName }, done),
    );
  }

  _unsubscribe(wallet: Wallet): void {
    const token = this._token!;
    this.change(wallet, 'Unsubscription Push Notifications', 'Success', (done) =>
      wallet.pushNotificationsUnsubscribe(token, done),
    );
  }

  private change(
    { id, name }: Wallet,
    what: string,
    success: string,
    request: (done: Callback) => void,
  ): void {
    this.changes
      .run(id, () => answerOf(request))
      .then(
        () => this.logger.debug(`${name}: ${what} ${success}.`),
        (error: Error) => this.logger.error(`${name}: ${what} error. `, error.message),
      );
  }
}
