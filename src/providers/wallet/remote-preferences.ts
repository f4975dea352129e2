import { Injectable, inject } from '@angular/core';
import type { Client, Status } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { ConfigProvider } from '../config/config.provider';
import { LanguageProvider } from '../language/language.provider';
import { Logger } from '../logger/logger';
import { type Letter, Outbox } from '../outbox/outbox.provider';
import { PopupProvider } from '../popup/popup.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { answerOf } from '../twc/answer-of';
import { TwcProvider } from '../twc/twc.provider';
import { TwcErrorProvider } from '../twc-error/twc-error.provider';

type Preferences = Status['preferences'];

/** Tells the wallet service where and in which language to write about each wallet. */
@Injectable({ providedIn: 'root' })
export class RemotePreferences {
  private readonly config = inject(ConfigProvider);
  private readonly language = inject(LanguageProvider);
  private readonly logger = inject(Logger);
  private readonly outbox = inject(Outbox);
  private readonly popup = inject(PopupProvider);
  private readonly profiles = inject(ProfileProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);
  private readonly twcError = inject(TwcErrorProvider);

  private readonly send = this.outbox.add(() => [
    ...this.profiles.getWallets({ showHidden: true }).map((wallet) => this.write(wallet)),
    ...this.profiles.getLeftWallets().map((left) => this.writeFarewell(left)),
  ]);

  private write(wallet: Wallet): Letter {
    return {
      matter: matterOf(wallet),
      content: () => JSON.stringify(this.preferences()),
      send: (content) => {
        this.logger.debug('Saving remote preferences', wallet.name, content);
        const preferences = JSON.parse(content) as Preferences;
        return answerOf((done) => wallet.savePreferences(preferences, done));
      },
    };
  }

  private writeFarewell(left: { id: string; client: Client }): Letter {
    const { id, client } = left;
    return {
      matter: matterOf({ id, baseUrl: client.baseUrl }),
      content: () => 'left',
      send: async () => {
        await answerOf((done) => client.savePreferences({ email: '' }, done)).catch((error) => {
          // The service writes to no one that it doesn't know.
          if (!(error instanceof this.twc.getErrors().NOT_AUTHORIZED)) throw error;
        });
        await this.profiles.forgetLeftWallet(id);
      },
    };
  }

  private preferences(): Preferences {
    const { email } = this.config.get().emailNotifications;
    return {
      // Until an address is set here, that of another device with the same phrase stays.
      email: email === '' ? undefined : (email ?? ''),
      language: this.language.getCurrent(),
      unit: 'btc',
    };
  }

  /** The user is told of a failure. */
  async update(): Promise<void> {
    try {
      await this.send();
    } catch (error) {
      const prefix = this.translate.instant('Could not save preferences on the server');
      void this.popup.showAlert(this.twcError.msg(error, prefix));
      throw error;
    }
  }

  /**
   * Compares what the service has. Another velker may have recreated the wallet, or another device of
   * this one deleted it.
   */
  compare(wallet: Wallet, { email, unit }: Preferences): void {
    const isLost = !unit || (!email && !!this.preferences().email);
    if (!isLost) return;
    this.outbox
      .forget(matterOf(wallet))
      .then((wasHeard) => (wasHeard ? this.send() : undefined))
      .catch((error) => this.logger.warn('The preferences are told later:', error));
  }
}

/** Names the service as well: another one has to hear of the preferences, too. */
function matterOf({ id, baseUrl }: Pick<Wallet, 'id' | 'baseUrl'>): string {
  return `preferences ${id} ${baseUrl}`;
}
