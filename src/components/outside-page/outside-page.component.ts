import { Component, computed, inject, input } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { ExternalLinkProvider } from '../../providers/external-link/external-link.provider';
import { PlatformProvider } from '../../providers/platform/platform.provider';

/** A page that others run, within the app. It can't put itself in the place of the app. */
@Component({
  selector: 'outside-page',
  imports: [IonButton, TranslatePipe],
  template: `
    @if (opensAbove) {
      <div class="state">
        <img src="assets/img/tabs/chat.svg" width="200" height="120" alt="" />
        <h2>{{ label() }}</h2>
        <ion-button (click)="open()">{{ 'Open' | translate }}</ion-button>
      </div>
    } @else {
      <iframe
        sandbox="allow-forms allow-popups allow-same-origin allow-scripts"
        [attr.name]="name()"
        [title]="label()"
        [style.height]="height()"
        [src]="safeAddress()"
      ></iframe>
    }
  `,
})
export class OutsidePageComponent {
  readonly address = input.required<string>();
  readonly label = input.required<string>();
  readonly name = input<string>();
  /** The height of the frame, as in a style sheet. */
  readonly height = input<string | null>(null);

  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly platform = inject(PlatformProvider);
  private readonly sanitizer = inject(DomSanitizer);

  /**
   * An iPhone's web view lets every frame call the phone. `shells/phones/app-messages.ts` ends that,
   * but no device has proved it yet.
   */
  protected readonly opensAbove = this.platform.isPhoneShell && this.platform.isIOS;

  protected readonly safeAddress = computed(() =>
    this.sanitizer.bypassSecurityTrustResourceUrl(
      /^https?:/i.test(this.address()) ? this.address() : 'about:blank',
    ),
  );

  protected open(): void {
    void this.externalLinks.openAbove(this.address());
  }
}
