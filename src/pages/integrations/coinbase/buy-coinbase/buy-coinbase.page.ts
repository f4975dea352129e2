import { Component, inject } from '@angular/core';
import { plainCoins } from '../../../../models/amounts';
import { wait } from '../../../../models/wait';
import type { Wallet } from '../../../../models/wallet';
import type { CoinbaseLink } from '../../../../providers/coinbase/coinbase.provider';
import type { SaveOptions } from '../../../../providers/coinbase/pending-operations';
import {
  type Answer,
  type CoinbaseTx,
  type Money,
  type Trade,
  ask,
} from '../../../../providers/coinbase/records';
import { WalletProvider } from '../../../../providers/wallet/wallet.provider';
import { ACCOUNT_CHANGED, TRADE_IMPORTS, TradePage, textOf } from '../trade-page';

/** Milliseconds until the exchange is asked for the transaction of a buy, and asked again. */
const PAUSE = 10_000;
const MOST_TRIES = 30;
/** How many of these requests may fail. */
const MOST_FAILURES = 5;

const STAYS = 'Your purchase was placed. The bitcoin will stay in your Coinbase account.';

/** Buys bitcoin at the exchange, which sends them to a wallet once they are paid for. */
@Component({
  selector: 'page-buy-coinbase',
  imports: TRADE_IMPORTS,
  templateUrl: '../trade.page.html',
})
export class BuyCoinbasePage extends TradePage {
  override readonly kind = 'buy';
  protected override readonly noWallet = 'No wallets available';
  protected override readonly texts = {
    action: 'Buying',
    wallet: 'Receive in',
    method: 'Payment Method',
    total: 'Total to pay',
    confirm: 'Confirm purchase',
  };
  protected override readonly choices = ['method', 'wallet'] as const;

  private readonly walletProvider = inject(WalletProvider);
  /** Bitcoin from the first choice of a wallet on, so that the fee is checked on what is bought. */
  private bitcoin?: string;

  constructor() {
    super();
    this.logger.info('Loaded: BuyCoinbasePage');
  }

  protected override findWallets(): Wallet[] {
    const network = this.coinbase.getNetwork();
    return this.profile.getWallets({ onlyComplete: true, network, coin: this.coin() });
  }

  onWalletSelect(wallet: Wallet): void {
    void this.prepare(wallet).catch((error) => this.showErrorAndBack(error));
  }

  private async prepare(wallet: Wallet): Promise<void> {
    this.payer.wallet.set(wallet);
    const { amountSat, amountUnitStr } = this.txFormat.parseAmount(
      this.coin(),
      this.bitcoin ?? this.amount(),
      this.bitcoin ? 'BTC' : this.currency(),
    );
    const bitcoin = plainCoins(amountSat, 'btc');
    this.bitcoin = bitcoin;
    this.amountUnitStr.set(amountUnitStr);
    this.onGoingProcess.set('calculatingFee');
    await ask((cb) => this.coinbase.checkEnoughFundsForFee(bitcoin, cb));
    this.onGoingProcess.clear();
    await this.processPaymentInfo();
  }

  protected override order() {
    return { amount: this.bitcoin!, currency: 'BTC' };
  }

  protected override costOf({ total }: Trade): Money {
    return total;
  }

  protected override loadPrice(accessToken: string): void {
    const currency = this.coinbase.getAvailableCurrency();
    this.coinbase.api.buyPrice(accessToken, currency, (error, answer) => {
      if (!error) this.price.set(answer?.data);
    });
  }

  protected override feeRow(type: string, amount: Money) {
    return { label: `${type.charAt(0).toUpperCase()}${type.slice(1)} fee`, amount: textOf(amount) };
  }

  override confirm(): Promise<void> {
    return this.buyConfirm();
  }

  buyConfirm(): Promise<void> {
    const question = `Buy bitcoin for ${this.amountUnitStr()}`;
    return this.approve(question, 'buyingBitcoin', async () => {
      const { logouts } = this.coinbase;
      // Fails for a wallet that must not be used yet, before any money is taken.
      const toAddr = await this.walletProvider.getAddress(this.wallet!, false);
      const link = await this.link();
      await this.requirePrice(link);
      const earlierIds = await this.listIds(link);
      // Another account may be linked by now, which has no such purchase.
      const requireAccount = (text: string) => {
        if (logouts !== this.coinbase.logouts) throw new Error(text);
      };
      requireAccount(ACCOUNT_CHANGED);
      const order = await this.keepOrder(toAddr, earlierIds);
      const placed = await this.place(link, order);
      requireAccount(STAYS);
      await this.save({ ...order, id: placed.id!, earlierIds: undefined }, { replaces: order.id });
      await this._processBuyOrder(placed, link);
      requireAccount(STAYS);
      await this.finish(
        'Bought',
        'Bitcoin purchase completed. Coinbase has queued the transfer to your selected wallet',
      );
    });
  }

  private async place(link: CoinbaseLink, order: CoinbaseTx): Promise<Trade> {
    const answer = await this.trade(link, { commit: true }).catch(async (error: unknown) => {
      // Only what the exchange itself refuses is certainly not bought.
      if (!this.coinbase.api.isRefusal(error)) return;
      await this.save(order, { remove: true });
      throw error;
    });
    if (answer?.data?.id) return answer.data;
    throw new Error(
      'Coinbase gave no answer, and may have placed your purchase. If so, the bitcoin will go on to your wallet. Please look at your Coinbase account before you try again.',
    );
  }

  /** From here on the purchase goes on by itself, even if the app ends or hears no answer. */
  private async keepOrder(toAddr: string, earlierIds: string[]): Promise<CoinbaseTx> {
    this.logger.debug('Saving transaction to process later...');
    const now = new Date().toISOString();
    const order: CoinbaseTx = {
      id: `purchase ${now}`,
      type: 'buy',
      status: 'pending',
      amount: { amount: this.bitcoin!, currency: 'BTC' },
      created_at: now,
      isOrder: true,
      earlierIds,
      toAddr,
    };
    await ask((cb) => this.coinbase.savePendingTransaction(order, {}, cb));
    return order;
  }

  /** A failure is logged. What was kept before still leads to the purchase. */
  private async save(order: CoinbaseTx, options: SaveOptions): Promise<void> {
    await ask((cb) => this.coinbase.savePendingTransaction(order, options, cb)).catch(
      () => undefined,
    );
  }

  /** Ends once the exchange has made the transaction of a buy, which it does a little later. */
  private async _processBuyOrder(placed: Trade, link: CoinbaseLink): Promise<void> {
    const { accessToken, accountId } = link;
    for (let tries = 0, failures = 0; tries < MOST_TRIES && failures < MOST_FAILURES; tries++) {
      await wait(PAUSE);
      try {
        const { data } = await ask<Answer<Trade>>((cb) =>
          this.coinbase.api.getBuyOrder(accessToken, accountId, placed.id!, cb),
        );
        if (data.transaction?.id) return;
      } catch (error) {
        this.logger.warn('No answer:', this.coinbase.api.getErrorsAsString(error));
        failures++;
      }
    }
    throw new Error(
      'Coinbase is still working on your purchase. The bitcoin will go on to your wallet later.',
    );
  }
}
