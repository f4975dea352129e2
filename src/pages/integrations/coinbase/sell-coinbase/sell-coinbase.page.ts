import { Component, inject } from '@angular/core';
import type { Txp } from 'wallet-client';
import { plainCoins, toUnits } from '../../../../models/amounts';
import { UnsettledPayment } from '../../../../models/unsettled-payment';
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
import { FeeProvider } from '../../../../providers/fee/fee.provider';
import { type PaymentEnd, Payments } from '../../../../providers/payments/payments.provider';
import { type Price, Worth } from '../../../../providers/payments/worth';
import { WalletProvider } from '../../../../providers/wallet/wallet.provider';
import { memoFor } from '../../../payment/invoice-payment';
import { isHighFee } from '../../../payment/miner-fee';
import { ACCOUNT_CHANGED, TRADE_IMPORTS, TradePage, textOf } from '../trade-page';

/** Milliseconds from one look for the coins at the exchange to the next. */
const PAUSE = 8000;
const MOST_TRIES = 5;

const SOLD = {
  finishText: 'Funds sent to Coinbase Account',
  finishComment:
    'The transaction is not yet confirmed, and will show as "Pending" in your Activity. The bitcoin sale will be completed automatically once it is confirmed by Coinbase',
};

interface Sale {
  /** The proposal that sends the coins. */
  txpId: string;
  /** Has the exchange sell the coins, once it has them. */
  order: CoinbaseTx;
  link: CoinbaseLink;
  /** When it was ordered. */
  logouts: number;
}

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
  private readonly fees = inject(FeeProvider);
  private readonly payments = inject(Payments);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly walletProvider = inject(WalletProvider);
  private readonly worth = inject(Worth);

  /** Absent until a payment is ready for it. */
  private sale?: Sale;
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
      const earlierId = await this.payments.earlierIdOf(this.purpose());
      const payment = await this.pay(this.wallet!, this.toSend!, earlierId);
      this.onGoingProcess.clear();
      if (payment.end === 'not made') await this.forgetSales(earlierId);
      // Whatever the wallet service tells: if the coins were sent, the exchange has them.
      if (payment.end !== 'made' && !(await this.hasArrived(payment.reason))) throw payment.reason;
      const isEarlier = payment.end === 'made' && payment.isEarlier;
      const { finishText, finishComment } = isEarlier
        ? this.paymentFinish.textsOfEarlier(payment.txp)
        : SOLD;
      await this.finish(finishText, finishComment, this.purpose());
    });
  }

  /** One sale of an account at a time: nobody means to sell twice by trying again. */
  private purpose(): string {
    return `sale at the exchange ${this.deposit!.accountId}`;
  }

  private pay(wallet: Wallet, shown: Txp, earlierId?: string): Promise<PaymentEnd> {
    return this.payments.make({
      wallet,
      purpose: this.purpose(),
      price: this.typed(),
      needsKey: true,
      create: async () => {
        const link = await this.link();
        if (link.accountId !== this.deposit!.accountId) throw new Error(ACCOUNT_CHANGED);
        await this.requirePrice(link);
        const txp = await this.createTx(wallet, shown.amount, false);
        this.logger.debug('Transaction created.');
        if (txp.fee > shown.fee) {
          this.show(txp);
          throw new Error('The miner fee has risen. Please check the payment and try again.');
        }
        await this.forgetSales(earlierId);
        this.sale = await this.orderSale(wallet, txp, link);
        return txp;
      },
      keep: () => this.keepSale(),
      fits: ({ id, amount, fee }) => this.isKept(id) && amount === shown.amount && fee <= shown.fee,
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
    return this.walletProvider.createTx(wallet, {
      outputs: [{ toAddress, amount, message }],
      message,
      payProUrl: '',
      excludeUnconfirmedUtxos: !this.config.get().wallet.spendUnconfirmed,
      feeLevel: this.fees.getCurrentFeeLevel(),
      dryRun,
    });
  }

  // The sale

  private async orderSale(wallet: Wallet, { id, amount }: Txp, link: CoinbaseLink): Promise<Sale> {
    const { logouts } = this.coinbase;
    const { data: price } = await ask<Answer<Money>>((cb) =>
      this.coinbase.api.sellPrice(link.accessToken, 'USD', cb),
    );
    const bitcoin = plainCoins(amount, 'btc');
    const order: CoinbaseTx = {
      id: saleOf(id),
      type: 'send',
      status: 'pending',
      amount: { amount: bitcoin, currency: 'BTC' },
      created_at: new Date().toISOString(),
      description: `${this.app.info.nameCase} Wallet: ${wallet.name}`,
      from: {},
      isOrder: true,
      payment_method: this.selectedPaymentMethodId(),
      price_sensitivity: this.selectedPriceSensitivity(),
      sell_price_amount: price.amount,
      sell_price_currency: price.currency,
    };
    return { txpId: id, order, link, logouts };
  }

  /** From here on the coins are sold once the exchange has them, even if the app ends. */
  private async keepSale(): Promise<void> {
    const { order, link, logouts } = this.sale!;
    // Listed only now: others may have arrived while the password was typed.
    order.earlierIds = await this.listIds(link);
    if (logouts !== this.coinbase.logouts) throw new Error(ACCOUNT_CHANGED);
    this.logger.debug('Saving transaction to process later...');
    await ask((cb) => this.coinbase.savePendingTransaction(order, {}, cb));
  }

  /** Whether the coins of an earlier try would be sold as the user wants it now. */
  private isKept(txpId: string): boolean {
    const { order, logouts } = this.sale ?? {};
    return (
      order?.id === saleOf(txpId) &&
      logouts === this.coinbase.logouts &&
      order.payment_method === this.selectedPaymentMethodId() &&
      order.price_sensitivity === this.selectedPriceSensitivity()
    );
  }

  /**
   * Removes the sales whose coins were taken back. Those of others may be on their way. A failure is
   * logged, and leaves a sale in the list whose coins never come.
   */
  private async forgetSales(earlierId?: string): Promise<void> {
    const ids = [this.sale?.txpId, earlierId].filter((id) => id && this.payments.wasTakenBack(id));
    this.sale = undefined;
    for (const id of ids) {
      const order = { id: saleOf(id!) } as CoinbaseTx;
      await ask((cb) => this.coinbase.savePendingTransaction(order, { remove: true }, cb)).catch(
        () => undefined,
      );
    }
  }

  /** @param reason why the payment has not ended well. Only some leave a doubt. */
  private async hasArrived(reason: unknown): Promise<boolean> {
    const { sale } = this;
    if (!sale || !(reason instanceof UnsettledPayment)) return false;
    for (let tries = 1; tries <= MOST_TRIES; tries++) {
      this.logger.warn(`Check if transaction has been received by Coinbase. Try ${tries}/5`);
      const pause = wait(PAUSE);
      const isFound = await this.coinbase.hasCoinsOf(sale.order);
      // Another account may be linked by now, which has no such sale.
      if (sale.logouts !== this.coinbase.logouts) return false;
      if (isFound) return true;
      await pause;
    }
    return false;
  }
}

/** The id of a sale, by that of the proposal which sends its coins. */
function saleOf(txpId: string): string {
  return `sale ${txpId}`;
}
