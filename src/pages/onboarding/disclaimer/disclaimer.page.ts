/*
 * Gathers the confirmations, stores the consent and replaces the onboarding pages with the tabs.
 * The state is in signals: three in accepted, which allAccepted() checks together, and a separate
 * one for the terms of use. confirm() starts the writes first, then changes the page, then selects
 * a tab.
 */
import { Component, inject, signal } from '@angular/core';
import { IonButton, IonCheckbox, IonFooter, IonItem, IonList } from '@ionic/angular';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { env } from '../../../environments/environment';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { EmailNotificationsProvider } from '../../../providers/email-notifications/email-notifications.provider';
import { ExternalLinkProvider } from '../../../providers/external-link/external-link.provider';
import { Logger } from '../../../providers/logger/logger';
import { NavigationProvider } from '../../../providers/navigation/navigation.provider';
import { PersistenceProvider } from '../../../providers/persistence/persistence.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { PAGE_FRAME } from '../../page-frame';

/** What people confirm before they use the app for the first time. */
@Component({
  selector: 'page-disclaimer',
  imports: [IonButton, IonCheckbox, IonFooter, IonItem, IonList, PAGE_FRAME, TranslatePipe],
  templateUrl: './disclaimer.page.html',
})
export class DisclaimerPage {
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly logger = inject(Logger);
  private readonly navigation = inject(NavigationProvider);
  private readonly persistence = inject(PersistenceProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);

  /**
   * Has to stand before accepted, whose third signal starts from it: field initialisers run in the
   * order they are written. It is read once, so a later change of the address doesn't count.
   */
  protected readonly hasEmail = !!inject(EmailNotificationsProvider).getEmailIfEnabled();
  /** Without an address for notifications, there is no consent to ask for. */
  protected readonly accepted = {
    first: signal(false),
    second: signal(false),
    third: signal(!this.hasEmail),
  };
  /**
   * Kept apart from accepted, so allAccepted() doesn't cover it.
   */
  protected readonly terms = { accepted: signal(false) };

  constructor() {
    this.logger.info('Loaded: DisclaimerPage');
  }

  /**
   * With an address, all three have to be confirmed. Without one, third is true from the start,
   * and first and second decide.
   */
  protected allAccepted(): boolean {
    return Object.values(this.accepted).every((accepted) => accepted());
  }

  protected openPrivacyPolicy(): void {
    void this.externalLinks.openAfterAsking(
      env.privacyPolicy,
      this.translate.instant('View Privacy Policy'),
    );
  }

  protected openDisclaimer(): void {
    void this.externalLinks.openAfterAsking(
      env.termsOfUse,
      this.translate.instant('View Wallet Terms of Use'),
    );
  }

  /** Also answers what the home screen would otherwise ask or offer. */
  protected async confirm(): Promise<void> {
    // All four writes start here, before the page changes. If several fail, Promise.all reports
    // the first, while the others still run to their end.
    const marks = [
      this.persistence.setEmailLawCompliance('accepted'),
      this.persistence.setDisclaimerAccepted(),
      this.persistence.setSurveyFlag(),
      this.persistence.setEthLiveCardFlag(),
    ];
    // Not awaited, as the user has agreed. At worst, the home screen asks again.
    Promise.all(marks).catch((error) => this.logger.error('Could not store the consent:', error));
    await this.stack.setRoot('TabsPage');
    // Read only after setRoot() has finished, since tabs may be unset until then. If it still is,
    // the selection is skipped without an error.
    await this.navigation.tabs?.select(1);
  }
}
