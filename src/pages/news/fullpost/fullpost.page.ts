/*
 * Shows one post with its age and its tidied markup, together with other posts of its first
 * category. The post comes in as an input. On init the related posts are asked for, and the
 * categories too if the shared ApiProvider holds none yet. Opening a related post pushes a further
 * page onto the stack, with that post as its input.
 */
import { Component, OnInit, computed, inject, input, signal } from '@angular/core';
import {
  IonBadge,
  IonButton,
  IonCard,
  IonCardHeader,
  IonCardTitle,
  IonIcon,
  IonSpinner,
} from '@ionic/angular';
import { shareOutline, timeOutline } from 'ionicons/icons';
import { MarkupComponent } from '../../../components/markup/markup.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { DateFormat } from '../../../platform/date-format/date-format';
import { Share } from '../../../platform/share/share';
import { ApiProvider, type Post } from '../../../providers/api/api.provider';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { TimeProvider } from '../../../providers/time/time.provider';
import { PAGE_FRAME } from '../../page-frame';
import { fullPicture, mediumPicture } from '../pictures';

/** A post in full, and below it the newest ones of its category. */
@Component({
  selector: 'page-fullpost',
  imports: [
    IonBadge,
    IonButton,
    IonCard,
    IonCardHeader,
    IonCardTitle,
    IonIcon,
    IonSpinner,
    MarkupComponent,
    PAGE_FRAME,
    TranslatePipe,
  ],
  templateUrl: './fullpost.page.html',
})
export class FullpostPage implements OnInit {
  readonly post = input.required<Post>();

  protected readonly icons = { shareOutline, timeOutline };
  protected readonly fullPicture = fullPicture;
  protected readonly mediumPicture = mediumPicture;
  protected readonly api = inject(ApiProvider);
  protected readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;
  private readonly dates = inject(DateFormat);
  private readonly share = inject(Share);
  private readonly stack = inject(PageStack);
  private readonly time = inject(TimeProvider);

  protected readonly relatedItems = signal<readonly Post[]>([]);
  protected readonly isLoading = signal(false);
  /**
   * Computed, so the markup is parsed again only when the post changes.
   */
  protected readonly content = computed(() => withoutHints(this.post().content.rendered));

  ngOnInit(): void {
    // The app may have started without a network.
    if (!this.api.Categories.length) void this.api.getCategories();
    void this.getRelated();
  }

  /**
   * The added Z makes the date count as UTC. Where date_gmt is missing or is
   * "0000-00-00T00:00:00", parsing gives NaN, which is falsy, so the site's local date is used
   * instead.
   */
  protected age(): string {
    const { date, date_gmt } = this.post();
    // Read by the device's zone, the site's own time may be to come.
    const published = Date.parse(`${date_gmt}Z`) || Date.parse(date);
    // A time still ahead is brought back to the present, so a date 15 hours to come reads as
    // "now".
    return this.dates.timeAgo(this.time.atMostNow(published));
  }

  private async getRelated(): Promise<void> {
    // Only the first category counts. A post without any returns before the loading flag is set,
    // and the related list stays empty.
    const [category] = this.post().categories;
    if (category === undefined) return;
    this.isLoading.set(true);
    const related = this.api.getPosts(`posts?_embed&categories=${category}`);
    // A failed request counts as an empty list, so the loading flag is cleared in that case too.
    this.relatedItems.set(await related.catch(() => []));
    this.isLoading.set(false);
  }

  protected openFullPost(post: Post): Promise<void> {
    return this.stack.push('FullpostPage', { post });
  }

  protected sharePost(title: string, posturl: string): void {
    // Whoever closes the share sheet has not failed.
    this.share.share({ text: title, url: posturl }).catch(() => undefined);
  }
}

/** Leaves out the paragraphs that only make sense on the site itself. */
function withoutHints(markup: string): string {
  const { body } = new DOMParser().parseFromString(markup, 'text/html');
  // The result of querySelectorAll is a fixed list, so removing paragraphs on the way skips none.
  for (const paragraph of body.querySelectorAll('p')) {
    // The words may stand anywhere in the text, and case matters: a paragraph "Source: a
    // newspaper" goes as a whole, while one with "source:" stays.
    if (/Also read:|Source:/.test(paragraph.textContent)) paragraph.remove();
  }
  return body.innerHTML;
}
