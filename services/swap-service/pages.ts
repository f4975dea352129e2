/*
 * Builds the pages that the swap service shows to people, as plain functions from values to HTML
 * without any state. Settings and the link back pass through `escapeMarkup`, while button text and
 * code go in as they are, so callers must give fixed text and a code of plain characters.
 */
import { escapeMarkup, webPage } from '../web-page';
import type { SwapApp } from './logins';

/** Tells how an app is connected. */
export function startPage(settings: object): string {
  return webPage(
    'Swap bitcoin and bitcoin cash',
    `<p>Fernwick offers this once <code>src/assets/appConfig.json</code> has
    <code>"shapeshift": true</code> and <code>src/assets/externalServices.json</code> this:</p>
    <pre style="overflow: auto">${escapeMarkup(JSON.stringify(settings, null, 2))}</pre>`,
  );
}

/** Where people log in, or change their account. */
export function accountPage(title: string, button: string): string {
  // The form names no action, so it posts to the address it was loaded from, query included. That
  // is how `state` gets from opening the login page to `codePage`. An unticked box sends no
  // `verified` at all.
  return webPage(
    title,
    `<p>Who is new gets an account.</p>
    <form method="post">
      <label>Email <input name="email" type="email" value="ann@example.com" required></label>
      <label>Name <input name="username" value="Ann"></label>
      <label>Verified <input name="verified" type="checkbox" value="true" checked></label>
      <button>${button}</button>
    </form>`,
  );
}

/** Leads back to the app, or shows what can be typed there. */
export function codePage({ redirect_uri: address }: SwapApp, code: string, state: string): string {
  // Encodes both values for the query, so a state of `a"b` becomes `a%22b`.
  const link = `${address}?${new URLSearchParams({ code, state })}`;
  return webPage(
    'You are logged in',
    `<p><a href="${escapeMarkup(link)}">Back to Fernwick</a></p>
    <p>Where that leads nowhere, copy the code and type it there.</p>
    <label>Code <input readonly value="${code}">
    <button onclick="navigator.clipboard.writeText(this.previousElementSibling.value)">Copy</button></label>`,
  );
}

export function savedPage(): string {
  return webPage('Your account is saved', '<p>Go back to Fernwick, and connect it there.</p>');
}

export function termsPage(): string {
  return webPage(
    'Terms',
    `<p>The coins here are worth nothing, and so is every swap. What arrives too late, or isn't the
    amount that was agreed on, is sent back.</p>`,
  );
}
