import { Injectable, inject } from '@angular/core';
import type { CoinCode, HistoryEntry, Txp } from 'wallet-client';
import { coinCodes, coins } from 'wallet-client/coins';
import { toCoins, toUnits } from '../../models/amounts';
import { movePoint, toNumber } from '../../models/decimals';
import type { WithTexts } from '../../models/wallet';
import { ConfigProvider } from '../config/config.provider';
import { FilterProvider } from '../filter/filter.provider';
import { Logger } from '../logger/logger';
import { RateProvider } from '../rate/rate.provider';
import { TwcProvider } from '../twc/twc.provider';

/** A number, or the text of one: amounts of ETH have more digits than a number holds. */
type Amount = number | string;

export interface ParsedAmount {
  /** In coins, with all decimals, or empty if it can't be read. Fiat money stays as it was given. */
  amount: Amount;
  /** The coin in upper case, or the fiat currency. */
  currency: string;
  alternativeIsoCode: string;
  /** In base units. NaN if the amount can't be read. */
  amountSat: number;
  /** What was given, with its unit. */
  amountUnitStr: string;
}

/** Proposals and history entries differ in some of the fields that are read here. */
type AnyTx = WithTexts<Txp | HistoryEntry> &
  Partial<Pick<Txp, 'fee'> & Pick<HistoryEntry, 'action' | 'fees' | 'addressTo'>>;

type Shown<Tx> = Tx extends Txp | HistoryEntry ? WithTexts<Tx> : Tx;

const COIN_UNITS = coinCodes.map((code) => code.toUpperCase());

/** Writes and reads amounts. Where nothing else is said, they count base units. */
@Injectable({ providedIn: 'root' })
export class TxFormatProvider {
  private readonly config = inject(ConfigProvider);
  private readonly filter = inject(FilterProvider);
  private readonly rate = inject(RateProvider);
  private readonly twc = inject(TwcProvider);

  constructor() {
    inject(Logger).debug('TxFormatProvider initialized');
  }

  /** In coins: "1,234.50", or with all decimals. */
  formatAmount(coin: CoinCode, amount: Amount | bigint, fullPrecision?: boolean): string;
  /** The amount itself. */
  formatAmount<T extends Amount>(coin: 'sat', amount: T): T;
  formatAmount(coin: CoinCode | 'sat', amount: Amount | bigint, fullPrecision = false): unknown {
    if (coin === 'sat') return amount;
    return this.twc.getUtils().formatAmount(amount, coin, { fullPrecision });
  }

  /** "0.15 BTC", or nothing if the amount isn't a number. */
  formatAmountStr(coin: CoinCode, amount?: Amount): string | undefined {
    const units = movePoint(amount, 0);
    if (units === undefined) return undefined;
    return `${this.formatAmount(coin, units)} ${coin.toUpperCase()}`;
  }

  /** "1234.50". Null without a rate and for an amount of 0, nothing if it isn't a number. */
  toFiat(coin: CoinCode, amount: Amount, isoCode: string): Promise<string | null | undefined> {
    const units = toNumber(amount);
    if (Number.isNaN(units)) return Promise.resolve(undefined);
    const value = this.rate.toFiat(units, isoCode, coin);
    return Promise.resolve(value ? value.toFixed(2) : null);
  }

  formatToUSD(coin: CoinCode, amount: Amount): Promise<string | null | undefined> {
    return this.toFiat(coin, amount, 'USD');
  }

  /**
   * The value in the currency that the user has chosen: "1,234.50 USD". Null while there is no rate,
   * nothing if the amount isn't a number.
   */
  formatAlternativeStr(coin: CoinCode, amount?: Amount): string | null | undefined {
    const units = toNumber(amount);
    if (Number.isNaN(units)) return undefined;
    const { alternativeIsoCode } = this.config.get().wallet.settings;
    const value = this.rate.toFiat(units, alternativeIsoCode, coin);
    const text = this.filter.formatFiatAmount(value?.toFixed(2));
    return text ? `${text} ${alternativeIsoCode}` : null;
  }

  /** Completes a history entry or a proposal with what is shown of it. May be repeated. */
  processTx<Tx extends Txp | HistoryEntry | undefined>(coin: CoinCode, entry: Tx): Shown<Tx> {
    const tx = entry as AnyTx | undefined;
    if (tx) this.addTexts(coin, tx);
    return entry as Shown<Tx>;
  }

