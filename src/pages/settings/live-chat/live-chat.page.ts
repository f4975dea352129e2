import { Component, ElementRef, OnDestroy, inject, signal } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';
import {
  IonBackButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonIcon,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { helpCircleOutline } from 'ionicons/icons';
import { env } from '../../../environments/environment';
import { TranslatePipe } from '../../../pipes/translate.pipe';

/** The chat with the support, which others run. Also the root of a tab. */
@Component({
  selector: 'page-live-chat',
  imports: [
    IonBackButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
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
      <iframe
        [src]="chat"
        [title]="'Live Chat' | translate"
        [style.height]="innerHeight()"
      ></iframe>
    </ion-content>
  `,
})
export class LiveChatPage implements OnDestroy {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected readonly icon = helpCircleOutline;
  protected readonly chat = inject(DomSanitizer).bypassSecurityTrustResourceUrl(env.liveChat);
  protected readonly innerHeight = signal<string | null>(null);
  /** By then the page is in its place. */
  private readonly timer = setTimeout(() => this.fillPage(), 500);

  /** On another tab by then, the page had no height. It has one again once it is drawn. */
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
