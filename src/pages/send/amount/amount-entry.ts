import { computed, inject, signal } from '@angular/core';
import type { CoinCode } from 'wallet-client';
import { ViewStore } from '../../../platform/view-store/view-store';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { FilterProvider } from '../../../providers/filter/filter.provider';
import { Logger } from '../../../providers/logger/logger';
import { RateProvider } from '../../../providers/rate/rate.provider';
import { TxFormatProvider } from '../../../providers/tx-format/tx-format.provider';
import type { NextPage } from '../payment';
import { evaluate } from './evaluate';

/** What an amount can be typed in: a coin, or the money of a state. */
interface Unit {
  /** The code of the coin or of the currency. */
  id: string;
  shortName: string;
  isFiat: boolean;
}

/** Digits and points beyond it are ignored. */
const LENGTH_EXPRESSION_LIMIT = 19;

/** A calculation whose result is shown. */
const CALCULATION = /^\.?\d+(\.\d+)?([-+*/]\d?\.?\d+)+$/;

/** What may be typed. Each may change while the page is there. */
interface Wishes {
  /** One coin, or several with commas between. */
  coin(): string | undefined;
  /** The money of a state that is typed at first. */
  currency(): string | undefined;
  /** Nothing but `currency`, or else the coin, can be typed. */
  fixedUnit(): boolean | undefined;
  onlyIntegers(): boolean | undefined;
  nextPage(): NextPage | undefined;
}

/** What is typed on the amount page, in which unit, and what it is worth in another. */
export class AmountEntry {
  private readonly logger = inject(Logger);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly txFormat = inject(TxFormatProvider);
  private readonly config = inject(ConfigProvider);
  private readonly filter = inject(FilterProvider);
  private readonly rate = inject(RateProvider);
  private readonly viewStore = inject(ViewStore);

  /** The coins, and the one currency behind them. */
  private availableUnits: Unit[] = [];
  private readonly unitIndex = signal(0);
  private readonly altUnitIndex = signal(0);
  readonly unit = computed(() => this.availableUnits[this.unitIndex()]);
  /** The currency while a coin is typed, and a coin while the currency is. */
  readonly alternativeUnit = computed(() => this.availableUnits[this.altUnitIndex()]);
  readonly currentCoin = computed(
    () => (this.unit().isFiat ? this.alternativeUnit() : this.unit()).id as CoinCode,
  );

  readonly expression = signal('');
  /** An operator at the end still waits for its number. */
  private readonly complete = computed(() => this.expression().replace(/[-+*/]$/, ''));
  /** Nothing if it can't be told what is meant. */
  private readonly result = computed(() =>
    this.complete() ? evaluate(this.complete(), this.unit().isFiat) : 0,
  );
  readonly isUnclear = computed(() => this.result() === undefined);
  /** In the unit that is typed. */
  readonly value = computed(() => this.result() ?? 0);
  /** In base units. */
  readonly amountSat = computed(() => {
    const coin = this.currentCoin();
    const value = this.value();
    const units = this.unit().isFiat
      ? this.txFormat.unitToSat(this.fromFiat(value), coin)
      : // Exactly what was typed. Only a calculation has lost digits, and gets rid of 0.30000000000000004.
        (this.txFormat.unitToSat(this.complete(), coin) ??
        this.txFormat.unitToSat(value.toPrecision(15), coin));
    return units ?? 0n;
  });

  readonly allowSend = computed(() => {
    const value = this.value();
    if (value <= 0 || (this.wishes.onlyIntegers() && !Number.isInteger(value))) return false;
    const { isFiat } = this.unit();
    if (isFiat && !this.fromFiat(value)) return false;
    const fiatValue = isFiat ? value : this.toFiat(value);
    return (
      this.wishes.nextPage() !== 'QuenroCardTopUpPage' || fiatValue === undefined || fiatValue >= 1
    );
  });

  /** Empty unless something is worked out. */
  readonly globalResult = computed(() => {
    if (this.isUnclear() || !CALCULATION.test(this.complete())) return '';
    return `= ${this.unit().isFiat ? this.filter.formatFiatAmount(this.value()) : this.formatCoins()}`;
  });

