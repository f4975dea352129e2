/*
 * Draws the result of a flow as a picture, a heading and a comment, with a button that asks
 * `Overlay` to dismiss. The `cssClass` input decides both the class of the host and the picture,
 * so the two agree. Without `finishText` the heading speaks of a sent payment.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonContent, IonFooter } from '@ionic/angular';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { Overlay } from '../../providers/overlay/overlay';

/** How a flow ended. Opened with `FINISH_MODAL`, it stays above whatever opens later. */
@Component({
  selector: 'page-finish',
  imports: [IonContent, IonFooter, TranslatePipe],
  template: `
    <ion-content>
      <div class="state">
        <img [src]="picture()" alt="" />
        <h1>{{ finishText() ?? ('Payment Sent' | translate) }}</h1>
        <p>{{ finishComment() }}</p>
      </div>
    </ion-content>
    <ion-footer><button type="button" (click)="close()">OK</button></ion-footer>
  `,
  host: { '[class]': 'kind()' },
})
export class FinishModalPage {
  /** Translated already, as is the comment. */
  readonly finishText = input<string | null>();
  readonly finishComment = input<string | null>();
  /** "success", "warning", "danger" or "primary". */
  readonly cssClass = input<string | null>();

  /**
   * `||` rather than `??`, so that an empty string counts as success too.
   */
  protected readonly kind = computed(() => this.cssClass() || 'success');
  protected readonly picture = computed(() => {
    // "warning" and "danger" are not in the table and both get `warning.svg`, while "primary" gets
    // `check.svg`.
    const pictures: Record<string, string> = { success: 'success', primary: 'check' };
    return `assets/img/finish/${pictures[this.kind()] ?? 'warning'}.svg`;
  });

  private readonly overlay = inject(Overlay);

  close(): void {
    void this.overlay.dismiss();
  }
}
