/*
 * Turns a payment into the subject and body of a mail in the reader's language. mailText picks the
 * entry by language and direction, while amountText writes the amount, which comes in the coin's
 * smallest units, as a decimal number with the coin's code. The result goes back to the caller, so
 * nothing here sends a mail or keeps state.
 */
import { coins } from '../../wallet-client/coins';
import type { CoinCode } from '../../wallet-client/wire';

/**
 * These are also the names of the notifications that lead to a mail, so notify passes its own type
 * on once it has narrowed it to these two.
 */
export type MailType = 'NewIncomingTx' | 'NewOutgoingTx';

/**
 * The body carries the placeholder {amount}; the subject is used as it stands, so a placeholder
 * there would reach the reader.
 */
interface MailTexts {
  received: { subject: string; body: string };
  sent: { subject: string; body: string };
}

/** In the languages that the app offers. A wallet's name is sealed, so no mail can tell it. */
const TEXTS: Record<string, MailTexts> = {
  en: {
    received: {
      subject: 'New payment received',
      body: 'A payment of {amount} has been received into your wallet.',
    },
    sent: {
      subject: 'Payment sent',
      body: 'A payment of {amount} has been sent from your wallet.',
    },
  },
  es: {
    received: {
      subject: 'Nuevo pago recibido',
      body: 'Su billetera ha recibido un pago de {amount}.',
    },
    sent: {
      subject: 'Pago enviado',
      body: 'Se ha enviado un pago de {amount} desde su billetera.',
    },
  },
  fr: {
    received: {
      subject: 'Nouveau paiement reçu',
      body: 'Votre portefeuille a reçu un paiement de {amount}.',
    },
    sent: {
      subject: 'Paiement envoyé',
      body: 'Un paiement de {amount} a été envoyé depuis votre portefeuille.',
    },
  },
  it: {
    received: {
      subject: 'Nuovo pagamento ricevuto',
      body: 'Il tuo portafoglio ha ricevuto un pagamento di {amount}.',
    },
    sent: {
      subject: 'Pagamento inviato',
      body: 'Un pagamento di {amount} è stato inviato dal tuo portafoglio.',
    },
  },
  nl: {
    received: {
      subject: 'Nieuwe betaling ontvangen',
      body: 'Er is een betaling van {amount} ontvangen in uw portemonnee.',
    },
    sent: {
      subject: 'Betaling verzonden',
      body: 'Er is een betaling van {amount} verzonden vanuit uw portemonnee.',
    },
  },
  pl: {
    received: {
      subject: 'Otrzymano nową płatność',
      body: 'Do Twojego portfela wpłynęła płatność {amount}.',
    },
    sent: {
      subject: 'Płatność wysłana',
      body: 'Z Twojego portfela wysłano płatność {amount}.',
    },
  },
  de: {
    received: {
      subject: 'Neue Zahlung erhalten',
      body: 'In Ihrem Wallet ist eine Zahlung über {amount} eingegangen.',
    },
    sent: {
      subject: 'Zahlung gesendet',
      body: 'Von Ihrem Wallet wurde eine Zahlung über {amount} gesendet.',
    },
  },
  ja: {
    received: {
      subject: '新しい支払いを受け取りました',
      body: 'ウォレットに {amount} の支払いを受け取りました。',
    },
    sent: { subject: '支払いを送信しました', body: 'ウォレットから {amount} を送信しました。' },
  },
  zh: {
    received: { subject: '收到新的付款', body: '您的钱包收到一笔 {amount} 的付款。' },
    sent: { subject: '付款已发送', body: '您的钱包已发送一笔 {amount} 的付款。' },
  },
  ru: {
    received: {
      subject: 'Получен новый платёж',
      body: 'На ваш кошелёк поступил платёж на сумму {amount}.',
    },
    sent: {
      subject: 'Платёж отправлен',
      body: 'С вашего кошелька отправлен платёж на сумму {amount}.',
    },
  },
  pt: {
    received: {
      subject: 'Novo pagamento recebido',
      body: 'Um pagamento de {amount} foi recebido na sua carteira.',
    },
    sent: {
      subject: 'Pagamento enviado',
      body: 'Um pagamento de {amount} foi enviado da sua carteira.',
    },
  },
};

export function mailText(
  type: MailType,
  language: string | undefined,
  coin: CoinCode,
  amount: bigint,
): { subject: string; body: string } {
  // The match is exact, so 'de' finds German but 'de-AT' falls back to English, as does a member
  // without a language. Object.hasOwn keeps a name such as 'constructor' from finding what the
  // table inherits from Object.prototype.
  const known = language !== undefined && Object.hasOwn(TEXTS, language) ? language : 'en';
  const { subject, body } = TEXTS[known][type === 'NewIncomingTx' ? 'received' : 'sent'];
  // With a string as its pattern, replace fills the first {amount} only, so a translation must not
  // use it twice.
  return { subject, body: body.replace('{amount}', amountText(coin, amount)) };
}

function amountText(coin: CoinCode, amount: bigint): string {
  const { unitDigits } = coins[coin];
  // Padding to one digit more than the fraction needs leaves at least a '0' for the whole part.
  // With 8 unit digits, 1234500 becomes '001234500', which splits into '0' and '01234500' and
  // gives '0.012345 BTC'.
  const digits = String(amount).padStart(unitDigits + 1, '0');
  // Zeros at the end are dropped, and a fraction of zeros alone becomes empty, so that 100000000
  // reads '1 BTC' without a point. Both slices need unitDigits to be at least 1, as slice(-0)
  // takes the whole string.
  const fraction = digits.slice(-unitDigits).replace(/0+$/, '');
  const whole = digits.slice(0, -unitDigits);
  return `${fraction ? `${whole}.${fraction}` : whole} ${coin.toUpperCase()}`;
}
