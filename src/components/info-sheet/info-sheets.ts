/*
 * Describes the app's info messages as data: which params each one takes and which icon, texts and
 * buttons it has. The keys of `InfoSheetParams` are the list of messages, and `INFO_SHEETS` has to
 * hold one entry for each. An entry keeps the fixed part, and the opener's params fill its
 * placeholders: with `maxAmount` 2000 and `currency` 'USD', the purchase limit reads '2000 USD per
 * day'. Strings for people go through `translatable`, whereas `type` and `value` are spread in
 * beside it, because they are keys for the code and must stay the same in every language.
 */
import { translatable } from '../../models/translatable';
import type { AlertType } from './info-sheet-template.component';

/** What the opener of each message tells it. */
export interface InfoSheetParams {
  'above-maximum-gift-card-amount': { maxAmount: number; currency: string };
  'activation-fee-included': { displayName: string; fee: number; currency: string };
  'address-copied': { coin: string; address: string };
  'appreciate-review': { storeName: string } | undefined;
  'archive-all-gift-cards': { brand: string };
  'archive-gift-card': undefined;
  'backup-failed': undefined;
  'backup-later-warning': undefined;
  'backup-needed-with-activity': undefined;
  'backup-ready': { walletType: string };
  'backup-safeguard-warning': undefined;
  'below-minimum-gift-card-amount': { minAmount: number; currency: string };
  /** `appName` is the address. */
  'clipboard-address-info': { appName: string };
  'convert-to-fiat-notice': undefined;
  'copied-gift-card-claim-code': { claimCode: string; cardConfig: RedeemableCard };
  'copied-invoice-url': { invoiceUrl: string; error: string | null; cardConfig: RedeemableCard };
  'copy-to-clipboard': { msg: string } | undefined;
  'custom-amount': { qrAddress: string };
  'default-error': { title: string; msg: string };
  'gift-card-archived': undefined;
  'gift-cards-unavailable': undefined;
  'hide-gift-card-discount-item': undefined;
  'import-no-wallet-warning': undefined;
  /** `body` is markup. */
  'in-app-notification': { title: string; body: string };
  'insufficient-funds': undefined;
  'legacy-address-info': { appName: string };
  'miner-fee': undefined;
  'miner-fee-notice': { coinName: string; fee: number | string; coin: string; msg: string };
  'payment-request': { amount: string; name: string };
  'print-required': { displayName: string };
  'receiving-bitcoin': { coinName: string };
  'report-issue': undefined;
  'request-feature': undefined;
  'sensitive-info': undefined;
  /**
   * Shown as it is in place of paragraphs, because the entry names this param in its `value`:
   * opened with the secret 'Nd2qqJ1s2qj', the sheet has just that string below the title 'Copied'.
   * The name is repeated in `ShownParam` and in the entry, and nothing in these types ties the
   * three together, so a new name has to be given in each. The same holds for 'address-copied'
   * with `address`, for 'custom-amount' with `qrAddress`, and for 'default-error' and
   * 'copy-to-clipboard' with `msg`.
   */
  velkers: { secret: string };
}

/**
 * Taken from the keys above, so a message is added there first, and `INFO_SHEETS` then fails to
 * compile until it has an entry of that name. Each key's value says what the opener passes:
 * `undefined` stands for no params, and a union with `undefined` for params that may be left out,
 * as in 'copy-to-clipboard', whose body is then empty. Placeholders are plain text that the
 * compiler doesn't compare with the params: renaming `brand` in the interface alone would leave
 * '{brand}' in the title and text without a value.
 */
export type InfoSheetType = keyof InfoSheetParams;

/** As much of a gift card's brand as its redeem instructions need. */
export interface RedeemableCard {
  /** Markdown. */
  redeemInstructions?: string;
  /**
   * Goes into a sentence as it is, so it is a bare name and not a full URL: 'example.com' gives
   * 'Paste this code on example.com.', followed by the warning that a lost claim code can't be
   * recovered. That sentence is for cards without redeem instructions; where these exist, the
   * claim code message shows them, and a link in their markdown becomes one that can be clicked.
   * Both fields are optional, so a card with neither compiles too, and code that reads them has to
   * allow for undefined.
   */
  website?: string;
}

/** Params whose text is shown as it is. */
export type ShownParam = 'address' | 'msg' | 'qrAddress' | 'secret';

/**
 * The fixed part of a message. No entry sets both `texts` and `value`, though the type would allow
 * it. Some set neither, such as 'convert-to-fiat-notice' and 'in-app-notification', and their body
 * isn't taken from this table. The order of `buttons` is a contract with the openers, who get just
 * true or false: in 'backup-later-warning' true means 'Ok', to put the backup off, and in
 * 'import-no-wallet-warning' it means 'Go Back'. Swapping two labels would turn the meaning of the
 * answer round without any compile error.
 */
