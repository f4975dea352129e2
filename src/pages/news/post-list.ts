import { signal } from '@angular/core';
import {
  type ApiError,
  type ApiProvider,
  NO_SUCH_PAGE,
  type Post,
  validPosts,
} from '../../providers/api/api.provider';
import type { Logger } from '../../providers/logger/logger';

/** Posts of the news site that are loaded page by page. */
export class PostList {
  readonly items = signal<readonly Post[]>([]);
  readonly isLoading = signal(false);
  /** The last page was full, so there may be another. */
  readonly showLoadMore = signal(false);
  /** Undefined until there was an answer. */
  readonly failed = signal<boolean | undefined>(undefined);

  /** The one to load next. */
  private page = 1;
  private filter = '';
  private request = 0;

  constructor(
    private readonly api: ApiProvider,
    private readonly logger: Logger,
    private readonly per_page: number,
  ) {}

  /** Puts a page in the place of what is listed. What is still loading is dropped. */
  start(filter: string, page = 1): Promise<void> {
    this.filter = filter;
    this.page = page;
    return this.load([]);
  }

  async loadMore(): Promise<void> {
    if (!this.isLoading()) await this.load(this.items());
  }

  /** Forgets what is listed and what is still loading. */
  clear(): void {
    this.request++;
    this.items.set([]);
    this.isLoading.set(false);
    this.showLoadMore.set(false);
  }

  private async load(before: readonly Post[]): Promise<void> {
    const { page, per_page } = this;
    const request = ++this.request;
    this.isLoading.set(true);
    const answer = await this.api
      .get(`posts?_embed&per_page=${per_page}&page=${page}${this.filter}`)
      .catch((error: ApiError) => error);
    if (request !== this.request) return;
    this.isLoading.set(false);
    this.failed.set(answer instanceof Error);
    if (answer instanceof Error) {
      this.logger.log(answer);
      if (answer.code === NO_SUCH_PAGE) this.showLoadMore.set(false);
      return;
    }
    // A post that was published meanwhile has moved the others on, the last one to this page.
    const known = new Set(before.map(({ id }) => id));
    this.items.set([...before, ...validPosts(answer).filter(({ id }) => !known.has(id))]);
    this.showLoadMore.set(answer.length === per_page);
    if (this.showLoadMore()) this.page++;
  }
}
