import { Injectable, inject } from '@angular/core';
import { Logger } from '../../providers/logger/logger';
import { OverlayProvider } from '../../providers/overlay/overlay.provider';
import { PersistenceProvider } from '../../providers/persistence/persistence.provider';
import { ProfileProvider } from '../../providers/profile/profile.provider';

/** Explains what a key is, once, to those who are about to make their first. */
@Injectable({ providedIn: 'root' })
export class KeyOnboarding {
  private readonly logger = inject(Logger);
  private readonly overlays = inject(OverlayProvider);
  private readonly persistence = inject(PersistenceProvider);
  private readonly profiles = inject(ProfileProvider);
  private hasBeenShown = false;

  async shouldShowKeyOnboarding(): Promise<boolean> {
    if (await this.persistence.getKeyOnboardingFlag()) return false;
    const wallets = this.profiles.getWallets();
    // Wallets of one key follow each other, and the first one tells whether the key can take more.
    const firstOfKeys = wallets.filter(({ keyId }, index) => keyId !== wallets[index - 1]?.keyId);
    return !firstOfKeys.some(({ canAddNewAccount }) => canAddNewAccount);
  }

  /** Ends when the user has seen it all. A second try at a wallet goes without it. */
  async showKeyOnboardingSlides(): Promise<void> {
    if (this.hasBeenShown) return;
    this.hasBeenShown = true;
    this.logger.debug('Showing key onboarding');
    const slides = this.overlays.openModal(
      'WalletGroupOnboardingPage',
      {},
      { showBackdrop: false, backdropDismiss: false },
    );
    this.persistence
      .setKeyOnboardingFlag()
      .catch((error) => this.logger.warn('Could not note the key onboarding:', error));
    await slides.closed;
  }
}
