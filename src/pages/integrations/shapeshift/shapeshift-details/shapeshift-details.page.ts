/*
 * Presents one swap record that is handed in as an input, and derives its status entry and the
 * parts of its amount through computed signals. Two actions work on the record: one removes it
 * through the swap provider, the other opens a payout transaction in a block explorer. The page
 * closes itself only after a removal has succeeded; a failed one leaves it open and is reported
 * instead.
 */
import { Component, computed, inject, input } from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { BarCloseButton } from '../../../../components/bar-close-button/bar-close-button.component';
import { CopyToClipboard } from '../../../../directives/copy-to-clipboard/copy-to-clipboard';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { DateFormat } from '../../../../platform/date-format/date-format';
import { ConfigProvider } from '../../../../providers/config/config.provider';
import { ExternalLinkProvider } from '../../../../providers/external-link/external-link.provider';
import { Logger } from '../../../../providers/logger/logger';
import { Overlay } from '../../../../providers/overlay/overlay';
import { SaveFailureProvider } from '../../../../providers/save-failure/save-failure.provider';
import {
  ShapeshiftProvider,
  type ShiftRecord,
} from '../../../../providers/shapeshift/shapeshift.provider';
import { SHIFT_STATUS } from '../shift-status';

/** All that is known of one swap. */
@Component({
  selector: 'page-shapeshift-details',
  imports: [
    BarCloseButton,
    CopyToClipboard,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: './shapeshift-details.page.html',
})
export class ShapeshiftDetailsPage {
  /** The record of the list, whose status may change meanwhile. */
  readonly ssData = input.required<ShiftRecord>();

  protected readonly dates = inject(DateFormat);
  /**
   * The lookup is by the status text of the record. ShapeshiftPage writes new answers into the
   * same object, so the input itself does not change when the status does.
   */
  protected readonly status = computed(() => SHIFT_STATUS.get(this.ssData().status));
  /** "0.015" and "BTC". */
  protected readonly amount = computed(() => (this.ssData().amount ?? '').split(' '));

  private readonly defaults = inject(ConfigProvider).getDefaults();
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly overlay = inject(Overlay);
  private readonly saveFailure = inject(SaveFailureProvider);
  private readonly shapeshift = inject(ShapeshiftProvider);

  constructor() {
    inject(Logger).info('Loaded: ShapeshiftDetailsPage');
  }

  close(): void {
    void this.overlay.dismiss();
  }

  /** Forgets the swap. The service goes on with it. */
  remove(): void {
    // The second argument turns the save into a removal. The page must wait for the callback:
    // closing earlier would hide a failure from the user.
    this.shapeshift.saveShapeshift(this.ssData(), { remove: true }, (error) => {
      if (error) this.saveFailure.tell(error);
      else this.close();
    });
  }

  /** Shows the payout in the explorer of its coin. */
  openTransaction(id: string): void {
    const { btc, bch } = this.defaults.blockExplorerUrl;
    // Keys are upper case, so an outgoing type of "btc" is raised to "BTC" before the lookup. A
    // record without that type looks up an empty key, finds no explorer, and the method does
    // nothing.
    const explorer = new Map([
      ['BTC', btc],
      ['BCH', bch],
    ]).get(this.ssData().outgoingType?.toUpperCase() ?? '');
    // The configured value is put directly before "mainnet", so it has to end in its own slash.
    if (explorer) void this.externalLinks.open(`https://${explorer}mainnet/tx/${id}`);
  }
}
