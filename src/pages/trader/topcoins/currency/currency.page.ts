/*
 * Lists the currencies it is given, narrows them as the user types and closes the modal with the
 * one that is tapped. It stores nothing and changes no price: that is up to the opener, which gets
 * the whole Currency as the answer. Back closes without an answer, which leaves the choice as it
 * was. If nothing is listed, the text tells a search without matches from a list that never
 * arrived.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonSearchbar,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { checkmark } from 'ionicons/icons';
import { SearchName } from '../../../../directives/search-name/search-name';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { Overlay } from '../../../../providers/overlay/overlay';
import type { Currency } from '../../../../providers/persistence/persistence.provider';

/** Asks in a modal which currency prices are shown in. */
@Component({
  selector: 'page-topcoins-currency',
  imports: [
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonSearchbar,
    IonTitle,
    IonToolbar,
    SearchName,
    TranslatePipe,
  ],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start">
          <ion-button [attr.aria-label]="'Back' | translate" (click)="overlay.dismiss()">
            <ion-icon slot="icon-only" name="tab-button-back" aria-hidden="true" />
          </ion-button>
        </ion-buttons>
        <ion-title>{{ 'Currency' | translate }}</ion-title>
      </ion-toolbar>
      <ion-toolbar>
        <ion-searchbar
          #searchbar
          [placeholder]="'Search' | translate"
          [debounce]="0"
          (ionInput)="search.set(searchbar.value ?? '')"
        />
      </ion-toolbar>
    </ion-header>
    <ion-content>
      @if (found().length) {
        <ion-list>
          @for (currency of found(); track currency.isoCode) {
            @let isChosen = currency.isoCode === isoCode();
            <ion-item
              button
              detail="false"
              [attr.aria-current]="isChosen"
              (click)="overlay.dismiss(currency)"
            >
              <ion-label>{{ currency.name }} ({{ currency.isoCode }})</ion-label>
              @if (isChosen) {
                <ion-icon slot="end" color="primary" [icon]="checkmark" aria-hidden="true" />
              }
            </ion-item>
          }
        </ion-list>
      } @else {
        <div class="state">
          @if (currencies().length) {
            <p>{{ 'Nothing found' | translate }}</p>
          } @else {
            <p>{{ "The currencies can't be loaded now. Try again later." | translate }}</p>
          }
        </div>
      }
    </ion-content>
  `,
})
export class TopcoinsCurrencyPage {
  /**
   * May be empty, when the opener could not load them; the modal opens all the same and says so.
   */
  readonly currencies = input.required<readonly Currency[]>();
  /**
   * Only marks the current row. A code that isn't in the list marks none.
   */
  readonly isoCode = input.required<string>();

  /**
   * The type is what dismiss may hand to the opener. The template calls it directly.
   */
  readonly overlay = inject<Overlay<Currency>>(Overlay);
  protected readonly checkmark = checkmark;
  protected readonly search = signal('');
  /**
   * Worked out anew when the text or the list changes. It keeps the opener's order and leaves its
   * array untouched, as filter makes a new one.
   */
  protected readonly found = computed(() => {
    // Blanks around the text don't count, and an empty text is contained in every name, so the
    // full list shows at first.
    const text = this.search().trim().toLowerCase();
    // Searches the line as it is shown: "Euro (EUR)" is found by "euro", by "eur)" and by "o (e".
    return this.currencies().filter(({ name, isoCode }) =>
      `${name} (${isoCode})`.toLowerCase().includes(text),
    );
  });
}
