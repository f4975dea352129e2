import { env } from '../environments/environment';

const animated = env.enableAnimations && !matchMedia('(prefers-reduced-motion: reduce)').matches;

/** How Ionic looks and behaves: alike on all devices. */
export const ionicSettings = {
  mode: 'ios' as const,
  backButtonIcon: 'tab-button-back',
  backButtonText: '',
  useSetInputAPI: true,
  // `animated` is left out when true: tests switch animations off by the address, and it would win.
  ...(animated ? {} : { animated }),
};
