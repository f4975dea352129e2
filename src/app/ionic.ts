import {
  type EnvironmentProviders,
  makeEnvironmentProviders,
  provideAppInitializer,
} from '@angular/core';
import { ModalController, PopoverController } from '@ionic/angular';
import { AngularDelegate, ConfigToken } from '@ionic/angular/common';
import { initialize } from '@ionic/core/components';
import { env } from '../environments/environment';

const animated = env.enableAnimations && !matchMedia('(prefers-reduced-motion: reduce)').matches;

/** How Ionic looks and behaves: alike on all devices. */
const settings = {
  mode: 'ios' as const,
  backButtonIcon: 'tab-button-back',
  backButtonText: '',
  useSetInputAPI: true,
  // `animated` is left out when true: tests switch animations off by the address, and it would win.
  ...(animated ? {} : { animated }),
};

/** Does what Ionic's own function does, without Angular's router, which that brings along. */
export function provideIonic(): EnvironmentProviders {
  return makeEnvironmentProviders([
    { provide: ConfigToken, useValue: settings },
    provideAppInitializer(() => {
      // Or Ionic's styles would hide all its elements until each is ready.
      document.documentElement.classList.add('ion-ce');
      initialize(settings);
      document.addEventListener('mousedown', keepFocusFromFieldButton);
    }),
    AngularDelegate,
    ModalController,
    PopoverController,
  ]);
}

/**
 * On phones, Ionic scrolls a field as soon as it or a button in it has the focus. That would take the
 * button from under the finger.
 */
function keepFocusFromFieldButton(event: MouseEvent): void {
  const button = (event.target as Element).closest(':is(ion-input, ion-textarea) ion-button');
  if (button) event.preventDefault();
}
