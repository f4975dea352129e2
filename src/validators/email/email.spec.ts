import type { ConfigProvider } from '../../providers/config/config.provider';
import type { EmailNotificationsProvider } from '../../providers/email-notifications/email-notifications.provider';
import { EmailValidator } from './email';

const validator = new EmailValidator(
  { get: () => ({}) } as unknown as ConfigProvider,
  { getEmailIfEnabled: () => 'ann@example.org' } as unknown as EmailNotificationsProvider,
);

it.each([
  ['ben@example.org', true],
  ['Ann@example.org', true],
  ['ben@localhost', true],
  ['.ben..lee.@mail-1.example.org', true],
  ['#!$%&*+=?^_{|}~-@example.org', true],
  ['ann@example.org', false],
  ['', false],
  ['@example.org', false],
  ['ben@', false],
  ['ben@@example.org', false],
  ['ben@lee@example.org', false],
  ['ben lee@example.org', false],
  [' ben@example.org', false],
  ['ben@example.org\n', false],
  ["o'ben@example.org", false],
  ['ben/lee@example.org', false],
  ['ben@exam_ple.org', false],
  ['ben@example.org.', false],
  ['ben@example..org', false],
  ['bén@example.org', false],
])('%j: %s', (value, isValid) => {
  expect(validator.isValid({ value })).toEqual(isValid ? null : { 'Invalid Email': true });
});
