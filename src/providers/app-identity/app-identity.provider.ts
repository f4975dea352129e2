import { Injectable, inject } from '@angular/core';
import { Turns } from '../../models/turns';
import {
  SigwellIdentity,
  generateSin,
  getPublicKeyFromPrivateKey,
  getSinFromPublicKey,
} from '../../platform/sigwell/sigwell';
import { Logger } from '../logger/logger';
import type { Network } from '../persistence/keys';
import { PersistenceProvider } from '../persistence/persistence.provider';

/** The identity by which the payment service knows this installation: one for each network. */
@Injectable({ providedIn: 'root' })
export class AppIdentityProvider {
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly turns = new Turns();
  /** Those of this run. The service may know one already that the device could not store. */
  private readonly made = new Map<Network, SigwellIdentity>();

  constructor() {
    this.logger.debug('AppIdentityProvider initialized');
  }

  /** Makes the identity when it is first asked for. */
  getIdentity(network: Network, cb: (error?: Error, identity?: SigwellIdentity) => void): void {
    // In turn, so that requests at the same time get the same new identity.
    void this.turns
      .take(() => this.findOrMake(network))
      .then((identity) => cb(undefined, identity), cb);
  }

  private async findOrMake(network: Network): Promise<SigwellIdentity> {
    const stored = await this.persistence.getAppIdentity<SigwellIdentity>(network);
    const identity = stored?.priv ? stored : (this.made.get(network) ?? generateSin());
    // Throws if the stored key is not valid.
    getSinFromPublicKey(getPublicKeyFromPrivateKey(identity.priv));
    if (identity !== stored) {
      this.made.set(network, identity);
      await this.persistence
        .setAppIdentity(network, identity)
        .catch((error) => this.logger.error('Could not store the app identity:', error));
    }
    return identity;
  }
}
