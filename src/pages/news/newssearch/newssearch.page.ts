/*
 * Searches posts by text and gathers the results in a PostList, five to a page. A new text empties
 * that list and starts it again with the text as part of the query, and answers to an earlier
 * search that come late are dropped by the list. A result opens in full on the page stack.
 */
import { DatePipe } from '@angular/common';
import { Component, inject } from '@angular/core';
import {
  IonBadge,
  IonButton,
  IonButtons,
  IonCard,
  IonCardContent,
  IonCardHeader,
  IonCardTitle,
  IonContent,
  IonHeader,
  IonIcon,
  IonSearchbar,
  IonSpinner,
  IonToolbar,
} from '@ionic/angular';
import { timeOutline } from 'ionicons/icons';
import { BackButtonComponent } from '../../../components/back-button/back-button.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { SearchName } from '../../../directives/search-name/search-name';
import { ApiProvider, type Post } from '../../../providers/api/api.provider';
import { Logger } from '../../../providers/logger/logger';
import { PostList } from '../post-list';

/** Finds posts by their words. */
@Component({
  selector: 'page-newssearch',
  imports: [
    DatePipe,
    BackButtonComponent,
    IonBadge,
    IonButton,
    IonButtons,
    IonCard,
    IonCardContent,
    IonCardHeader,
    IonCardTitle,
    IonContent,
    IonHeader,
    IonIcon,
    IonSearchbar,
    IonSpinner,
    IonToolbar,
    SearchName,
  ],
  templateUrl: './newssearch.page.html',
})
export class NewssearchPage {
  protected readonly icons = { timeOutline };
  protected readonly api = inject(ApiProvider);
  private readonly stack = inject(PageStack);

  /**
   * Initializers run in order, so this must stay below the api field that it uses.
   */
  protected readonly list = new PostList(this.api, inject(Logger), 5);

  protected onSearch(text: string): void {
    // Emptied for a blank text as well, so that old results go away although nothing new is asked
    // for.
    this.list.clear();
    // Without the encoding, a text such as "a&b" would end the parameter at the "&"; it is sent as
    // "a%26b".
    if (text) void this.list.start(`&search=${encodeURIComponent(text)}`);
  }

  /** The names of at most three categories of a post. The first one counts even without a name. */
  protected categoryNames({ categories }: Post): string[] {
    // Where the first three ids give "", "Tech" and "", the result is "" and "Tech": the first
    // stays by its index, the third is dropped, and a fourth id is not looked up.
    const names = categories.slice(0, 3).map((id) => this.api.getCatName(id));
    return names.filter((name, index) => name || !index);
  }

  protected openFullPost(post: Post): Promise<void> {
    return this.stack.push('FullpostPage', { post });
  }
}