export interface InfoSheet {
  /**
   * Picks the image and the look of the buttons in `InfoSheetTemplate`: 'danger' loads
   * icon-danger.svg and gives a solid first button and a clear second one. 'notice' has the same
   * image as 'info' but outlines both buttons, which suits 'convert-to-fiat-notice', where crypto
   * and fiat are equal choices. The entry's type isn't final for each message:
   * 'copied-invoice-url' is a 'success' here, yet opened with the error 'No Wallets Available' it
   * is expected with the danger icon and the title 'Error: No Wallets Available'.
   */
  type: AlertType;
  /** Absent if the opener gives the title. */
  title?: string;
  /** A text for each paragraph. */
  texts?: readonly string[];
  /** The param that is shown in place of `texts`. */
  value?: ShownParam;
  /** The first answers true, the second false. */
  buttons: readonly [string, string?];
}

/** Texts are filled from the params. */
export const INFO_SHEETS: Record<InfoSheetType, InfoSheet> = {
  'above-maximum-gift-card-amount': {
    type: 'danger',
    ...translatable({
      title: 'Purchase Limit Reached',
      texts: [
        'The purchase amount is limited to {maxAmount} {currency} per day. Please modify your amount.',
      ],
      buttons: ['GOT IT'],
    }),
  },
  'activation-fee-included': {
    type: 'info',
    ...translatable({
      title: 'Activation Fee',
      texts: ['{displayName} gift cards contain an additional activation fee of {fee} {currency}.'],
      buttons: ['OK'],
    }),
  },
  'address-copied': {
    type: 'success',
    value: 'address',
    ...translatable({
      title: 'Copied {coin} address',
      buttons: ['OK'],
    }),
  },
  'appreciate-review': {
    type: 'love',
    ...translatable({
      title: 'We appreciate your review',
      texts: [
        '5-star ratings help us get Fernwick Wallet into more hands, and more users means more resources can be committed to the app!',
      ],
      buttons: ['Rate on the {storeName}'],
    }),
  },
  'archive-all-gift-cards': {
    type: 'warning',
    ...translatable({
      title: 'Archive All {brand} Gift Cards?',
      texts: [
        'Have you redeemed all of your {brand} Gift Cards? Archived gift cards will still be accessible in settings.',
      ],
      buttons: ['YES'],
    }),
  },
  'archive-gift-card': {
    type: 'warning',
    ...translatable({
      title: 'Archive this Card?',
      texts: ['Have you redeemed the entire balance of this gift card?'],
      buttons: ['YES'],
    }),
  },
  'backup-failed': {
    type: 'danger',
    ...translatable({
      title: 'Incorrect backup phrase',
      texts: [
        "It's important that you write your recovery phrase down correctly. If something happens to your wallet, you'll need it to recover your money. Please review and try again.",
      ],
      buttons: ['START OVER'],
    }),
  },
  'backup-later-warning': {
    type: 'warning',
    ...translatable({
      title: 'Do this later?',
      texts: [
        'Receiving funds will be temporary disabled until you can verify your recovery phrase has been stored away securely. You can always complete this later from your wallet settings.',
      ],
      buttons: ['Ok', 'Continue Backup'],
    }),
  },
  'backup-needed-with-activity': {
    type: 'info',
    ...translatable({
      title: 'Needs Backup',
      texts: [
        "Congratulations! It looks like you've recently received money. It's highly advised that you verify your recovery phrase so that your funds can be recovered in case your phone was lost or stolen.",
      ],
      buttons: ['Continue', 'Not right now'],
    }),
  },
  'backup-ready': {
    type: 'success',
    ...translatable({
      title: 'Your {walletType} wallet is backed up!',
      texts: [
        'Be sure to store your recovery phrase in a secure place. If this app is deleted, your money cannot be recovered without it.',
      ],
      buttons: ['GOT IT'],
    }),
  },
  'backup-safeguard-warning': {
    type: 'info',
    ...translatable({
      title: 'Safeguard your recovery phrase',
      texts: [
        'Your recovery phrase is composed of 12 randomly selected words. Please carefully write down each word in the order they appear.',
      ],
      buttons: ['GOT IT'],
    }),
  },
  'below-minimum-gift-card-amount': {
    type: 'danger',
    ...translatable({
      title: 'Below Minimum Amount',
      texts: [
        'The purchase amount must be at least {minAmount} {currency}. Please modify your amount.',
      ],
      buttons: ['GOT IT'],
    }),
  },
  'clipboard-address-info': {
    type: 'clipboard',
    ...translatable({
      title: 'Wallet Address was found in your clipboard',
      buttons: ['Use this address', 'Cancel'],
    }),
  },
  'convert-to-fiat-notice': {
    type: 'notice',
    ...translatable({
      title: 'Preferred Currency Type',
      buttons: ['Crypto', 'Fiat'],
    }),
  },
  'copied-gift-card-claim-code': {
    type: 'success',
    ...translatable({
      title: 'Copied: {claimCode}',
      buttons: ['GOT IT'],
    }),
  },
  'copied-invoice-url': {
    type: 'success',
    ...translatable({
      buttons: ['GOT IT', 'OPEN IN BROWSER'],
    }),
  },
  'copy-to-clipboard': {
    type: 'success',
    value: 'msg',
    ...translatable({
      title: 'Copied to Clipboard',
      buttons: ['GOT IT'],
    }),
  },
  'custom-amount': {
    type: 'success',
    value: 'qrAddress',
    ...translatable({
      title: 'Copied',
      buttons: ['OK'],
    }),
  },
  'default-error': {
    type: 'danger',
    value: 'msg',
    ...translatable({
      buttons: ['GOT IT'],
    }),
  },
  'gift-card-archived': {
    type: 'success',
    ...translatable({
      title: 'Card Archived',
      texts: ['You can continue to view your archived cards here if you need to access them.'],
      buttons: ['OK'],
    }),
  },
  'gift-cards-unavailable': {
    type: 'danger',
    ...translatable({
      title: 'Temporarily Unavailable',
      texts: ['Gift card purchases are temporarily unavailable. Please try again later.'],
      buttons: ['OK'],
    }),
  },
  'hide-gift-card-discount-item': {
    type: 'warning',
    ...translatable({
      title: 'Hide discount?',
      texts: ['Would you like to hide this gift card discount?'],
      buttons: ['YES'],
    }),
  },
  'import-no-wallet-warning': {
    type: 'warning',
    ...translatable({
      title: "We couldn't find your wallet!",
      texts: [
        'There are no records of your wallet on our servers. If you are importing a BIP44 compatible wallet from a 3rd party you can continue to recreate it. If you wallet is not BIP44 compatible, you will not be able to access its funds.',
      ],
      buttons: ['Go Back', 'Continue Anyway'],
    }),
  },
  'in-app-notification': {
    type: 'success',
    ...translatable({
      buttons: ['OK'],
    }),
  },
  'insufficient-funds': {
    type: 'danger',
    ...translatable({
      title: 'Not enough funds',
      texts: [
        'You are trying to send more funds than you have available. Make sure you do not have funds locked by pending transaction proposals. You can also try with a lower amount or send max.',
      ],
      buttons: ['Change Amount', 'Send Max'],
    }),
  },
  'legacy-address-info': {
    type: 'info',
    ...translatable({
      title: '{appName} BCH wallets use the CashAddr format by default',
      texts: [
        'If you need to send to "old" addresses (like the one you just pasted), and you are SURE those are BCH addresses, you can "translate" them using the BCH Translator tool and paste the corresponding address in CashAddr format for that "old" address.',
      ],
      buttons: ['Translate address', 'GOT IT'],
    }),
  },
  'miner-fee': {
    type: 'danger',
    ...translatable({
      title: 'Network Fee Warning',
      texts: [
        'This transaction requires a high network fee because either the sending amount is too small or the network is experiencing congestion.',
        'Fernwick does not receive and does not control miner fees.',
      ],
      buttons: ['GOT IT'],
    }),
  },
  'miner-fee-notice': {
    type: 'warning',
    ...translatable({
      title: 'Miner Fee Notice',
      texts: [
        'Because you are sending the maximum amount contained in this wallet, the {coinName} miner fee ({fee} {coin}) will be deducted from the total. {msg}',
      ],
      buttons: ['GOT IT'],
    }),
  },
  'payment-request': {
    type: 'info',
    ...translatable({
      title: 'Payment Request info',
      texts: ['Share this QR code to receive {amount} in your wallet {name}.'],
      buttons: ['GOT IT'],
    }),
  },
  'print-required': {
    type: 'info',
    ...translatable({
      title: 'Printed Gift Card Required',
      texts: [
        '{displayName} requires you to present a printed gift card at redemption.',
        'You will be able to print this gift card upon completing your purchase.',
      ],
      buttons: ['GOT IT'],
    }),
  },
  'receiving-bitcoin': {
    type: 'info',
    ...translatable({
      title: 'Receiving {coinName} address',
      texts: [
        'Your wallet address is similar to a bank account number. You can add funds to your wallet by withdrawing funds you may have stored on an exchange to your wallet address. Or other {coinName} users can send you money by scanning your QR code.',
      ],
      buttons: ['GOT IT'],
    }),
  },
  'report-issue': {
    type: 'info',
    ...translatable({
      title: 'Report an issue',
      texts: [
        'Found something broken? Please report it as a bug. If you need immediate help with a problem you are having, then get help by contacting our support team.',
      ],
      buttons: ['Get help', 'Report issue'],
    }),
  },
  'request-feature': {
    type: 'info',
    ...translatable({
      title: 'Request a new feature',
      texts: [
        'If you need immediate help with a problem you are having, then get help by contacting our support team.',
      ],
      buttons: ['Get help', 'Request feature'],
    }),
  },
  'sensitive-info': {
    type: 'warning',
    ...translatable({
      title: 'Sensitive Data',
      texts: [
        'The information you are about to share/export may contain sensitive data such us wallet IDs, addresses, balances, etc. Please be sure you trust the person or entity with whom you are sharing this information.',
      ],
      buttons: ['I understand', 'Go Back'],
    }),
  },
  velkers: {
    type: 'success',
    value: 'secret',
    ...translatable({
      title: 'Copied',
      buttons: ['OK'],
    }),
  },
};
