/*
 * Renders one server message as a card, leaving out each part the message doesn't have. The
 * category serves both as the card's CSS class and as the key of its icon. A link opens through
 * the external link provider, while closing is merely reported to the parent.
 */
import { Component, inject, input, output } from '@angular/core';
import { IonButton, IonCard, IonIcon } from '@ionic/angular';
import { alertCircleOutline, informationCircleOutline } from 'ionicons/icons';
import { CloseButton } from '../../../components/close-button/close-button.component';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { ExternalLinkProvider } from '../../../providers/external-link/external-link.provider';
import type { ServerMessage } from '../../../providers/wallet-refresh/wallet-refresh.provider';

/** A message to everyone, as it was sent. */
@Component({
  selector: 'server-message-card',
  imports: [CloseButton, IonButton, IonCard, IonIcon, TranslatePipe],
  template: `
    @let message = this.message();
    <ion-card [class]="message.category">
      @if (message.category; as category) {
        <ion-icon class="sign" [icon]="signs[category]" aria-hidden="true" />
      }
      <div class="text">
        @if (message.title) {
          <h2>{{ message.title }}</h2>
        }
        @if (message.body) {
          <p>{{ message.body }}</p>
        }
        @if (message.link; as link) {
          <ion-button size="small" fill="clear" (click)="openServerMessageLink(link)">
            {{ message.linkText || ('Learn more' | translate) }}
          </ion-button>
        }
      </div>
      @if (message.dismissible) {
        <close-button (click)="dismiss.emit()" />
      }
    </ion-card>
  `,
})
export class ServerMessageCard {
  readonly message = input.required<ServerMessage>();
  /**
   * Emitted from the close button, which exists just for dismissible messages. The card doesn't
   * hide itself; it stays until the parent takes it away.
   */
  readonly dismiss = output();

  private readonly externalLink = inject(ExternalLinkProvider);

  /**
   * The keys must match the message categories, as the template looks the icon up by them.
   */
  protected readonly signs = { critical: alertCircleOutline, info: informationCircleOutline };

  protected openServerMessageLink(url: string): void {
    void this.externalLink.open(url);
  }
}
