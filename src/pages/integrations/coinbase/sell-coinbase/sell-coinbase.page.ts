import { Component, inject } from '@angular/core';
import type { Txp } from 'wallet-client';
import { plainCoins, toUnits } from '../../../../models/amounts';
import { wait } from '../../../../models/wait';
import type { Wallet } from '../../../../models/wallet';
import { ActionSheetProvider } from '../../../../providers/action-sheet/action-sheet.provider';
import { AppProvider } from '../../../../providers/app/app.provider';
import type { CoinbaseLink } from '../../../../providers/coinbase/coinbase.provider';
import {
  type Answer,
  type CoinbaseTx,
  type Money,
  type Trade,
  ask,
} from '../../../../providers/coinbase/records';
import { ConfigProvider } from '../../../../providers/config/config.provider';
import { type PaymentEnd, Payments } from '../../../../providers/payments/payments.provider';
import { type Price, Worth } from '../../../../providers/payments/worth';
import { WalletProvider } from '../../../../providers/wallet/wallet.provider';
import { isHighFee } from '../../../payment/miner-fee';
import { memoFor } from '../../invoice/invoice-payment';
import { TRADE_IMPORTS, TradePage, textOf } from '../trade-page';

/** Milliseconds from one look for the coins at the exchange to the next. */
const PAUSE = 8000;
const MOST_TRIES = 5;
/** How many looks may get no answer. */
const MOST_FAILURES = 10;
/** Seconds by which the clocks of the exchange and the wallet service may differ. */
const CLOCK_DIFFERENCE = 60;

const SOLD = {
  finishText: 'Funds sent to Coinbase Account',
  finishComment:
    'The transaction is not yet confirmed, and will show as "Pending" in your Activity. The bitcoin sale will be completed automatically once it is confirmed by Coinbase',
};
const NOT_SEEN =
  'The bitcoin were sent, but Coinbase does not show them yet. Please try again in some minutes: nothing will be sent a second time.';

/** Sends bitcoin to the exchange, which sells them once it has them. */
@Component({
  selector: 'page-sell-coinbase',
  imports: TRADE_IMPORTS,
  templateUrl: '../trade.page.html',
})
export class SellCoinbasePage extends TradePage {
  override readonly kind = 'sell';
  protected override readonly noWallet = 'No wallet available to operate with Coinbase';
  protected override readonly texts = {
    action: 'Selling',
    wallet: 'From',
    method: 'Deposit into',
    total: 'Total to receive',
    confirm: 'Confirm sale',
  };
  protected override readonly choices = ['wallet', 'method'] as const;

  private readonly app = inject(AppProvider);
  private readonly config = inject(ConfigProvider);
  private readonly payments = inject(Payments);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly walletProvider = inject(WalletProvider);
  private readonly worth = inject(Worth);

  /**
   * What the exchange had before the coins were sent: another sale may have been as large. Absent if
   * they were sent at an earlier try.
   */
  private earlier?: readonly string[];
  /** Where the exchange takes the coins, and for whom. */
  private deposit?: { address: string; accountId: string };
  /** The payment that is shown. */
  private toSend?: Txp;

  constructor() {
    super();
    this.logger.info('Loaded: SellCoinbasePage');
    this.selectedPriceSensitivity.set(this.coinbase.selectedPriceSensitivity);
  }

  protected override findWallets(): Wallet[] {
    return this.profile.getWallets({
      m: 1,
      onlyComplete: true,
      network: this.coinbase.getNetwork(),
      hasFunds: true,
      coin: this.coin(),
    });
  }

  onWalletSelect(wallet: Wallet): void {
    this.payer.wallet.set(wallet);
    try {
      const amount = this.txFormat.parseAmount(this.coin(), this.amount(), this.currency());
      this.amountUnitStr.set(amount.amountUnitStr);
    } catch (error) {
      void this.showErrorAndBack(error);
      return;
    }
    void this.processPaymentInfo();
  }