  /**
   * Reads an amount that a person has typed or a service has sent. The currency tells what it
   * counts: coins, whatever coin it names, base units (`sat`), or fiat money, which fails without
   * the rates of the coin.
   */
  parseAmount(
    coin: CoinCode,
    amount: Amount,
    currency: string,
    onlyIntegers = false,
  ): ParsedAmount {
    const { alternativeIsoCode } = this.config.get().wallet.settings;
    const isCoin = COIN_UNITS.includes(currency);
    const parsed =
      isCoin || currency === 'sat'
        ? this.parseUnits(coin, amount, isCoin)
        : this.parseFiat(coin, amount, currency, onlyIntegers);
    return { ...parsed, alternativeIsoCode };
  }

  /** The amount in coins. */
  satToUnit(amount: Amount, coin: CoinCode): number {
    return Number(toCoins(amount, coin).toFixed(coins[coin].shownDigits));
  }

  /** The exact opposite, also for more digits than a number holds. Nothing if it isn't a number. */
  unitToSat(amount: Amount, coin: CoinCode): bigint | undefined {
    return toUnits(amount, coin);
  }

  /** Takes either form of a Bitcoin Cash address. */
  toCashAddress(address: string, withPrefix = false): string {
    return this.readCashAddress(address).toCashAddress(!withPrefix);
  }

  toLegacyAddress(address: string): string {
    return this.readCashAddress(address).toLegacyAddress();
  }

  private addTexts(coin: CoinCode, tx: AnyTx): void {
    this.processOutputs(coin, tx);

    tx.amountStr = this.formatAmountStr(coin, tx.amount);
    tx.alternativeAmountStr = this.formatAlternativeStr(coin, tx.amount);
    const fee = tx.fee || tx.fees;
    tx.feeStr = fee ? this.formatAmountStr(coin, fee) : 'N/A';
    if (tx.amountStr) {
      [tx.amountValueStr, tx.amountUnitStr] = tx.amountStr.split(' ');
      // Fees of Ethereum don't go by the size.
      if (fee && tx.size && coin !== 'eth') {
        tx.feeRate = `${Math.round(fee / tx.size)} sat/byte`;
      }
    }
    if (tx.addressTo) tx.addressTo = this.toShownAddress(coin, tx.addressTo);
  }

  private processOutputs(coin: CoinCode, tx: AnyTx): void {
    // Some services leave the outputs out.
    const outputs = tx.outputs as AnyTx['outputs'] | undefined;
    if (!outputs) {
      tx.outputs = [{ address: tx.toAddress, amount: tx.amount }] as AnyTx['outputs'];
      return;
    }
    if (!outputs.length) return;

    if (tx.action !== 'received') {
      if (outputs.length > 1) {
        tx.recipientCount = outputs.length;
        tx.hasMultiplesOutputs = true;
      }
      for (const output of outputs) {
        output.amountStr = this.formatAmountStr(coin, output.amount);
        output.alternativeAmountStr = this.formatAlternativeStr(coin, output.amount);
      }
      tx.amount = outputs.reduce((sum, { amount }) => sum + amount, 0);
    }
    // An output that was made above has no address.
    if (outputs[0].toAddress) tx.toAddress = this.toShownAddress(coin, outputs[0].toAddress);
  }

  private toShownAddress(coin: CoinCode, address: string): string {
    if (coin !== 'bch') return address;
    try {
      return this.toCashAddress(address);
    } catch {
      return address; // Of an output that pays no address.
    }
  }

  private readCashAddress(address: string) {
    const { Address } = this.twc.getTavrinCash();
    if (Address.isValid(address)) return new Address(address);
    const legacy = new (this.twc.getTavrin().Address)(address);
    return Address.fromObject(legacy.toObject());
  }

  private parseUnits(coin: CoinCode, amount: Amount, isCoin: boolean) {
    const units = isCoin ? this.unitToSat(amount, coin) : movePoint(amount, 0);
    const amountSat = isCoin ? Number(units ?? NaN) : toNumber(amount);
    // From the exact units, as the number may have lost digits.
    const coins = units === undefined ? '' : this.formatAmount(coin, units, true);
    return {
      amount: coins.replaceAll(',', ''),
      currency: coin.toUpperCase(),
      amountSat,
      amountUnitStr: this.formatAmountStr(coin, amountSat) ?? '',
    };
  }

  private parseFiat(coin: CoinCode, amount: Amount, currency: string, onlyIntegers: boolean) {
    const units = this.rate.fromFiat(toNumber(amount), currency, coin);
    if (units === null) throw new Error(`The rates of ${coin.toUpperCase()} are not loaded`);
    const shown = onlyIntegers ? Math.round(toNumber(amount)) : amount;
    return {
      amount,
      currency,
      amountSat: Math.round(units),
      amountUnitStr: `${this.filter.formatFiatAmount(shown)} ${currency}`,
    };
  }
}
