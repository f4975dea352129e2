import { env } from '../environments/environment';

const animated = env.enableAnimations && !matchMedia('(prefers-reduced-motion: reduce)').matches;

/** How Ionic looks and behaves: alike on all devices. */
export const ionicSettings = {
  mode: 'ios' as const,
  backButtonIcon: 'tab-button-back',
  backButtonText: '',
  useSetInputAPI: true,
  // Left out when on: it would win over the address, by which tests switch animations off.
  ...(animated ? {} : { animated }),
};
