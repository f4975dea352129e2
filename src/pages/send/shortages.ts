import { translatable } from '../../models/translatable';

/** Why a wallet can't pay although it may hold enough. */
export const SHORTAGES = translatable({
  unconfirmed: {
    title: 'No enough confirmed funds',
    msg: 'You do not have enough confirmed funds to make this payment. Wait for your pending transactions to confirm or enable "Use unconfirmed funds" in Advanced Settings.',
  },
  locked: {
    title: 'Insufficient funds',
    msg: 'You are trying to send more funds than you have available. Make sure you do not have funds locked by pending transaction proposals.',
  },
});
