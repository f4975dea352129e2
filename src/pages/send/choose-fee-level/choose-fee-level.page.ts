/*
 * Asks the fee provider for the levels of the coin, and computes the rest from a few signals: the
 * chosen level, the fetched levels and the typed text. `ngOnInit` takes over what the payment has,
 * `loadLevels` then brings the levels, and the computed values turn both into warnings and into
 * `canApply`. `ok` closes through the overlay with an answer, `cancel` and a failure without one.
 * Rates come in and go out in base units, while people see and type sat/byte or Gwei.
 */
import { Component, OnInit, computed, inject, input, signal } from '@angular/core';
import {
  IonBadge,
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonInput,
  IonItem,
  IonLabel,
  IonList,
  IonSelect,
  IonSelectOption,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import type { CoinCode, FeeLevel, NetworkName } from 'wallet-client';
import { BarCloseButton } from '../../../components/bar-close-button/bar-close-button.component';
import { movePoint, plainAmount } from '../../../models/decimals';
import { UNCLEAR_AMOUNT, readNumber, toClearText } from '../../../models/typed-number';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { DateFormat } from '../../../platform/date-format/date-format';
import { ErrorSheetProvider } from '../../../providers/error-sheet/error-sheet.provider';
import { FeeProvider } from '../../../providers/fee/fee.provider';
import { Logger } from '../../../providers/logger/logger';
import { Overlay } from '../../../providers/overlay/overlay';
import { ReplaceParametersProvider } from '../../../providers/replace-parameters/replace-parameters.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { UTXO_COINS } from '../../../providers/wallet/coins';

/** How many times the urgent rate a typed one may reach. */
const FEE_MULTIPLIER = 10;

/**
 * What people count rates in: 10^`digits` of what the wallet service counts in. `blockTime` is in
 * minutes.
 */
const SATOSHIS = { feeUnit: 'sat/byte', digits: 3, blockTime: 10 };
/**
 * With 9 digits a typed 25 is 25000000000 in the answer, and five blocks of 0.2 make one minute.
 */
const GWEI = { feeUnit: 'Gwei', digits: 9, blockTime: 0.2 };

/**
 * What `ok` hands back. `cancel` and a failure close the page with no such object.
 */
export interface ChosenFee {
  newFeeLevel: string;
  /** With `custom`: base units for 1000 bytes, or the gas price, in digits. */
  customFeePerKB: string | null;
}

/** Lets the user choose how much a payment costs and how soon it gets through, or type the rate. */
@Component({
  selector: 'page-choose-fee-level',
  imports: [
    BarCloseButton,
    IonBadge,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonInput,
    IonItem,
    IonLabel,
    IonList,
    IonSelect,
    IonSelectOption,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: './choose-fee-level.page.html',
})
export class ChooseFeeLevelPage implements OnInit {
  readonly network = input.required<NetworkName>();
  readonly coin = input.required<CoinCode>();
  readonly feeLevel = input<string>();
  /** Of a payment that has a typed rate: that rate, as in the answer. */
  readonly customFeePerKB = input<number>();

  readonly overlay = inject<Overlay<ChosenFee>>(Overlay);
  protected readonly dates = inject(DateFormat);
  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly feeProvider = inject(FeeProvider);
  private readonly logger = inject(Logger);
  private readonly replaceParameters = inject(ReplaceParametersProvider);
  private readonly translate = inject(TranslateProvider);

  /**
   * Fields are set from top to bottom, so this has to stay below `feeProvider`.
   */
  protected readonly feeOpts = Object.entries(this.feeProvider.getFeeOpts());
  /**
   * Computed and not read at once, because a required input throws when it is read while the class
   * is still being built.
   */
  protected readonly unit = computed(() =>
    UTXO_COINS[this.coin().toUpperCase()] ? SATOSHIS : GWEI,
  );

  protected readonly selectedFee = signal('');
  /** Nothing until they are fetched. */
  private readonly feeLevels = signal<FeeLevel[] | undefined>(undefined);
  /**
   * Undefined until the levels are there, and for a name that is not among them.
   */
  private readonly current = computed(() => this.findLevel(this.selectedFee()));
  protected readonly isCustom = computed(() => this.selectedFee() === 'custom');

  /** As typed, in the unit for people. */
  protected readonly customSatPerByte = signal('');
  private readonly digits = computed(() => readNumber(this.customSatPerByte(), true));
  /**
   * A blank field is not unclear, so nobody is told off before typing.
   */
  protected readonly isUnclear = computed(
    () => this.isCustom() && !!this.customSatPerByte().trim() && this.digits() === undefined,
  );
  /** The typed rate, as in the answer. */
  private readonly customRate = computed(() => movePoint(this.digits(), this.unit().digits) ?? 0n);

  /** In whole units for people. */
  protected readonly feePerSatByte = computed(() => this.toWholeUnits(this.current()));
  /** In minutes. */
  protected readonly avgConfirmationTime = computed(
    () => (this.current()?.nbBlocks ?? 0) * this.unit().blockTime,
  );
  /**
   * Until the levels are there the bounds are 0 and Infinity, so neither warning can come too
   * early. `isUnchecked` holds a typed rate back in the meantime.
   */
  private readonly minFeeRecommended = computed(
    () => this.toWholeUnits(this.findLevel('superEconomy')) ?? 0,
  );
  private readonly maxFeeRecommended = computed(
    () => this.toWholeUnits(this.findLevel('urgent')) ?? Infinity,
  );

  /**
   * A typed 12.5 sat/byte is 12500 in `customRate` and 12.5 again here, while the 12400 of a level
   * counts as 12.
   */
  private readonly fee = computed(() =>
    this.isCustom() ? Number(this.customRate()) / 10 ** this.unit().digits : this.feePerSatByte(),
  );
  /** Whether the payment would have no fee. */
  protected readonly showError = computed(() => (this.fee() ?? 1) <= 0);
  /**
   * `fee` may be undefined before the levels are there. A comparison with undefined is false, so
   * no warning shows then.
   */
  private readonly showMinWarning = computed(
    () => !this.showError() && this.fee()! < this.minFeeRecommended(),
  );
  /**
   * With an urgent rate of 20 a typed 200 can't be applied, while 21 to 199 only bring the warning
   * of `showMaxWarning`.
   */
  private readonly isTooHigh = computed(
    () => this.isCustom() && this.fee()! >= this.maxFeeRecommended() * FEE_MULTIPLIER,
  );
  /** Whether the typed rate can't be compared with the usual ones yet. */
  private readonly isUnchecked = computed(() => this.isCustom() && !this.feeLevels());
  private readonly showMaxWarning = computed(
    () => !this.isTooHigh() && this.fee()! > this.maxFeeRecommended(),
  );
  /**
   * The first reason that holds is told. Unclear text is looked at before a missing fee, because a
   * rate that can't be read falls back to zero.
   */
  protected readonly hint = computed(() => {
    if (this.isUnclear()) return this.translate.instant(UNCLEAR_AMOUNT);
    if (this.showError()) {
      return this.translate.instant('Transactions without fee are not supported.');
    }
    if (this.showMinWarning()) {
      return this.translate.instant('Your fee is lower than recommended.');
    }
    if (!this.showMaxWarning()) return undefined;
    const text = this.translate.instant(
      'You should not set a fee higher than {{maxFeeRecommended}} {{feeUnit}}.',
    );
    return this.replaceParameters.replace(text, {
      maxFeeRecommended: this.maxFeeRecommended(),
      feeUnit: this.unit().feeUnit,
    });
  });
  protected readonly canApply = computed(
    () => !this.showError() && !this.isTooHigh() && !this.isUnchecked(),
  );

  ngOnInit(): void {
    const level = this.feeLevel();
    if (!level) {
      void this.tellAndClose(this.translate.instant('Fee level is not defined'));
      return;
    }
    this.selectedFee.set(level);
    const rate = this.customFeePerKB();
    // A payment's 12500 sat for 1000 bytes appears in the field as 12.5.
    if (rate) this.customSatPerByte.set(this.toTyped(rate / 10 ** this.unit().digits));
    this.loadLevels().catch((error) => this.tellAndClose(error));
  }

  private async loadLevels(): Promise<void> {
    const { levels } = await this.feeProvider.getFeeLevels(this.coin());
    // Set before the check below, since `findLevel` reads this signal.
    this.feeLevels.set(levels[this.network()]);
    // These two are the bounds for a typed rate. Without them it could not be compared with
    // anything, so the page closes instead.
    if (!this.findLevel('urgent') || !this.findLevel('superEconomy')) {
      throw new Error(this.translate.instant('Could not get dynamic fee'));
    }
    // A level that the service doesn't know can only be typed as a rate.
    if (!this.current()) this.selectedFee.set('custom');
  }

  /**
   * Choosing `custom` a second time has to end here: no level is current then, and the typed rate
   * would be replaced by 0.
   */
  protected changeSelectedFee(level: string): void {
    if (level === this.selectedFee()) return;
    this.logger.debug('New fee level: ' + level);
    // It is typed from there on.
    if (level === 'custom') this.customSatPerByte.set(this.toTyped(this.feePerSatByte()));
    // Set last, because `feePerSatByte` follows this signal and has to be read for the level that
    // is being left.
    this.selectedFee.set(level);
  }

  protected ok(): void {
    const customFeePerKB = this.isCustom() ? String(this.customRate()) : null;
    void this.overlay.dismiss({ newFeeLevel: this.selectedFee(), customFeePerKB });
  }

  protected cancel(): void {
    void this.overlay.dismiss();
  }

  private findLevel(name: string): FeeLevel | undefined {
    return this.feeLevels()?.find(({ level }) => level === name);
  }

  private toTyped(rate = 0): string {
    return toClearText(plainAmount(`${rate}`) ?? '');
  }

  /**
   * Gives undefined for no level, so that each caller can choose its own fallback.
   */
  private toWholeUnits(level: FeeLevel | undefined): number | undefined {
    return level && Math.round(level.feePerKb / 10 ** this.unit().digits);
  }

  private async tellAndClose(error: unknown): Promise<void> {
    this.logger.error(error);
    await this.errorSheet.tell(error);
    this.cancel();
  }
}
