/*
 * Lists the available languages and switches the app to the one that is tapped. A choice takes
 * effect at once and closes the page, while the preferences held by the wallet service are brought
 * up to date in the background. A button below the list leads to the site where translations are
 * made.
 */
import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { RadioListComponent } from '../../../components/radio-list/radio-list.component';
import { env } from '../../../environments/environment';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { ExternalLinkProvider } from '../../../providers/external-link/external-link.provider';
import { LanguageProvider } from '../../../providers/language/language.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';
import { PAGE_FRAME } from '../../page-frame';

/** Chooses the language of the app, in which the wallet service writes its mails too. */
@Component({
  selector: 'page-language',
  imports: [IonButton, PAGE_FRAME, RadioListComponent, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>{{ 'Language' | translate }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <radio-list [options]="languages" [chosen]="currentLanguage()" (choose)="save($event)" />
      <div class="block soft">
        <p>
          {{
            'We are always looking for translation contributions! You can make corrections or help to make this app available in your native language by joining our community on Crowdin.'
              | translate
          }}
        </p>
        <p>
          {{
            "Don't see your language on Crowdin? Contact the Owner on Crowdin! We'd love to support your language."
              | translate
          }}
        </p>
      </div>
      <div class="actions">
        <ion-button fill="outline" (click)="openExternalLink()">
          {{ 'Contribute translations' | translate }}
        </ion-button>
      </div>
    </ion-content>
  `,
})
export class LanguagePage {
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly language = inject(LanguageProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);
  private readonly wallets = inject(WalletProvider);

  /**
   * The ISO code is what gets chosen and stored, while the name is only shown.
   */
  protected readonly languages = this.language
    .getAvailables()
    .map(({ name, isoCode }) => ({ value: isoCode, label: name }));
  /**
   * A function rather than a copied value, so the template asks the provider each time it is
   * checked and marks the language that is set by then.
   */
  protected readonly currentLanguage = () => this.language.getCurrent();

  protected save(language: string): void {
    // This comes first because updateRemotePreferences is handed no language: what it sends has to
    // be set already.
    this.language.set(language);
    // Neither the page change nor the request to the service is waited for, so a slow connection
    // doesn't keep the user here.
    void this.stack.pop();
    // The user is told of a failure, and the next start makes up for it.
    this.wallets.updateRemotePreferences().catch(() => undefined);
  }

  protected openExternalLink(): void {
    // The texts are translated on each click, not when the page is made, so they are in the
    // language set at that moment.
    void this.externalLinks.open(
      env.translationCommunity,
      true,
      this.translate.instant('Open Translation Community'),
      this.translate.instant(
        'You can make contributions by signing up on our Crowdin community translation website. We’re looking forward to hearing from you!',
      ),
      this.translate.instant('Open Crowdin'),
      this.translate.instant('Go Back'),
    );
  }
}