  protected override order() {
    return { amount: this.amount(), currency: this.currency() };
  }

  private typed(): Price {
    return { value: this.amount(), currency: this.currency() };
  }

  protected override costOf({ amount }: Trade): Money {
    return amount;
  }

  protected override loadPrice(accessToken: string): void {
    const currency = this.coinbase.getAvailableCurrency();
    this.coinbase.api.sellPrice(accessToken, currency, (error, answer) => {
      if (!error) this.price.set(answer?.data);
    });
  }

  protected override feeRow(type: string, fee: Money) {
    const sign = fee.amount === '0.00' ? '' : '- ';
    return { label: `${type} fee`, amount: sign + textOf(fee) };
  }

  override confirm(): Promise<void> {
    return this.sellConfirm();
  }

  sellConfirm(): Promise<void> {
    const question = `Selling bitcoin for ${this.amount()} ${this.currency()}`;
    return this.approve(question, 'sellingBitcoin', async () => {
      this.earlier = undefined;
      const payment = await this.pay(this.wallet!, this.toSend!);
      // Without a look at the exchange nothing was sent now, but maybe before.
      const isOpen = payment.end === 'unknown' && !this.earlier;
      if (payment.end === 'not made' || isOpen) throw payment.reason;
      this.onGoingProcess.clear();
      this.logger.debug('Transaction broadcast. Wait for Coinbase confirmation...');
      // Whatever the wallet service tells: if the coins were sent, the exchange has them.
      if (!(await this.checkTransaction(payment.end === 'made' ? payment.txp : undefined))) {
        throw payment.end === 'made' ? new Error(NOT_SEEN) : payment.reason;
      }
      const { finishText, finishComment } =
        payment.end === 'made' && payment.isEarlier ? this.paymentFinish.textsOfEarlier() : SOLD;
      await this.finish(finishText, finishComment, this.purpose());
    });
  }

  /** One sale of an account at a time: nobody means to sell twice by trying again. */
  private purpose(): string {
    return `sale at the exchange ${this.deposit!.accountId}`;
  }

  private pay(wallet: Wallet, shown: Txp): Promise<PaymentEnd> {
    return this.payments.make({
      wallet,
      purpose: this.purpose(),
      price: this.typed(),
      isPart: true,
      needsKey: true,
      create: async () => {
        const link = await this.link();
        if (link.accountId !== this.deposit!.accountId) {
          throw new Error('Your Coinbase account has changed. Please open this page again.');
        }
        await this.requirePrice(link);
        this.earlier = (await this.fetchTransactions(link)).map(({ id }) => id);
        const txp = await this.createTx(wallet, shown.amount, false);
        this.logger.debug('Transaction created.');
        if (txp.fee <= shown.fee) return txp;
        this.show(txp);
        throw new Error('The miner fee has risen. Please check the payment and try again.');
      },
      fits: ({ amount, fee }) => amount === shown.amount && fee <= shown.fee,
    });
  }

  /** Shows the coins that leave the wallet, and refuses a quote far from what they are worth. */
  protected override async checkQuote({ amount }: Trade, link: CoinbaseLink): Promise<void> {
    const wallet = this.wallet!;
    const units = Number(toUnits(amount.amount, 'btc'));
    if (this.worth.isFar(wallet.coin, units, this.typed())) {
      throw new Error('Coinbase asks for far more bitcoin than this sale is worth.');
    }
    const { accountId } = link;
    // The page outlives a change of the account.
    if (this.deposit?.accountId !== accountId) {
      this.deposit = { address: await this.createAddress(link), accountId };
    }
    this.show(await this.createTx(wallet, units, true));
  }

  private show(txp: Txp): void {
    const { coin, amount, fee } = txp;
    this.toSend = txp;
    if (isHighFee(amount, fee)) void this.sheets.createInfoSheet('miner-fee').present();
    this.extraRows.set([
      { label: 'Bitcoin to send', amount: this.txFormat.formatAmountStr(coin, amount)! },
      { label: 'Miner fee', amount: this.txFormat.formatAmountStr(coin, fee)! },
    ]);
  }

