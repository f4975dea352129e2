/*
 * Offers actions as a list of keys. The opener's parameters decide which keys appear, one table
 * gives each key its text and icon, and a tap dismisses the sheet with the key itself as the
 * answer. 'Cancel' dismisses it without one.
 */
import { Component } from '@angular/core';
import { IonIcon, IonItem, IonLabel, IonList } from '@ionic/angular';
import { translatable } from '../../models/translatable';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { ActionSheetParent } from '../action-sheet/action-sheet-parent';
import { ActionSheetComponent } from '../action-sheet/action-sheet.component';

/** What the opener of each list tells it. */
export interface OptionsSheetParams {
  'address-options': { showShare?: boolean };
  'gift-card-options': { card: { archived?: boolean }; showShare?: boolean; hidePrint?: boolean };
}

export type OptionsSheetType = keyof OptionsSheetParams;

/**
 * The keys are what openers get as answers, so whoever renames one must also change the code that
 * compares with it.
 */
const OPTIONS = {
  'request-amount': { text: translatable('Request Specific Amount'), icon: 'specific-amount' },
  'share-address': { text: translatable('Share Address'), icon: 'icon-share' },
  archive: { text: translatable('Archive Card'), icon: 'notebook' },
  unarchive: { text: translatable('Unarchive Card'), icon: 'notebook' },
  'view-invoice': { text: translatable('View Invoice'), icon: 'invoice-icon' },
  'share-code': { text: translatable('Share Claim Code'), icon: 'icon-share' },
  'print-card': { text: translatable('Print Card'), icon: 'printer-p' },
};

/**
 * Taken from the table, so no option can be offered that lacks a text or an icon.
 */
export type Option = keyof typeof OPTIONS;

/** Lists what can be done with one thing, and answers the chosen action. */
@Component({
  selector: 'options-sheet',
  imports: [ActionSheetComponent, IonIcon, IonItem, IonLabel, IonList, TranslatePipe],
  template: `
    <action-sheet [label]="'Options' | translate">
      <ion-list>
        @for (option of offered(); track option) {
          <ion-item button detail="false" (click)="dismiss(option)">
            <ion-icon
              slot="start"
              src="assets/img/{{ options[option].icon }}.svg"
              aria-hidden="true"
            />
            <ion-label>{{ options[option].text | translate }}</ion-label>
          </ion-item>
        }
        <ion-item class="cancel" button detail="false" (click)="dismiss()">
          <ion-label>{{ 'Cancel' | translate }}</ion-label>
        </ion-item>
      </ion-list>
    </action-sheet>
  `,
})
export class OptionsSheetComponent extends ActionSheetParent<
  Option,
  OptionsSheetParams[OptionsSheetType]
> {
  protected readonly options = OPTIONS;

  /**
   * Goes by whether `card` is among the parameters, so the gift card list needs one, even if it is
   * empty. The order here is the order on the screen.
   */
  protected offered(): Option[] {
    const { showShare } = this.params;
    if (!('card' in this.params)) {
      return showShare ? ['request-amount', 'share-address'] : ['request-amount'];
    }
    const { card, hidePrint } = this.params;
    const offered: Option[] = [card.archived ? 'unarchive' : 'archive', 'view-invoice'];
    if (showShare) offered.push('share-code');
    // Printing is offered unless it is hidden, sharing only when asked for: an archived card with
    // `showShare` gives unarchive, view-invoice, share-code and print-card.
    if (!hidePrint) offered.push('print-card');
    return offered;
  }
}
