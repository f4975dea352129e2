/*
 * Lets the user switch pushes, notices of confirmations, desktop notices and mails, and enter the
 * address for the mails. The config is read once, when the page is made. From then on each switch
 * updates its own signal and the config together, and starts or stops the pushes where needed. The
 * mail address is held in a form of its own and is stored either by its switch or by submitting
 * the form.
 */
import { Component, inject, signal } from '@angular/core';
import { FormField, FormRoot, form, required, validate } from '@angular/forms/signals';
import { IonButton, IonInput, IonItem, IonList, IonToggle } from '@ionic/angular';
import { LabelTip } from '../../../components/label-tip/label-tip.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { env } from '../../../environments/environment';
import { fieldClasses } from '../../../models/field-classes';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { EmailNotificationsProvider } from '../../../providers/email-notifications/email-notifications.provider';
import { ExternalLinkProvider } from '../../../providers/external-link/external-link.provider';
import { Logger } from '../../../providers/logger/logger';
import { PersistenceProvider } from '../../../providers/persistence/persistence.provider';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { PushNotificationsProvider } from '../../../providers/push-notifications/push-notifications.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { EmailValidator } from '../../../validators/email/email';
import { PAGE_FRAME } from '../../page-frame';

/** Chooses in which ways the app tells of payments. */
@Component({
  selector: 'page-notifications',
  imports: [
    FormField,
    FormRoot,
    IonButton,
    IonInput,
    IonItem,
    IonList,
    IonToggle,
    LabelTip,
    PAGE_FRAME,
    TranslatePipe,
  ],
  providers: [fieldClasses],
  templateUrl: './notifications.page.html',
})
export class NotificationsPage {
  private readonly config = inject(ConfigProvider);
  private readonly emailProvider = inject(EmailNotificationsProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly platform = inject(PlatformProvider);
  private readonly pushProvider = inject(PushNotificationsProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);

  protected readonly usePushNotifications = this.platform.isPhoneShell;
  protected readonly isDesktopShell = this.platform.isDesktopShell;
  protected readonly privacyPolicy = env.emailPrivacyPolicy;

  protected readonly pushNotifications = signal(false);
  protected readonly confirmedTxsNotifications = signal(false);
  protected readonly desktopNotifications = signal(false);
  protected readonly emailNotifications = signal(false);

  private readonly emailValidator = new EmailValidator(this.config, this.emailProvider);
  /**
   * The text in the field, which may differ from the stored address until it is saved.
   */
  private readonly values = signal({ email: '' });
  protected readonly emailForm = form(
    this.values,
    (path) => {
      required(path.email);
      // Go by the result of isValid and not by its name: something truthy means that the address
      // is refused, and becomes the error that keeps the form from being submitted.
      validate(path.email, ({ value }) =>
        this.emailValidator.isValid({ value: value() }) ? { kind: 'Invalid Email' } : null,
      );
    },
    { submission: { action: () => this.saveEmail() } },
  );

  constructor() {
    this.logger.info('Loaded: NotificationsPage');
    this.updateConfig();
  }

  private updateConfig(): void {
    const config = this.config.get();
    this.pushNotifications.set(config.pushNotificationsEnabled);
    this.desktopNotifications.set(config.desktopNotificationsEnabled);
    // A config without this section counts as switched off.
    this.confirmedTxsNotifications.set(!!config.confirmedTxsNotifications?.enabled);
    this.emailNotifications.set(!!config.emailNotifications?.enabled);
    // With mails off there is no address to show, so the field starts empty.
    this.values.set({ email: this.emailProvider.getEmailIfEnabled(config) ?? '' });
  }

  protected pushNotificationsChange(enabled: boolean): void {
    this.pushNotifications.set(enabled);
    // The setting is stored before the provider is started or stopped. The switch for
    // confirmations keeps its own setting, so it comes back as it was when pushes are enabled
    // again.
    this.config.set({ pushNotificationsEnabled: enabled });
    if (enabled) this.pushProvider.init();
    else this.pushProvider.disable();
  }

  protected confirmedTxsNotificationsChange(enabled: boolean): void {
    this.confirmedTxsNotifications.set(enabled);
    this.config.set({ confirmedTxsNotifications: { enabled } });
  }

  protected desktopNotificationChange(enabled: boolean): void {
    this.desktopNotifications.set(enabled);
    this.config.set({ desktopNotificationsEnabled: enabled });
  }

  protected emailNotificationsChange(enabled: boolean): void {
    this.emailNotifications.set(enabled);
    // Takes what is in the field now, saved or not. Switching on with a new valid address
    // therefore stores that address without a submit.
    const { email } = this.values();
    // With a text that is no address, only the signal turns on and the config stays as it is. Once
    // the text is corrected and submitted, saveEmail reads that signal and stores the address as
    // enabled.
    if (enabled) {
      // What is no address waits until it is corrected and saved.
      if (this.emailValidator.isAddress(email)) this.emailProvider.updateEmail({ enabled, email });
    } else if (email || this.config.get().emailNotifications?.enabled) {
      // Without an address, nothing would happen. This one is not kept.
      this.emailProvider.updateEmail({ enabled, email: email || 'null' });
    }
  }

  private async saveEmail(): Promise<void> {
    // Not waited for: if the consent can't be stored, this is logged, and the address is saved
    // nevertheless.
    this.persistence
      .setEmailLawCompliance('accepted')
      .catch((error) => this.logger.error('Could not store the consent:', error));
    const { email } = this.values();
    // Submitting doesn't enable mails by itself; the switch decides that.
    this.emailProvider.updateEmail({ enabled: this.emailNotifications(), email });
    await this.stack.pop();
  }

  protected openPrivacyPolicy(event: Event): void {
    // Keeps the browser from following the link by itself, so that the user is asked first.
    event.preventDefault();
    void this.externalLinks.openAfterAsking(
      this.privacyPolicy,
      this.translate.instant('View Privacy Policy'),
    );
  }
}
