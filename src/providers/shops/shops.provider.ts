import { Injectable, inject } from '@angular/core';
import { env } from '../../environments/environment';
import { requestRecord } from '../../platform/http/http';
import { isNumber, isText, maybe, validRecords } from '../../platform/http/valid-records';
import { Logger } from '../logger/logger';

export interface ShopCategory {
  readonly Id: number | string;
  readonly Title: string;
  /** The address of a black picture on a clear ground. */
  readonly Logo: string;
}

export interface Store {
  readonly company?: string | null;
  readonly desc?: string | null;
  readonly categoryId: number | string;
  readonly url: string;
  readonly logo: string;
}

/** Comes from outside, so either list may be missing. */
export interface ShopDirectory {
  readonly Categories?: readonly ShopCategory[];
  readonly Stores?: readonly Store[];
}

const isId = (value: unknown) => isText(value) || isNumber(value);

/** How long a directory counts as new, in seconds. */
const LIFETIME = 600;

/** Knows the shops that take Norvane. */
@Injectable({ providedIn: 'root' })
export class ShopsProvider {
  shopDirectory: ShopDirectory = { Stores: [], Categories: [] };
  /** In seconds since 1970. */
  private updatedOn?: number;

  constructor() {
    inject(Logger).debug('ShopsProvider initialized');
  }

  /** Gives nothing if `shopDirectory` is still new. */
  async getDirectory(): Promise<ShopDirectory | undefined> {
    if (this.updatedOn !== undefined && this.updatedOn + LIFETIME > now()) return undefined;
    const url = `${env.shopDirectory}?ts=${Date.now()}`;
    const directory: ShopDirectory = await requestRecord({ method: 'GET', url });
    // Such as what a hotel's network says before one has logged in.
    if (!directory.Categories && !directory.Stores) throw new Error('There is no shop directory');
    this.shopDirectory = {
      Categories: validRecords<ShopCategory>(directory.Categories ?? [], {
        Id: isId,
        Title: isText,
        Logo: isText,
      }),
      Stores: validRecords<Store>(directory.Stores ?? [], {
        company: maybe(isText),
        desc: maybe(isText),
        categoryId: isId,
        url: isText,
        logo: isText,
      }),
    };
    this.updatedOn = now();
    return this.shopDirectory;
  }
}

function now(): number {
  return Math.floor(Date.now() / 1000);
}
