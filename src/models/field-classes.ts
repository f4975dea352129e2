import { provideSignalFormsConfig } from '@angular/forms/signals';

/**
 * Lets Ionic's fields show that they are filled in wrongly, but not before anyone typed into them.
 * Each page with a form provides it, as the app starts without the code of forms.
 */
export const fieldClasses = provideSignalFormsConfig({
  classes: {
    'ng-invalid': ({ state }) => state().invalid() && state().dirty(),
    'ng-touched': ({ state }) => state().touched(),
  },
});
