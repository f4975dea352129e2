import { Injectable, inject, signal } from '@angular/core';
import { env } from '../../environments/environment';
import { type HttpError, requestRecord } from '../../platform/http/http';
import {
  isDate,
  isListOf,
  isNumber,
  isRecordOf,
  isText,
  validRecords,
} from '../../platform/http/valid-records';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';

interface Rendered {
  /** As markup, from outside. */
  readonly rendered: string;
}

interface Picture {
  readonly media_details?: {
    readonly sizes?: Partial<Record<'medium' | 'full', { readonly source_url?: string }>>;
  };
}

/** As the news site has it. */
export interface Post {
  /** A newer post has a higher one. */
  readonly id: number;
  /** Local time, without a zone. */
  readonly date: string;
  /** The same in UTC, without a zone either. Not every site tells it. */
  readonly date_gmt?: string;
  readonly title: Rendered;
  readonly content: Rendered;
  /** Its permanent address. */
  readonly guid: Rendered;
  readonly categories: readonly number[];
  /** Null without a picture. */
  readonly better_featured_image?: Picture | null;
  readonly _embedded?: { readonly 'wp:featuredmedia'?: readonly Picture[] };
}

export interface Category {
  readonly id: number;
  readonly name: string;
}

const isRendered = isRecordOf<Rendered>({ rendered: isText });

/** Those of an answer that can be shown. */
export function validPosts(answer: unknown): Post[] {
  return validRecords<Post>(answer, {
    id: isNumber,
    date: isDate,
    title: isRendered,
    content: isRendered,
    guid: isRendered,
    categories: isListOf(isNumber),
  });
}

/** Refuses a page after the last one. */
export const NO_SUCH_PAGE = 'rest_post_invalid_page_number';

/** The news site can't be reached, or refuses: then with the code that it gives. */
export class ApiError extends Error {
  override readonly name = 'ApiError';

  constructor(
    readonly code: string,
    options?: ErrorOptions,
  ) {
    super(`the news site gave no answer: ${code}`, options);
  }
}

/** The client of the news site, and what the screens share of the news. */
@Injectable({ providedIn: 'root' })
export class ApiProvider {
  readonly API_URL = env.newsAPI;

  /** The newest posts, newest first. */
  tempNews: readonly Post[] = [];
  /** The newest post that counts as read. */
  lastNewsId?: number;
  unreadNewsCount = 0;

  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly categories = signal<readonly Category[]>([]);
  private readonly unread = signal<number | string>('');

  constructor() {
    this.logger.debug('ApiProvider initialized');
  }

  /** Of the news. Empty until the site has answered. */
  get Categories(): readonly Category[] {
    return this.categories();
  }

  /** How many posts are new, such as 3 or "100+". Empty if none is. */
  get newsCount(): number | string {
    return this.unread();
  }

  set newsCount(count: number | string) {
    this.unread.set(count);
  }

  async getCategories(): Promise<void> {
    const answer = this.get('categories?_embet&per_page=100').then((list) =>
      validRecords<Category>(list, { id: isNumber, name: isText }),
    );
    this.categories.set(await answer.catch(() => this.Categories));
  }

  /** Empty for a category that isn't known. */
  getCatName(cat_id: number | string): string {
    return this.Categories.findLast(({ id }) => id === Number(cat_id))?.name ?? '';
  }

  /** How many of the ten newest posts came after the newest one that was opened. */
  async getUnreadNewsCount(): Promise<number> {
    try {
      const opened = dateOfOpened(await this.persistence.getNewsLastDate());
      const posts = await this.getPosts(`posts?_embed&after=${opened.toISOString()}`);
      this.unreadNewsCount = posts.filter(({ date }) => new Date(date) > opened).length;
      this.logger.log('Unread news: ', this.unreadNewsCount);
    } catch (error) {
      this.logger.log(error);
    }
    return this.unreadNewsCount;
  }

  async getPosts(query: string): Promise<Post[]> {
    return validPosts(await this.get(query));
  }

  /** Asks for a list, of which any entry may be odd: "posts?_embed&per_page=100". */
  async get(query = ''): Promise<unknown[]> {
    const url = this.API_URL + query;
    const answer = await requestRecord({ method: 'GET', url }).catch((cause: HttpError) => {
      const { code = 'unreachable' } = Object(cause.error) as { code?: string };
      throw new ApiError(code, { cause });
    });
    // Whatever is asked for is a list.
    if (!Array.isArray(answer)) throw new ApiError('unreadable');
    return answer as unknown[];
  }
}

/** When the newest post that was opened had been published. At first, a time before all posts. */
export function dateOfOpened(stored?: string): Date {
  return stored ? new Date(stored) : new Date(2019, 1, 1);
}
