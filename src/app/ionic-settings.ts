import { env } from '../environments/environment';

/** How Ionic looks and behaves: alike on all devices. */
export const ionicSettings = {
  mode: 'ios' as const,
  backButtonIcon: 'tab-button-back',
  backButtonText: '',
  useSetInputAPI: true,
  // Left out when on: it would win over the address, by which tests switch animations off.
  ...(env.enableAnimations ? {} : { animated: false }),
};
