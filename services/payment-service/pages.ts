import { coinCodes } from '../../wallet-client/coins';
import type { Invoice } from './invoices';
import { PRICE_CURRENCIES } from './prices';

const COINS = coinCodes.map((coin) => coin.toUpperCase());

/** Where a shop asks for money. */
export function shopPage(): string {
  const options = (names: readonly string[], selected = '') =>
    names.map((name) => `<option${name === selected ? ' selected' : ''}>${name}</option>`).join('');
  return page(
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

/** What a payer sees: the links that a wallet reads. */
export function invoicePage(invoice: Invoice | undefined): string {
  if (!invoice) return page('There is no such invoice', '<a href="/">Make one</a>');
  const { id, url, status, price, currency, itemDesc, expirationTime, paymentCodes } = invoice;
  const links = Object.entries(paymentCodes).map(
    ([coin, { BIP73, EIP681 }]) => [coin, BIP73 ?? EIP681!] as const,
  );
  const fields = [['Any', url] as const, ...links].map(
    ([name, link]) =>
      `<label>${name} <input readonly value="${link}">
      <button onclick="navigator.clipboard.writeText(this.previousElementSibling.value)">Copy</button></label>`,
  );
  const time = new Date(expirationTime).toLocaleTimeString('en');
  return page(
    `${price} ${currency}`,
    `<p>${escape(itemDesc)}</p>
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

function page(title: string, content: string): string {
  return `<!doctype html>
<html lang="en">
  <meta charset="utf-8">
  <meta name="viewport" content="width=device-width">
  <link rel="icon" href="data:,">
  <title>${title}</title>
  <style>
    html { font: 1rem/1.5 system-ui; color-scheme: light dark; accent-color: #fac239; }
    body { max-width: 28rem; margin: 2rem auto; padding: 0 1rem; }
    label { display: grid; grid-template-columns: 5.5rem 1fr auto; gap: .5rem; align-items: center; margin: .75rem 0; }
    input, select, button { min-width: 0; padding: .5rem .75rem; border: 1px solid #8888; border-radius: .5rem; font: inherit; }
    form > button { width: 100%; background: #fac239; color: #161a2e; }
  </style>
  <h1>${title}</h1>
  ${content}
</html>`;
}

function escape(text: string): string {
  return text.replace(/[&<>"']/g, (letter) => `&#${letter.charCodeAt(0)};`);
}
