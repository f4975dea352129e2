/** Every code with the message that an error has when its thrower knows nothing better. */
const messages = {
  NOT_AUTHORIZED: 'Not authorized',
  VELKER_REGISTERED: 'The key is in use in another wallet',
  VELKER_IN_WALLET: 'The velker is in this wallet already',
  VELKER_DATA_MISMATCH: 'The data of the velker does not match',
  VELKER_VOTED: 'The velker has voted on this proposal already',
  WALLET_ALREADY_EXISTS: 'The wallet exists already',
  WALLET_FULL: 'The wallet is full',
  // Screens look for "not found" behind the start of the message.
  WALLET_NOT_FOUND: 'Wallet not found',
  WALLET_NOT_COMPLETE: 'The wallet is not complete',
  WALLET_LOCKED: 'The wallet is locked',
  MEMBERS_UNCONFIRMED: 'The public keys of the members are not confirmed',
  MAIN_ADDRESS_GAP_REACHED: 'Too many addresses are unused',
  INVALID_ADDRESS: 'Invalid address',
  INCORRECT_ADDRESS_NETWORK: 'The address belongs to another network',
  DUST_AMOUNT: 'The amount is below the minimum',
  // Compared as a whole by the send screens.
  INSUFFICIENT_FUNDS: 'Insufficient funds',
  INSUFFICIENT_FUNDS_FOR_FEE: 'Insufficient funds for the fee',
  LOCKED_FUNDS: 'The funds are locked by pending proposals',
  // Compared as a whole by the proposal screen.
  TX_NOT_FOUND: 'Transaction proposal not found',
  TX_NOT_PENDING: 'The proposal is not pending',
  TX_NOT_ACCEPTED: 'The proposal is not accepted',
  TX_ALREADY_BROADCASTED: 'The transaction was sent already',
  TX_CANNOT_CREATE: 'No new proposal can be made yet',
  TX_CANNOT_REMOVE: 'The proposal cannot be removed yet',
  TX_OUTDATED: 'The payment is out of date, please try again',
  TX_REPLACED: 'Another payment has taken the place of this one',
  EARLIER_TX_UNSENT: 'An earlier payment is signed but was neither sent nor deleted',
  FEE_RISEN: 'The fee has risen since it was shown',
  FEE_TOO_LOW: 'The network takes no payment with so low a fee',
  PAYMENT_REFUSED: 'The recipient refuses the payment',
  BAD_SIGNATURES: 'The signatures do not fit the proposal',
  UNCONFIRMED_INPUTS_NOT_ACCEPTED: 'The payee takes confirmed funds only',
  INVOICE_EXPIRED: 'The invoice has expired',
  EXCEEDED_DAILY_LIMIT: 'The daily limit is exceeded',
  UPGRADE_NEEDED: 'The app is too old for this',
  MAINTENANCE_ERROR: 'The wallet service is under maintenance',

  CONNECTION_ERROR: 'The wallet service gave no answer',
  SERVICE_FAILED: 'The wallet service failed',
  ECONNRESET_ERROR: 'The connection was reset',
  NOT_FOUND: 'There is no wallet service at this address',
  BAD_RESPONSE_CODE: 'The wallet service did not understand the request',
  SERVER_COMPROMISED: 'The answer of the wallet service could not be verified',
  COULD_NOT_BUILD_TRANSACTION: 'Could not build the transaction',
  INVALID_BACKUP: 'The recovery phrase is invalid',
  MISSING_PRIVATE_KEY: 'There is no private key to sign with',
  ENCRYPTED_PRIVATE_KEY: 'The private key is encrypted',
  ERROR: 'Something went wrong',

  WALLET_DOES_NOT_EXIST: 'The wallet service knows no such wallet',
  KEY_MISSING: 'The key of the wallet is missing',
  WALLET_NEEDS_BACKUP: 'The wallet needs a backup',
  MISSING_PARAMETER: 'A parameter is missing',
  NO_PASSWORD: 'No password',
  WRONG_PASSWORD: 'Wrong password',
};

export type ErrorCode = keyof typeof messages;

/** Screens choose the translated text by the code, which `name` carries too. */
export class TwcError extends Error {
  constructor(
    readonly code: ErrorCode,
    message?: string,
    options?: ErrorOptions,
  ) {
    super(message ?? messages[code], options);
    this.name = 'twc.Error' + code;
  }
}

type ErrorClass = new (message?: string, options?: ErrorOptions) => TwcError;

function classOf(code: ErrorCode): ErrorClass {
  return class extends TwcError {
    constructor(message?: string, options?: ErrorOptions) {
      super(code, message, options);
    }
  };
}

/** One class a code: `throw new errors.INVALID_ADDRESS()`, `error instanceof errors.NOT_AUTHORIZED`. */
export const errors = Object.fromEntries(
  Object.keys(messages).map((code) => [code, classOf(code as ErrorCode)]),
) as Record<ErrorCode, ErrorClass>;

/** The error for a code that came from the service, which may be newer than this library. */
export function errorFrom(code: string, message?: string): TwcError {
  const known = Object.hasOwn(messages, code) ? (code as ErrorCode) : 'ERROR';
  return new errors[known](message);
}
