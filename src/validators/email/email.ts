/*
 * Accepts a text, by returning null, if it matches one pattern and differs from the address that
 * already gets the notifications.
 */
import type { ConfigProvider } from '../../providers/config/config.provider';
import type { EmailNotificationsProvider } from '../../providers/email-notifications/email-notifications.provider';

/**
 * Dots are free before the @, but after it each one needs a letter, digit or hyphen on both sides:
 * example..org fails.
 */
const ADDRESS = /^[\w.!#$%&*+=?^{|}~-]+@[a-z\d-]+(\.[a-z\d-]+)*$/i;

/** Refuses what is no e-mail address, and the one that gets the notifications already. */
export class EmailValidator {
  constructor(
    private readonly config: ConfigProvider,
    private readonly emailNotifications: EmailNotificationsProvider,
  ) {}

  isValid({ value }: { value: string }): { 'Invalid Email': true } | null {
    const isInUse = value === this.emailNotifications.getEmailIfEnabled(this.config.get());
    return this.isAddress(value) && !isInUse ? null : { 'Invalid Email': true };
  }

  isAddress(text: string): boolean {
    return ADDRESS.test(text);
  }
}
