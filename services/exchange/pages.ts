/*
 * Builds the exchange's HTML as text: a login form, a page that hands over the code, and fixed
 * help pages that are looked up by path.
 */
import { escapeMarkup, webPage } from '../web-page';

/** Where people let an app in. */
export function loginPage(): string {
  // The form names no action, so the browser posts to the page's own address and the app's query
  // goes along.
  return webPage(
    'Log in to Coinbase',
    `<p>Fernwick asks to see your account, and to trade and send bitcoin for you.</p>
    <form method="post">
      <label>Email <input name="email" type="email" value="ann@example.com" required></label>
      <button>Authorize</button>
    </form>
    <p>An address that is new here gets an account.</p>`,
  );
}

/** Its title is the code, which the desktop app reads. People copy the address into the web app. */
export function codePage(code: string): string {
  // The code comes from the query of the address, so it is escaped before it goes into the markup.
  // The field shows the whole address, code included.
  return webPage(
    escapeMarkup(code),
    `<p>Copy this into the field "OAuth Code" of your wallet. It serves once.</p>
    <label>Code <input readonly id="address">
    <button onclick="navigator.clipboard.writeText(this.previousElementSibling.value)">Copy</button></label>
    <script>document.querySelector('#address').value = location.href</script>`,
  );
}

export const PAGES: Record<string, string> = {
  '/signup': webPage(
    'Sign up',
    '<p>Connect your wallet, and log in with any email address: it gets an account.</p>',
  ),
  '/support': webPage(
    'Support',
    '<p>This exchange belongs to a test installation. Its bitcoin and its dollars are play money.</p>',
  ),
  '/support/payment-methods': webPage(
    'Payment methods',
    '<p>People in the US pay and are paid by a bank account or their USD wallet.</p>',
  ),
};