  private async createAddress({ accessToken, accountId }: CoinbaseLink): Promise<string> {
    const name = `Received from ${this.app.info.nameCase}`;
    const { data } = await ask<Answer<{ address: string }>>((cb) =>
      this.coinbase.api.createAddress(accessToken, accountId, { name }, cb),
    );
    return data.address;
  }

  private createTx(wallet: Wallet, amount: number, dryRun: boolean): Promise<Txp> {
    const toAddress = this.deposit!.address;
    const message = memoFor(wallet, 'Sell bitcoin (Coinbase)');
    const { spendUnconfirmed, settings } = this.config.get().wallet;
    return this.walletProvider.createTx(wallet, {
      outputs: [{ toAddress, amount, message }],
      message,
      payProUrl: '',
      excludeUnconfirmedUtxos: !spendUnconfirmed,
      feeLevel: settings.feeLevel || 'normal',
      dryRun,
    });
  }

  private async checkTransaction(sent?: Txp): Promise<boolean> {
    for (let tries = 1, failures = 0; tries <= MOST_TRIES && failures < MOST_FAILURES;) {
      this.logger.warn(`Check if transaction has been received by Coinbase. Try ${tries}/5`);
      const pause = wait(PAUSE);
      try {
        if (await this.findAndSave(sent)) return true;
        this.logger.warn('Transaction not found in Coinbase. Will try 5 times...');
        tries++;
      } catch (error) {
        this.logger.error('No answer:', this.coinbase.api.getErrorsAsString(error));
        failures++;
      }
      await pause;
    }
    return false;
  }

  private async fetchTransactions({ accessToken, accountId }: CoinbaseLink): Promise<CoinbaseTx[]> {
    const { data } = await ask<Answer<CoinbaseTx[]>>((cb) =>
      this.coinbase.api.getTransactions(accessToken, accountId, cb),
    );
    return data;
  }

  /** Keeps what is chosen now: the exchange sells by it later. */
  private async findAndSave(sent?: Txp): Promise<boolean> {
    const link = await this.link();
    const price = await ask<Partial<Answer<Money>>>((cb) =>
      this.coinbase.api.sellPrice(link.accessToken, 'USD', cb),
    );
    const amount = plainCoins((sent ?? this.toSend!).amount, 'btc');
    const isNew = ({ id, created_at = '' }: CoinbaseTx) =>
      this.earlier
        ? !this.earlier.includes(id)
        : Date.parse(created_at) / 1000 > (sent?.createdOn ?? 0) - CLOCK_DIFFERENCE;
    const txs = await this.fetchTransactions(link);
    const found = txs.find(
      (tx) => tx.type === 'send' && tx.from && tx.amount.amount === amount && isNew(tx),
    );
    if (!found) return false;
    // An earlier try may have kept it already, and the exchange have sold the coins since.
    const isSale = (tx: CoinbaseTx) =>
      tx.type === 'sell' &&
      Math.abs(Number(tx.amount.amount)) === Number(amount) &&
      Date.parse(tx.created_at ?? '') >= Date.parse(found.created_at ?? '');
    if (!this.earlier && txs.some(isSale)) return true;
    this.logger.debug('Transaction found!');
    this.logger.debug('Saving transaction to process later...');
    const tx: CoinbaseTx = {
      ...found,
      payment_method: this.selectedPaymentMethodId(),
      status: 'pending',
      price_sensitivity: this.selectedPriceSensitivity(),
      sell_price_amount: price.data?.amount ?? '',
      sell_price_currency: price.data?.currency ?? 'USD',
      description: `${this.app.info.nameCase} Wallet: ${this.wallet!.name}`,
    };
    await ask((cb) => this.coinbase.savePendingTransaction(tx, undefined, cb));
    return true;
  }
}
