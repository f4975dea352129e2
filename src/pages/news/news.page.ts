import { NgTemplateOutlet } from '@angular/common';
import { Component, OnDestroy, computed, inject, input, signal, viewChild } from '@angular/core';
import {
  IonButton,
  IonContent,
  IonFab,
  IonFabButton,
  IonHeader,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonRefresher,
  IonRefresherContent,
  IonSpinner,
  IonTitle,
  IonToolbar,
  type RefresherCustomEvent,
} from '@ionic/angular';
import { arrowDown, arrowUp } from 'ionicons/icons';
import { timer } from 'rxjs';
import { MarkupComponent } from '../../components/markup/markup.component';
import { PageStack } from '../../components/page-stack/page-stack.directive';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { ViewStore } from '../../platform/view-store/view-store';
import { ApiProvider, type Post, dateOfOpened } from '../../providers/api/api.provider';
import { Logger } from '../../providers/logger/logger';
import { PersistenceProvider } from '../../providers/persistence/persistence.provider';
import { mediumPicture } from './pictures';
import { PostList } from './post-list';

const PER_PAGE = 10;
/** The height of a post in the list, as in `theme/news.scss`. */
const ROW_HEIGHT = 102;

/**
 * The posts of the news site: on top those that are new, below them the others, page by page. Who
 * scrolls past the new ones has read them.
 */
@Component({
  selector: 'page-news',
  imports: [
    IonButton,
    IonContent,
    IonFab,
    IonFabButton,
    IonHeader,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    IonSpinner,
    IonTitle,
    IonToolbar,
    MarkupComponent,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './news.page.html',
})
export class TabNews implements OnDestroy {
  /** Shows one category only. Empty for all. */
  readonly cat_id = input<number | string>();
  readonly cat_name = input<string>();

  protected readonly icons = { arrowDown, arrowUp };
  protected readonly mediumPicture = mediumPicture;
  protected readonly api = inject(ApiProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly stack = inject(PageStack);
  private readonly viewStore = inject(ViewStore);

  protected readonly list = new PostList(this.api, this.logger, PER_PAGE);
  /** The newest ones, whatever the category. */
  private readonly itemsNew = signal<readonly Post[] | undefined>(undefined);
  private readonly newestFailed = signal(false);
  /** The newest post that was read before the page was shown. */
  private readonly lastNewsId = signal(0);
  protected readonly newPosts = computed(
    () => this.itemsNew()?.filter(({ id }) => id > this.lastNewsId()) ?? [],
  );
  protected readonly olderPosts = computed(() => {
    // The newest ones may not reach back to the one that was read last.
    const oldestNew = this.itemsNew()?.at(-1)?.id ?? 0;
    return this.list.items().filter(({ id }) => id <= this.lastNewsId() || id < oldestNew);
  });

  protected readonly state = computed(() => {
    // With the newest posts, or with the one that was read last, it is known which are new.
    const endload = this.itemsNew() ?? this.list.items()[0]?.id === this.lastNewsId();
    if (endload && this.newPosts().length + this.olderPosts().length) return 'posts';
    if (this.list.isLoading()) return 'loading';
    if (this.newestFailed() || this.list.failed()) return 'failed';
    return endload && this.list.failed() === false ? 'empty' : 'loading';
  });

  private oldScrollTop = 10;
  protected readonly showsScroller = signal(false);

  private readonly content = viewChild.required(IonContent);
  private readonly refreshTimer = timer(1, 15_000).subscribe(
    () => void (this.state() === 'failed' ? this.ionViewWillEnter() : this.loadNewData()),
  );

  async ionViewWillEnter(): Promise<void> {
    this.showsScroller.set(false);
    this.lastNewsId.set((await this.viewStore.get<number>('lastNewsId')) ?? 0);
    await this.loadNewData();
    // The older posts begin near this page.
    const page = Math.max(1, Math.round(this.newPosts().length / PER_PAGE));
    this.logger.log('Page,', page);
    await this.loadPage(page);
  }

  ionViewWillLeave(): void {
    this.refreshTimer.unsubscribe();
  }

  ngOnDestroy(): void {
    this.refreshTimer.unsubscribe();
  }

  protected async loadData(event: RefresherCustomEvent): Promise<void> {
    if (!this.list.isLoading()) {
      this.api.newsCount = '';
      await Promise.all([this.loadNewData(), this.loadPage(1)]);
    }
    await event.target.complete();
  }

  /** Goes on where a page has only posts that are listed above as new. */
  protected async loadD(): Promise<void> {
    const { failed, isLoading, showLoadMore } = this.list;
    const { length } = this.olderPosts();
    do await this.list.loadMore();
    while (this.olderPosts().length === length && showLoadMore() && !isLoading() && !failed());
  }

  private loadPage(page: number): Promise<void> {
    this.logger.log('Loading news');
    const category = this.cat_id();
    return this.list.start(category ? `&categories=${category}` : '', page);
  }

  private async loadNewData(): Promise<void> {
    try {
      this.itemsNew.set(await this.api.getPosts('posts?_embed&per_page=100&page=1'));
      this.logger.log('Updated new news');
      this.newestFailed.set(false);
    } catch (error) {
      this.logger.log(error);
      this.newestFailed.set(true);
    }
  }

  protected async onContentScroll(scrollTop: number): Promise<void> {
    if (scrollTop > this.oldScrollTop + 10) this.showsScroller.set(true);
    else if (scrollTop < this.oldScrollTop) this.showsScroller.set(false);
    this.oldScrollTop = scrollTop;

    const unread = this.newPosts().length;
    if (!unread) return;
    const { clientHeight, scrollHeight } = await this.content().getScrollElement();
    // The end of a short list is enough: it comes before all new posts have scrolled past.
    if (scrollTop <= Math.min(unread * ROW_HEIGHT - 200, scrollHeight - clientHeight - 1)) return;
    this.api.newsCount = '';
    this.logger.log('Counter = 0');
    await this.viewStore.set('lastNewsId', this.newPosts()[0].id);
  }

  protected pageScroller(): Promise<void> {
    return this.content().scrollToTop(300);
  }

  protected async openFullPost(post: Post): Promise<void> {
    void this.stack.push('FullpostPage', { post });
    const opened = dateOfOpened(await this.persistence.getNewsLastDate());
    const date = new Date(post.date);
    if (date > opened) await this.persistence.setNewsLastDate(date);
  }

  // No control leads to these.

  openMenu(): Promise<void> {
    return this.stack.push('NewsmenuPage');
  }

  openSearch(): Promise<void> {
    return this.stack.push('NewssearchPage');
  }
}
