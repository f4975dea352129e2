/*
 * Asks for consent a short while after a caller has requested the check. The popup opens if an
 * e-mail address is in use and no answer is stored. Either answer is then stored, and a refusal
 * also switches the notifications off.
 */
import { Injectable, inject } from '@angular/core';
import { EmailNotificationsProvider } from '../../providers/email-notifications/email-notifications.provider';
import { PersistenceProvider } from '../../providers/persistence/persistence.provider';
import { PopupProvider } from '../../providers/popup/popup.provider';
import { TranslateProvider } from '../../providers/translate/translate.provider';

/**
 * In milliseconds, so the question comes two seconds after the call.
 */
const PERIOD = 2000;

/** Asks those who get e-mails whether they agree to that, until they have answered. */
@Injectable({ providedIn: 'root' })
export class EmailConsent {
  private readonly emailNotifications = inject(EmailNotificationsProvider);
  private readonly persistence = inject(PersistenceProvider);
  private readonly popup = inject(PopupProvider);
  private readonly translate = inject(TranslateProvider);

  checkEmailLawCompliance(): void {
    setTimeout(() => void this.check(), PERIOD);
  }

  private async check(): Promise<void> {
    // The address comes first, so storage is not read for people who get no e-mails.
    if (!this.emailNotifications.getEmailIfEnabled()) return;
    // A stored "rejected" ends the asking just as "accepted" does, since both are non-empty
    // strings.
    if (await this.persistence.getEmailLawCompliance()) return;
    await this.openEmailDisclaimer();
  }

  private async openEmailDisclaimer(): Promise<void> {
    const hasAccepted = await this.popup.showConfirm(
      this.translate.instant('Privacy Policy update'),
      this.translate.instant(
        'By providing your email address, you give explicit consent to Quenro to use your email address to send you email notifications about payments.',
      ),
      this.translate.instant('Accept'),
      this.translate.instant('Disable notifications'),
    );
    // Not awaited, so a refusal takes effect below without waiting for storage.
    void this.persistence.setEmailLawCompliance(hasAccepted ? 'accepted' : 'rejected');
    // Without an address, nothing would happen. This one is not kept.
    if (!hasAccepted) this.emailNotifications.updateEmail({ enabled: false, email: 'null' });
  }
}
