import { Component, inject } from '@angular/core';
import { UnsettledPayment } from '../../../../models/unsettled-payment';
import { wait } from '../../../../models/wait';
import type { Wallet } from '../../../../models/wallet';
import { AppProvider } from '../../../../providers/app/app.provider';
import {
  type Answer,
  type CoinbaseTx,
  type Money,
  ask,
} from '../../../../providers/coinbase/records';
import { TRADE_IMPORTS, TradePage, textOf } from '../trade-page';

/** Milliseconds from one look for the coins at the exchange to the next. */
const PAUSE = 8000;
const MOST_TRIES = 5;
/** Looks that got no answer. */
const MOST_FAILURES = 10;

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
  /** Bitcoin on their way to the exchange. */
  private sent = '';
  /** Why they were not sent, or may not have been. */
  private failure: unknown;

  constructor() {
    super();
    this.logger.info('Loaded: SellCoinbasePage');
    this.selectedPriceSensitivity.set(this.coinbase.selectedPriceSensitivity);
  }

  protected override findWallets(): Wallet[] {
    return this.profileProvider.getWallets({
      m: 1,
      onlyComplete: true,
      network: this.coinbase.getNetwork(),
      hasFunds: true,
      coin: this.coin(),
    });
  }

  onWalletSelect(wallet: Wallet): void {
    this.wallet = wallet;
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

  protected override loadPrice(accessToken: string): void {
    const currency = this.coinbase.getAvailableCurrency();
    this.coinbase.sellPrice(accessToken, currency, (error, answer) => {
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
      // Sent before, though the app has not heard of it.
      if (await this.wasPaid()) return;
      const wallet = this.wallet!;
      if (!wallet.canSign) throw new Error('No signing proposal: No private key');
      const txp = await this.createTx(wallet);
      this.logger.debug('Transaction created.');
      this.sent = (Number(txp.amount) / 1e8).toFixed(8);
      if (await this.publishAndSign(txp, wallet)) return;
      const { failure, lastAttempt } = this;
      if (!(failure instanceof UnsettledPayment)) throw failure as Error;
      // If it was sent, the exchange has it.
      await this.openFinishModal().catch(() => {
        this.lastAttempt = lastAttempt;
        throw failure;
      });
    });
  }

  override showErrorInfoSheet(error: unknown): void {
    this.failure = error;
  }

  private async createTx(wallet: Wallet) {
    const { accessToken, accountId } = await this.link();
    const name = `Received from ${this.app.info.nameCase}`;
    const { data } = await ask<Answer<{ address: string }>>((cb) =>
      this.coinbase.createAddress(accessToken, accountId, { name }, cb),
    );
    const toAddress = data.address;
    const amount = Math.round(Number(this.quote()!.amount.amount) * 1e8);
    const message = this.memoFor(wallet, 'Sell bitcoin (Coinbase)');
    const { spendUnconfirmed, settings } = this.config.get().wallet;
    return this.walletProvider.createTx(wallet, {
      outputs: [{ toAddress, amount, message }],
      message,
      payProUrl: '',
      excludeUnconfirmedUtxos: !spendUnconfirmed,
      feeLevel: settings.feeLevel || 'normal',
    });
  }

  /** The coins are sent. What is left is to find them at the exchange, and have them sold. */
  protected override async openFinishModal(): Promise<void> {
    this.onGoingProcess.clear();
    this.logger.debug('Transaction broadcasted. Wait for Coinbase confirmation...');
    if (!(await this.checkTransaction())) {
      // They are there all the same: the next sale is another one.
      this.lastAttempt = undefined;
      throw new Error('No transaction found');
    }
    await this.finish(
      'Funds sent to Coinbase Account',
      'The transaction is not yet confirmed, and will show as "Pending" in your Activity. The bitcoin sale will be completed automatically once it is confirmed by Coinbase',
    );
  }

  private async checkTransaction(): Promise<boolean> {
    for (let tries = 1, failures = 0; tries <= MOST_TRIES && failures < MOST_FAILURES;) {
      this.logger.warn(`Check if transaction has been received by Coinbase. Try ${tries}/5`);
      const pause = wait(PAUSE);
      try {
        if (await this.findAndSave()) return true;
        this.logger.warn('Transaction not found in Coinbase. Will try 5 times...');
        tries++;
      } catch (error) {
        this.logger.error('No answer:', this.coinbase.getErrorsAsString(error));
        failures++;
      }
      await pause;
    }
    return false;
  }

  /** Keeps what is chosen now: the exchange sells by it later. */
  private async findAndSave(): Promise<boolean> {
    const { accessToken, accountId } = await this.link();
    const price = await ask<Partial<Answer<Money>>>((cb) =>
      this.coinbase.sellPrice(accessToken, 'USD', cb),
    );
    const { data } = await ask<Answer<CoinbaseTx[]>>((cb) =>
      this.coinbase.getTransactions(accessToken, accountId, cb),
    );
    const found = data.find(
      ({ type, from, amount }) => type === 'send' && from && amount.amount === this.sent,
    );
    if (!found) return false;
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
