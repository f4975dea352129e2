import { Injectable, signal } from '@angular/core';
import { env } from '../../environments/environment';

export interface Post {
  readonly id: number;
}

export interface Category {
  readonly id: number;
  readonly name: string;
}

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
  /** The newest posts, newest first. */
  tempNews: readonly Post[] = [];
  /** The newest post that counts as read. */
  lastNewsId?: number;

  /** Of the news. Empty until the site has answered. */
  Categories: readonly Category[] = [];

  private readonly unread = signal<number | string>('');

  /** How many posts are new, such as 3 or "100+". Empty if none is. */
  get newsCount(): number | string {
    return this.unread();
  }

  set newsCount(count: number | string) {
    this.unread.set(count);
  }

  async getCategories(): Promise<void> {
    const query = 'categories?_embet&per_page=100';
    this.Categories = await this.get<Category[]>(query).catch(() => this.Categories);
  }

  /** Asks for posts or categories: `get<Post[]>('posts?_embed&per_page=100')`. */
  async get<T>(query = ''): Promise<T> {
    if (!env.newsAPI) throw new ApiError('no-news-site');
    try {
      const response = await fetch(env.newsAPI + query);
      const answer = (await response.json()) as T & { code: string };
      if (!response.ok) throw new ApiError(answer.code);
      return answer;
    } catch (error) {
      if (error instanceof ApiError) throw error;
      throw new ApiError('unreachable', { cause: error });
    }
  }
}
