import { Directive, input } from '@angular/core';

/** Colours a toolbar. Without a colour, it looks as the theme wants. */
@Directive({
  selector: 'ion-toolbar[navbar-bg]',
  host: { '[style.--background]': 'color()' },
})
export class NavbarBg {
  readonly color = input<string>(undefined, { alias: 'navbar-bg' });
}
