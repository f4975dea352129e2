/*
 * Shows a wallet's balance as a total and its parts, each with an explanation. A constant table
 * names, for every part, the status fields that hold its coin and fiat amounts; the template walks
 * through the table and reads the status by these names. Nothing is calculated here, so the
 * amounts appear as the status brings them.
 */
import { Component, inject, input } from '@angular/core';
import { IonButtons, IonContent, IonHeader, IonIcon, IonTitle, IonToolbar } from '@ionic/angular';
import { checkmark } from 'ionicons/icons';
import { BackButtonComponent } from '../../../components/back-button/back-button.component';
import { LabelTip } from '../../../components/label-tip/label-tip.component';
import { translatable } from '../../../models/translatable';
import type { CachedStatus } from '../../../models/wallet';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { Logger } from '../../../providers/logger/logger';

/**
 * The order here is the order on the screen. `as const` keeps the field names as literal types, so
 * the template can use them as keys of the status; plain strings would not pass its type check.
 * Labels must differ from each other, since the loop tracks its blocks by them. Labels and tips
 * stay untranslated here and go through the `translate` pipe when drawn. The status is partial: a
 * missing amount leaves its place empty, and `--length` is then not set.
 */
const PARTS = [
  {
    amount: 'totalBalanceStr',
    fiat: 'totalBalanceAlternative',
    label: translatable('Total'),
    icon: 'assets/img/icon-sigma.svg',
    tip: translatable('The total amount of bitcoin stored in this wallet.'),
  },
  {
    amount: 'spendableBalanceStr',
    fiat: 'spendableBalanceAlternative',
    label: translatable('Available'),
    icon: checkmark,
    tip: translatable('The amount of bitcoin immediately spendable from this wallet.'),
  },
  {
    amount: 'pendingBalanceStr',
    fiat: 'pendingBalanceAlternative',
    label: translatable('Confirming'),
    icon: 'assets/img/icon-confirming-clear.svg',
    tip: translatable(
      'The amount of bitcoin stored in this wallet with less than 1 blockchain confirmation.',
    ),
  },
  {
    amount: 'lockedBalanceStr',
    fiat: 'lockedBalanceAlternative',
    label: translatable('Locked'),
    icon: 'assets/img/icon-lock.svg',
    tip: translatable(
      'The amount of bitcoin stored in this wallet that is allocated as inputs to your pending transaction proposals. The amount is determined using unspent transaction outputs associated with this wallet and may be more than the actual amounts associated with your pending transaction proposals.',
    ),
  },
] as const;

/** What of a wallet's balance can be spent, and what can't yet. */
@Component({
  selector: 'page-wallet-balance',
  imports: [
    BackButtonComponent,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonTitle,
    IonToolbar,
    LabelTip,
    TranslatePipe,
  ],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>{{ 'Spendable balance' | translate }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <label-tip type="warn" header="no-header" class="no-arrowhead">
        <p label-tip-body>
          {{
            'All of your bitcoin wallet balance may not be available for immediate spending.'
              | translate
          }}
        </p>
      </label-tip>
      @for (part of parts; track part.label) {
        <section class="block">
          <h2><ion-icon [icon]="part.icon" aria-hidden="true" />{{ part.label | translate }}</h2>
          <div>
            @let amount = status()[part.amount];
            <div class="amount" [style.--length]="amount?.length">{{ amount }}</div>
            <p class="soft">{{ status()[part.fiat] }} {{ status().alternativeIsoCode }}</p>
          </div>
        </section>
        <label-tip type="info" header="no-header">
          <p label-tip-body>{{ part.tip | translate }}</p>
        </label-tip>
      }
    </ion-content>
  `,
})
export class WalletBalancePage {
  /** Kept as it was given: its fiat values may come later. */
  readonly status = input.required<Partial<CachedStatus>>();

  /**
   * A template sees only the members of its class, not the constants of the module.
   */
  protected readonly parts = PARTS;

  /**
   * `status` can't be read in here: a required input throws until it has been set, which happens
   * after construction.
   */
  constructor() {
    inject(Logger).info('Loaded:  WalletBalancePage');
  }
}
