import { provideSignalFormsConfig } from '@angular/forms/signals';

/**
 * Lets Ionic's fields show whether they are filled in well. Each page with a form provides it, as
 * the app starts without the code of forms.
 */
export const fieldClasses = provideSignalFormsConfig({
  classes: {
    'ng-invalid': ({ state }) => state().invalid(),
    'ng-touched': ({ state }) => state().touched(),
  },
});
