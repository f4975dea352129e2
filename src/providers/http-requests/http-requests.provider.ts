import { Injectable, inject } from '@angular/core';
import { HttpError, HttpRequest, sendNativeRequest, sendRequest } from '../../platform/http/http';
import { Logger } from '../logger/logger';
import { PlatformProvider } from '../platform/platform.provider';

type Fields = Record<string, string>;

/**
 * Asks services that aren't the wallet service, and gives what they answer. Fails with an
 * `HttpError`, but on iOS with the `error` of one only.
 */
@Injectable({ providedIn: 'root' })
export class HttpRequestsProvider {
  private readonly isIOS = inject(PlatformProvider).isIOS;

  constructor() {
    inject(Logger).debug('HttpRequestsProvider Provider initialized');
  }

  post(url: string, data: object, headers: Fields): Promise<unknown> {
    const request: HttpRequest = { method: 'POST', url, data, headers };
    return this.isIOS ? this.sendNatively(request) : sendRequest(request);
  }

  /** @param params go out on iOS only. */
  get(url: string, params?: Fields, headers?: Fields): Promise<unknown> {
    const request: HttpRequest = { method: 'GET', url, headers };
    return this.isIOS ? this.sendNatively({ ...request, params }) : sendRequest(request);
  }

  private sendNatively(request: HttpRequest & { params?: Fields }): Promise<unknown> {
    return sendNativeRequest(request).catch((failure: HttpError) => {
      throw failure.error;
    });
  }
}
