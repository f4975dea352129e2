import { Component, input } from '@angular/core';

/** The picture of a contact. All have the same one. */
@Component({
  selector: 'gravatar',
  template: `
    <img
      class="gravatar"
      src="assets/img/contact-placeholder.svg"
      [alt]="name()"
      [height]="height()"
      [width]="width()"
    />
  `,
})
export class GravatarPage {
  readonly email = input<string>();
  readonly name = input('');
  readonly height = input.required<number>();
  readonly width = input.required<number>();
}
