import { Component, ElementRef, OnDestroy, inject, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { helpCircleOutline } from 'ionicons/icons';
import { OutsidePageComponent } from '../../../components/outside-page/outside-page.component';
import { env } from '../../../environments/environment';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { PAGE_FRAME } from '../../page-frame';

/** The chat with the support, which others run. Also the root of a tab. */
@Component({
  selector: 'page-live-chat',
  imports: [IonIcon, OutsidePageComponent, PAGE_FRAME, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>
          <ion-icon [icon]="icon" aria-hidden="true" />
          {{ 'Live Chat' | translate }}
        </ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content [scrollY]="false">
      <outside-page [address]="chat" [label]="'Live Chat' | translate" [height]="innerHeight()" />
    </ion-content>
  `,
})
export class LiveChatPage implements OnDestroy {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected readonly icon = helpCircleOutline;
  protected readonly chat = env.liveChat;
  protected readonly innerHeight = signal<string | null>(null);
  /** Waits until the page is in its place. */
  private readonly timer = setTimeout(() => this.fillPage(), 500);

  /**
   * The page had no height if another tab was shown when it was measured. It has one once it is
   * drawn.
   */
  ionViewDidEnter(): void {
    if (this.innerHeight() === '0px') requestAnimationFrame(() => this.fillPage());
  }

  ngOnDestroy(): void {
    clearTimeout(this.timer);
  }

  private fillPage(): void {
    this.innerHeight.set(`${this.element.querySelector('ion-content')!.clientHeight}px`);
  }
}
