/*
 * Sends the invitation through Twitter, Telegram, WhatsApp or whatever else the device offers.
 * Each time the view is entered, the page tries the known names of each app and remembers the
 * first that the device accepts. A tap on an app looks up that name and either shares through it
 * or shows an alert; the last button needs no lookup. Errors while sharing go to the log alone.
 */
import { Component, inject } from '@angular/core';
import { IonFooter, IonIcon } from '@ionic/angular';
import { ellipsisHorizontal, logoTwitter, logoWhatsapp, paperPlane } from 'ionicons/icons';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { Share, type ShareTarget } from '../../../platform/share/share';
import { AppProvider } from '../../../providers/app/app.provider';
import { Logger } from '../../../providers/logger/logger';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { ReplaceParametersProvider } from '../../../providers/replace-parameters/replace-parameters.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { PAGE_FRAME } from '../../page-frame';
import { createInvitation } from './invitation';

/** By what names phones may know each app. */
const TARGETS = {
  twitter: ['com.apple.social.twitter', 'com.twitter.android'],
  telegram: ['telegram'],
  whatsapp: ['whatsapp'],
} as const satisfies Record<string, readonly ShareTarget[]>;

/**
 * Derived from the table, so a new entry there is also checked on entry. Its button has to be
 * added to the template by hand.
 */
type App = keyof typeof TARGETS;

/** Invites friends. No control leads here. */
@Component({
  selector: 'page-share',
  imports: [IonFooter, IonIcon, PAGE_FRAME, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>{{ title }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <div class="state">
        <img src="assets/img/tabs/chat.svg" width="200" height="120" alt="" />
        <h2>{{ 'Share the love by inviting your friends.' | translate }}</h2>
      </div>
    </ion-content>
    <ion-footer>
      <button (click)="shareVia('twitter')">
        <ion-icon [icon]="icons.logoTwitter" aria-hidden="true" />Twitter
      </button>
      <button (click)="shareVia('telegram')">
        <ion-icon [icon]="icons.paperPlane" aria-hidden="true" />Telegram
      </button>
      <button (click)="shareVia('whatsapp')">
        <ion-icon [icon]="icons.logoWhatsapp" aria-hidden="true" />WhatsApp
      </button>
      <button (click)="shareOther()">
        <ion-icon [icon]="icons.ellipsisHorizontal" aria-hidden="true" />More
      </button>
    </ion-footer>
  `,
})
export class SharePage {
  private readonly logger = inject(Logger);
  private readonly popup = inject(PopupProvider);
  private readonly sharing = inject(Share);
  private readonly translate = inject(TranslateProvider);

  protected readonly icons = { ellipsisHorizontal, logoTwitter, logoWhatsapp, paperPlane };
  /**
   * Uses this.translate, which must therefore be declared above.
   */
  protected readonly title = inject(ReplaceParametersProvider).replace(
    this.translate.instant('Share {{appName}}'),
    { appName: inject(AppProvider).info.nameCase },
  );
  private readonly invitation = createInvitation();
  /** The name that has worked for each app. None until the phone has answered. */
  private readonly found = new Map<App, ShareTarget>();

  /**
   * The checks run side by side and nobody waits for them. The cast is needed because Object.keys
   * is typed as returning plain strings.
   */
  ionViewWillEnter(): void {
    for (const app of Object.keys(TARGETS)) void this.find(app as App);
  }

  /**
   * Tries the names in their listed order and stops at the first that is accepted. If the device
   * refuses 'com.apple.social.twitter' but accepts 'com.twitter.android', the second is stored for
   * twitter.
   */
  private async find(app: App): Promise<void> {
    let refusal: unknown;
    for (const target of TARGETS[app]) {
      try {
        await this.sharing.canShareVia(target);
        this.found.set(app, target);
        return;
      } catch (error) {
        // Kept for the log, which gets only the last refusal, and only if no name worked.
        refusal = error;
      }
    }
    this.logger.error(`${app} error: `, refusal);
    // Forgets a name found on an earlier visit, as the app may have been removed since.
    this.found.delete(app);
  }

  protected shareVia(app: App): void {
    // Nothing is found if each name was refused, or if the check is still running.
    const target = this.found.get(app);
    if (!target) {
      this.showError();
      return;
    }
    // WhatsApp gets the link alone, as its text; the other apps get the sentence and the link as
    // separate fields.
    const message = app === 'whatsapp' ? { text: this.invitation.url } : this.invitation;
    this.follow(this.sharing.shareVia(target, message));
  }

  protected shareOther(): void {
    this.follow(this.sharing.share(this.invitation));
  }

  /**
   * Both ways of sharing end here, so that a rejected promise is always handled.
   */
  private follow(sharing: Promise<void>): void {
    sharing.catch((error) => this.logger.warn('Could not share the app:', error));
  }

  private showError(): void {
    void this.popup.showAlert(
      this.translate.instant('Error'),
      this.translate.instant('This app is not available for your device.'),
    );
  }
}
