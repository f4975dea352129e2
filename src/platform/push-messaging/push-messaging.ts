import { Injectable, inject } from '@angular/core';
import type { PluginListenerHandle } from '@capacitor/core';
import type { PushNotificationSchema } from '@capacitor/push-notifications';
import { SystemQuestion } from '../system-question/system-question';

/** What a push carries, all of it as text, and whether the user tapped it in the phone's tray. */
export interface Push {
  notification_type?: string;
  /** Digest of the wallet's id. */
  walletId?: string;
  id?: string;
  title?: string;
  body?: string;
  wasTapped: boolean;
}

/** Messages that reach a phone while the app is closed. Only the phone build has them. */
@Injectable({ providedIn: 'root' })
export class PushMessaging {
  private readonly question = inject(SystemQuestion);

  /**
   * The address of this phone. Undefined as long as the user does not allow messages.
   * @param mayAsk whether the phone may ask them now.
   */
  async getToken(mayAsk: boolean): Promise<string | undefined> {
    const { PushNotifications } = await import('@capacitor/push-notifications');
    let { receive } = await PushNotifications.checkPermissions();
    if (mayAsk && receive.startsWith('prompt')) {
      const ask = () => PushNotifications.requestPermissions();
      ({ receive } = await this.question.ask(ask));
    }
    if (receive !== 'granted') return undefined;

    const listeners: Promise<PluginListenerHandle>[] = [];
    try {
      return await new Promise((resolve, reject) => {
        listeners.push(
          PushNotifications.addListener('registration', ({ value }) => resolve(value)),
          PushNotifications.addListener('registrationError', ({ error }) =>
            reject(new Error(error)),
          ),
        );
        Promise.all(listeners)
          .then(() => PushNotifications.register())
          .catch(reject);
      });
    } finally {
      for (const listener of listeners) void listener.then((handle) => handle.remove());
    }
  }

  /** Also hands over what came before anyone listened, such as the push that started the app. */
  async listen(handler: (push: Push) => void): Promise<void> {
    const { PushNotifications } = await import('@capacitor/push-notifications');
    const read = ({ title, body, data }: PushNotificationSchema, wasTapped: boolean): Push => ({
      title,
      body,
      ...(data as Partial<Push>),
      wasTapped,
    });
    await PushNotifications.addListener('pushNotificationReceived', (push) =>
      handler(read(push, false)),
    );
    await PushNotifications.addListener('pushNotificationActionPerformed', ({ notification }) =>
      handler(read(notification, true)),
    );
  }

  /** Takes the app's messages out of the phone's tray. */
  async clearAll(): Promise<void> {
    const { PushNotifications } = await import('@capacitor/push-notifications');
    await PushNotifications.removeAllDeliveredNotifications();
  }
}