  readonly alternativeAmount = computed(() => {
    const value = this.value();
    if (!this.unit().isFiat) {
      const worth = value && this.toFiat(value);
      return worth === undefined ? 'N/A' : this.filter.formatFiatAmount(worth) || '0.00';
    }
    if (!value) return '0';
    return this.fromFiat(value) ? this.formatCoins() : 'N/A';
  });

  constructor(private readonly wishes: Wishes) {}

  /** Puts the unit first that the user likes to type. */
  async applyPreference(): Promise<void> {
    const prefersCoin = await this.viewStore.get<boolean>('FiatConverter');
    // Of several coins, the user first has to choose one.
    if (prefersCoin || this.wishes.fixedUnit() || this.availableUnits.length !== 2) return;
    // Someone who types fast has begun already: the digits stay.
    const typed = this.expression();
    this.selectUnit(1);
    this.expression.set(typed);
  }

  /** Goes on to the next unit, and asks once what the user likes to type. */
  async changeUnit(): Promise<void> {
    this.selectUnit((this.unitIndex() + 1) % this.availableUnits.length);
    const notice = await this.viewStore.get<string>('FiatConverterNotice');
    if (notice !== 'false') this.showConvertNotice();
  }

  pushDigit(digit: string): void {
    if (this.expression().length >= LENGTH_EXPRESSION_LIMIT) return;
    this.expression.update((text) => (text + digit).replace('..', '.'));
  }

  removeDigit(): void {
    this.expression.update((text) => text.slice(0, -1));
  }

  /** Takes the place of an operator that was typed last. */
  pushOperator(operator: string): void {
    if (this.expression()) this.expression.set(this.complete() + operator);
  }

  /** What coins are worth. Nothing without a rate. */
  toFiat(coins: number): number | undefined {
    const rate = this.rate.getRate(this.fiatCode, this.currentCoin());
    return rate ? Number((coins * rate).toFixed(2)) : undefined;
  }

  /** How many coins a value buys. None without a rate. */
  private fromFiat(value: number): number {
    const coin = this.currentCoin();
    const units = this.rate.fromFiat(value, this.fiatCode, coin);
    return Number.isFinite(units) ? this.txFormat.satToUnit(units!, coin) : 0;
  }

  private get fiatCode(): string {
    return this.availableUnits.at(-1)!.id;
  }

  private formatCoins(): string {
    return this.txFormat.formatAmount(this.currentCoin(), this.amountSat(), true);
  }

  /** @param walletCoin of the wallet that pays, if that is known: nothing else can be typed then. */
  setAvailableUnits(walletCoin?: CoinCode): void {
    const all = Object.entries(this.config.getCoinOpts())
      .map(([id, { unitName }]) => ({ id, shortName: unitName, isFiat: false }))
      .filter(({ id }) => !walletCoin || id === walletCoin);
    const wanted = this.wishes.coin()?.split(',') ?? [];
    const coins = wanted.flatMap((code) => all.find(({ id }) => id === code) ?? []);
    if (coins.length < wanted.length) {
      this.logger.warn(`Could not find desired coin:${this.wishes.coin()}`);
    }
    const { alternativeIsoCode } = this.config.get().wallet.settings;
    const fiatCode = this.wishes.currency() || alternativeIsoCode || 'USD';
    this.availableUnits = [
      ...(coins.length ? coins : all),
      { id: fiatCode, shortName: fiatCode, isFiat: true },
    ];
    this.selectUnit(this.wishes.currency() ? this.availableUnits.length - 1 : 0);
  }

  /** What was typed in another unit is gone. */
  private selectUnit(index: number): void {
    const fiatIndex = this.availableUnits.length - 1;
    this.unitIndex.set(index);
    this.altUnitIndex.set(index === fiatIndex ? 0 : fiatIndex);
    this.expression.set('');
  }

  private showConvertNotice(): void {
    const sheet = this.sheets.createInfoSheet('convert-to-fiat-notice');
    sheet.onDidDismiss((prefersCoin = false) => {
      void this.viewStore.set('FiatConverter', prefersCoin);
      void this.viewStore.set('FiatConverterNotice', 'false');
      if (!prefersCoin) this.selectUnit(this.availableUnits.length - 1);
    });
    void sheet.present();
  }
}
