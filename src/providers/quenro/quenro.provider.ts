import { Injectable, inject } from '@angular/core';
import { env } from '../../environments/environment';
import { HttpError, requestRecord } from '../../platform/http/http';
import { type SigwellIdentity, sign } from '../../platform/sigwell/sigwell';
import { AppIdentityProvider } from '../app-identity/app-identity.provider';
import { Logger } from '../logger/logger';
import type { Network } from '../persistence/keys';

/** An error may stand in an answer that is in order otherwise. */
export interface ServiceAnswer<T> {
  data?: T;
  error?: string;
}

export interface MethodRequest {
  method: string;
  /** JSON. */
  params?: string;
}

type OnSuccess<T> = (answer: ServiceAnswer<T>) => void;
type OnError = (error: unknown) => void;

/** The way to the payment service for all that has to do with payment cards. */
@Injectable({ providedIn: 'root' })
export class QuenroProvider {
  private readonly appIdentity = inject(AppIdentityProvider);
  private readonly logger = inject(Logger);

  private readonly NETWORK: Network = 'livenet';
  private readonly QUENRO_API_URL = env.paymentService;

  constructor() {
    this.logger.debug('QuenroProvider initialized');
  }

  getEnvironment(): { network: Network } {
    return { network: this.NETWORK };
  }

  /** For what anyone may know. */
  get<T>(endpoint: string, onSuccess: OnSuccess<T>, onError: OnError): void {
    const headers = { 'Content-Type': 'application/json' };
    this.send({ method: 'GET', url: this.QUENRO_API_URL + endpoint, headers }, onSuccess, onError);
  }

  /** Calls a method of an account or of a card, whose token ends the endpoint. */
  post<T>(endpoint: string, data: MethodRequest, onSuccess: OnSuccess<T>, onError: OnError): void {
    this.withIdentity(({ priv, pub }) => {
      const url = this.QUENRO_API_URL + endpoint;
      const headers = {
        'content-type': 'application/json',
        'x-identity': pub,
        'x-signature': sign(url + JSON.stringify(data), priv),
      };
      this.send({ method: 'POST', url, headers, data }, onSuccess, onError);
    }, onError);
  }

  /** Asks to be known by this app's identity, which comes back with the answer. */
  postAuth<T>(
    { method, params }: { method: string; params: Record<string, unknown> },
    onSuccess: (answer: ServiceAnswer<T> & { appIdentity: SigwellIdentity }) => void,
    onError: OnError,
  ): void {
    this.withIdentity((appIdentity) => {
      const signature = sign(JSON.stringify(params), appIdentity.priv);
      const signed = { ...params, signature, pubkey: appIdentity.pub };
      // Neither the secrets nor the signature belong into a log.
      const shown = { ...signed, secret: undefined, code: undefined, signature: undefined };
      this.logger.debug('post auth:', JSON.stringify({ method, params: shown }));
      this.send<T>(
        {
          method: 'POST',
          url: `${this.QUENRO_API_URL}/api/v2/`,
          headers: { 'Content-Type': 'application/json' },
          data: { method, params: JSON.stringify(signed) },
        },
        (answer) => onSuccess({ ...answer, appIdentity }),
        onError,
      );
    }, onError);
  }

  /** What the service says of a failure, or else `fallback`, which is also logged. */
  _setError(failure: unknown, fallback: string): string {
    this.logger.error(fallback);
    const { error } = Object(failure instanceof HttpError && failure.error) as { error?: unknown };
    return typeof error === 'string' && error ? error : fallback;
  }

  private withIdentity(use: (identity: SigwellIdentity) => void, onError: OnError): void {
    this.appIdentity.getIdentity(this.NETWORK, (error, identity) =>
      identity ? use(identity) : onError(error),
    );
  }

  private send<T>(
    request: Parameters<typeof requestRecord>[0],
    onSuccess: OnSuccess<T>,
    onError: OnError,
  ): void {
    // An answer that makes no sense to its reader is a failure, too.
    void requestRecord(request).then(onSuccess).catch(onError);
  }
}
