import { Component, ElementRef, inject, input, output } from '@angular/core';
import { IonSearchbar } from '@ionic/angular';
import { ScrollArea, followScroll } from '../../directives/scroll-area/scroll-area';
import { SearchName } from '../../directives/search-name/search-name';

/** A search field that waits for a pause in typing. */
@Component({
  selector: 'search-bar',
  imports: [IonSearchbar, SearchName],
  template: `
    <ion-searchbar
      [placeholder]="placeholder()"
      [debounce]="200"
      (ionInput)="search.emit($event)"
    />
  `,
})
export class SearchBarComponent {
  readonly placeholder = input('');
  /** When it scrolls, the field lets the on-screen keyboard go. */
  readonly scrollArea = input<ScrollArea>();
  /** The text is the `value` of the event's target. */
  readonly search = output<Event>();

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    followScroll(this.scrollArea, () => element.querySelector<HTMLElement>(':focus')?.blur());
  }
}
