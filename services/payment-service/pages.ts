/*
 * Builds the pages of the payment service as strings of HTML: the form for a new invoice, the
 * invoice itself, and those about payment cards. The functions keep no state; each puts its
 * arguments into markup and has webPage wrap it. The forms name no action, so a browser posts them
 * to the address they were loaded from. Only the invoice page stays in touch with the service,
 * through a script that watches the status.
 */
import { coinCodes } from '../../wallet-client/coins';
import { escapeMarkup, webPage } from '../web-page';
import { CARD_CURRENCIES } from './accounts';
import type { Invoice } from './invoices';
import { PRICE_CURRENCIES } from './prices';

const COINS = coinCodes.map((coin) => coin.toUpperCase());

/** Where a shop asks for money. */
export function shopPage(): string {
  // Nothing is marked as selected by default, and browsers then show the first option.
  const options = (names: readonly string[], selected = '') =>
    names.map((name) => `<option${name === selected ? ' selected' : ''}>${name}</option>`).join('');
  // The names of the fields are those that the schema of a new invoice expects. Any coin is sent
  // as an empty string, which that schema allows. There is no field for the lifetime, so the
  // default applies.
  return webPage(
    'Ask for a payment',
    `<form method="post">
      <label>For what <input name="itemDesc" value="Lunch for two" maxlength="200"></label>
      <label>Price <input name="price" type="number" min="0" step="any" value="25.00" required></label>
      <label>Currency <select name="currency">${options(PRICE_CURRENCIES, 'USD')}</select></label>
      <label>Paid in <select name="selectedTransactionCurrency">
        <option value="">any coin</option>${options(COINS)}
      </select></label>
      <label>Network <select name="network">${options(['livenet', 'testnet'])}</select></label>
      <button>Make the invoice</button>
    </form>`,
  );
}

export function questionsPage(): string {
  return webPage(
    'Questions about the card',
    `<h2>Where can I pay with it?</h2>
    <p>Wherever Visa cards are taken, with the dollars, euros or pounds that are on it.</p>
    <h2>How do I add funds?</h2>
    <p>Link the card to your wallet, open it there, and choose a wallet to pay from.</p>`,
  );
}

/** @param next address of the page that links the card. */
export function orderPage(next: string): string {
  return webPage(
    'Order a card',
    `<p>Your card is there at once, as this service only plays one.</p>
    <a href="${next}">Add it to your wallet</a>`,
  );
}

/** Where someone lets the wallet join an account with a payment card. */
export function invitationForm(): string {
  // Without a value attribute, an option submits its text.
  const currencies = CARD_CURRENCIES.map((name) => `<option>${name}</option>`).join('');
  // An unticked checkbox isn't submitted at all, so twoFactor arrives as true or is absent.
  return webPage(
    'Add your card to Fernwick',
    `<form method="post">
      <label>Email <input name="email" type="email" value="ann@example.com" required></label>
      <label>First name <input name="givenName" value="Ann" required></label>
      <label>Last name <input name="familyName" value="Baker" required></label>
      <label>Card in <select name="currency">${currencies}</select></label>
      <label>Two-factor <input name="twoFactor" type="checkbox" value="true"></label>
      <button>Make the link</button>
    </form>`,
  );
}

/** @param code of the second factor, if there is one. */
export function invitationPage(link: string, code?: string): string {
  // The button copies from the element just before it, so nothing may come between it and the
  // input. Without a code, the paragraph about it is left out.
  return webPage(
    'Add your card to Fernwick',
    `<p>Copy the link and paste it into the Send screen of your wallet. It serves once.</p>
    <label>Link <input readonly value="${escapeMarkup(link)}">
    <button onclick="navigator.clipboard.writeText(this.previousElementSibling.value)">Copy</button></label>
    ${code ? `<p>The two-factor code is <b>${code}</b>.</p>` : ''}`,
  );
}

/** What a payer sees: the links that a wallet reads. */
export function invoicePage(invoice: Invoice | undefined): string {
  if (!invoice) return webPage('There is no such invoice', '<a href="/">Make one</a>');
  const { id, url, status, price, currency, itemDesc, expirationTime, paymentCodes } = invoice;
  // Each coin has one of the two links, EIP681 for eth and BIP73 for the others, so one is there
  // to pick.
  const links = Object.entries(paymentCodes).map(
    ([coin, { BIP73, EIP681 }]) => [coin, BIP73 ?? EIP681!] as const,
  );
  // From this one, the app chooses a wallet itself, of the coins that it pays invoices in.
  const fields = [...links, ['BTC, BCH or ETH', url] as const].map(
    ([name, link]) =>
      `<label>${name} <input readonly value="${link}">
      <button onclick="navigator.clipboard.writeText(this.previousElementSibling.value)">Copy</button></label>`,
  );
  // In the time zone of the service, which may differ from that of the payer.
  const time = new Date(expirationTime).toLocaleTimeString('en');
  // The status is fixed in the page when it is built. Every two seconds the script asks for the
  // current one and reloads the page if it differs, be it through a payment, a new block or the
  // deadline. The links are shown only while the invoice is new.
  return webPage(
    `${price} ${currency}`,
    `<p>${escapeMarkup(itemDesc)}</p>
    <p>${status === 'new' ? `Copy a link and paste it into your wallet until ${time}.` : `This invoice is <b>${status}</b>.`}</p>
    ${status === 'new' ? fields.join('') : ''}
    <a href="/">Make another</a>
    <script>
      setInterval(async () => {
        const { data } = await (await fetch('/invoices/${id}')).json();
        if (data.status !== '${status}') location.reload();
      }, 2000);
    </script>`,
  );
}
