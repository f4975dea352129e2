/*
 * Shows a bought card and keeps it current. The signal giftCard starts from the input and is
 * replaced by later updates; most of what the template shows is computed from it and from
 * cardConfig. Opening fetches the config first, because updateGiftCard does nothing without it.
 * After that, a pull to refresh and new blocks, while the page is in view, ask for the card again.
 * Redeeming, printing and sharing end in an external link, a sheet, the browser's print dialog or
 * the phone's share sheet.
 */
import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  OnInit,
  computed,
  inject,
  input,
  linkedSignal,
  signal,
  viewChild,
} from '@angular/core';
import { IonButton, IonIcon, IonRefresher, IonRefresherContent } from '@ionic/angular';
import { ellipsisVertical } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { CopyToClipboard } from '../../../../directives/copy-to-clipboard/copy-to-clipboard';
import { translatable } from '../../../../models/translatable';
import { FormatCurrencyPipe } from '../../../../pipes/format-currency.pipe';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { DateFormat } from '../../../../platform/date-format/date-format';
import { Share } from '../../../../platform/share/share';
import { ActionSheetProvider } from '../../../../providers/action-sheet/action-sheet.provider';
import { EventsProvider } from '../../../../providers/events/events.provider';
import { ExternalLinkProvider } from '../../../../providers/external-link/external-link.provider';
import type { CardConfig, GiftCard } from '../../../../providers/gift-card/gift-card';
import { GiftCardProvider } from '../../../../providers/gift-card/gift-card.provider';
import { Logger } from '../../../../providers/logger/logger';
import { PlatformProvider } from '../../../../providers/platform/platform.provider';
import { forbidPictures } from '../../../../providers/privacy/forbid-pictures';
import { SaveFailureProvider } from '../../../../providers/save-failure/save-failure.provider';
import { PAGE_FRAME } from '../../../page-frame';
import { BarCodeComponent } from './bar-code/bar-code';
import { CardTermsComponent } from './card-terms/card-terms';
import { PrintableCardComponent } from './printable-card/printable-card';

const AWAITED = translatable('Awaiting payment to confirm');
const FAILED = translatable('Could not get claim code. Please contact Quenro support.');

/** By the status of a card without a code. Old records know of more than there are now. */
const PROBLEMS = new Map<string, string>([
  ['PENDING', AWAITED],
  ['invalid', AWAITED],
  ['expired', AWAITED],
  ['FAILURE', FAILED],
  ['RESEND', FAILED],
]);
/**
 * Kept apart from PROBLEMS because it is consulted for cards that do have a code.
 */
const CANCELED = new Map<string, string>([['Canceled', translatable('Gift card canceled')]]);

/** Their PINs are of no use to people. */
const BRANDS_WITHOUT_PIN = ['Amazon.com', 'Amazon.co.jp', 'Mercado Livre'];

/** A gift card that was bought: its code, or what keeps it, and ways to spend it. */
@Component({
  selector: 'card-details-page',
  imports: [
    BarCodeComponent,
    CardTermsComponent,
    CopyToClipboard,
    FormatCurrencyPipe,
    IonButton,
    IonIcon,
    IonRefresher,
    IonRefresherContent,
    NgTemplateOutlet,
    PAGE_FRAME,
    PrintableCardComponent,
    TranslatePipe,
  ],
  templateUrl: './card-details.page.html',
})
export class CardDetailsPage implements OnInit {
  /** As it was when the page opened. */
  readonly card = input.required<GiftCard>();
  /** As it is now. */
  protected readonly giftCard = linkedSignal(() => this.card());
  /** Undefined until it is found. */
  readonly cardConfig = signal<CardConfig | undefined>(undefined);

  protected readonly icons = { ellipsisVertical };
  protected readonly dates = inject(DateFormat);
  private readonly events = inject(EventsProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly giftCards = inject(GiftCardProvider);
  private readonly logger = inject(Logger);
  private readonly platform = inject(PlatformProvider);
  private readonly saveFailure = inject(SaveFailureProvider);
  private readonly shareSheet = inject(Share);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack);
  /**
   * Undefined while the template holds no printable card; printOnPhone then stops.
   */
  private readonly printableCard = viewChild(PrintableCardComponent);

  /** The code is behind a link. */
  readonly showClaimLinkUI = computed(() => {
    // A brand of type "link" counts even if the card has a code. For other types, a missing code
    // is what makes this true. Both need a known config and the status SUCCESS.
    const { claimCode, status } = this.giftCard();
    const type = this.cardConfig()?.defaultClaimCodeType;
    return !!this.cardConfig() && (type === 'link' || !claimCode) && status === 'SUCCESS';
  });
  readonly showBarcode = computed(() => this.cardConfig()?.defaultClaimCodeType === 'barcode');
  readonly hasPin = computed(() => {
    const { name, pin } = this.giftCard();
    return !this.cardConfig()?.hidePin && !!pin && !BRANDS_WITHOUT_PIN.includes(name);
  });
  protected readonly canBeUsed = computed(() => {
    const { archived, claimCode, claimLink, status } = this.giftCard();
    // Either a code or a link is enough.
    return status !== 'PENDING' && !archived && !!(claimCode || claimLink);
  });
  /** What keeps the code from being shown. */
  protected readonly problem = computed(() => {
    const { claimCode, status } = this.giftCard();
    // Statuses in PROBLEMS matter only without a code: FAILURE with a code gives undefined here.
    // SUCCESS without a code has no entry either; showClaimLinkUI covers that case.
    if (!claimCode) return PROBLEMS.get(status);
    return CANCELED.get(status);
  });
  /** What comes into sight later fades in. */
  protected readonly hasOpened = signal(false);

  constructor() {
    forbidPictures();
  }

  /**
   * Required inputs can be read from here on; in the constructor, reading card would throw.
   */
  ngOnInit(): void {
    void this.open();
  }

  private async open(): Promise<void> {
    this.cardConfig.set(await this.giftCards.getCardConfig(this.card().name));
    await this.updateGiftCard();
  }

  ionViewWillEnter(): void {
    // Paired with ionViewWillLeave, so that a page out of view doesn't react to blocks.
    this.events.subscribe('twsEvent', this.twsEventHandler);
  }

  ionViewDidEnter(): void {
    this.hasOpened.set(true);
  }

  ionViewWillLeave(): void {
    this.events.unsubscribe('twsEvent', this.twsEventHandler);
  }

  protected doRefresh(refresher: IonRefresher): void {
    void this.updateGiftCard();
    // The spinner goes after two seconds, whether or not the answer has come; the update carries
    // on by itself.
    setTimeout(() => void refresher.complete(), 2000);
  }

  protected copyCode(claimCode: string): void {
    // The code can be copied before the config is known, and the sheet then gets an empty object.
    const cardConfig = this.cardConfig() ?? {};
    const params = { claimCode, cardConfig };
    void this.sheets.createInfoSheet('copied-gift-card-claim-code', params).present();
  }

  protected redeem(): void {
    const { claimCode = '' } = this.giftCard();
    // Must be called only once cardConfig is set, as an undefined one can't be taken apart.
    const { printRequired, redeemUrl } = this.cardConfig()!;
    // The order is a ranking: a redeem address wins over printing, and copying is what remains.
    // The code is appended as it is, so an address ending in "code=" and the code "AB12" give
    // "code=AB12".
    if (redeemUrl) this.openExternalLink(redeemUrl + claimCode);
    else if (printRequired) this.print();
    else this.copyCode(claimCode);
  }

  protected viewRedemptionCode(): void {
    this.openExternalLink(this.giftCard().claimLink);
  }

  protected openArchiveSheet(): void {
    const sheet = this.sheets.createInfoSheet('archive-gift-card');
    sheet.onDidDismiss((isConfirmed) => {
      // tell is handed over without its object, so it must not depend on being called as a method.
      if (isConfirmed) this.archive().catch(this.saveFailure.tell);
    });
    void sheet.present();
  }

  protected showMoreOptions(): void {
    // The sheet's options and the invoice link use the card as it is now. The other choices read
    // giftCard again, and so see an update that came while the sheet was open.
    const card = this.giftCard();
    // In the Android app, printing means opening the claim link, as printOnPhone shows, so a card
    // without one has nothing to print.
    const hidePrint = !card.claimLink && this.platform.isAndroid;
    const showShare = this.platform.isPhoneShell && !!(card.claimLink || card.claimCode);
    const sheet = this.sheets.createOptionsSheet('gift-card-options', {
      card,
      hidePrint,
      showShare,
    });
    sheet.onDidDismiss((option) => {
      if (option === 'archive') this.openArchiveSheet();
      else if (option === 'unarchive') this.unarchive().catch(this.saveFailure.tell);
      else if (option === 'view-invoice') this.openExternalLink(card.invoiceUrl);
      else if (option === 'share-code') this.shareCode();
      // The sheet must be gone from the page by then.
      else if (option === 'print-card') setTimeout(() => this.print(), 200);
    });
    void sheet.present();
  }

  private async updateGiftCard(): Promise<void> {
    const cardConfig = this.cardConfig();
    if (!cardConfig) return;
    const card = this.giftCard();
    // True only for a bar code brand whose card has no picture yet.
    const isImageMissing = cardConfig.defaultClaimCodeType === 'barcode' && !card.barcodeImage;
    const updates = this.giftCards.updatePendingGiftCards([card], isImageMissing);
    try {
      // Takes the first answer and drops the subscription. A stream that ends without a value
      // would make firstValueFrom reject; the default puts the current card in its place.
      this.giftCard.set(await firstValueFrom(updates, { defaultValue: this.giftCard() }));
    } catch (error) {
      // The card stays as it was, and the next refresh or block asks again.
      this.logger.warn('Could not ask about the gift card:', error);
    }
  }

  private async archive(): Promise<void> {
    // The page closes only after the card is archived. If that fails, pop isn't reached, and the
    // caller reports the error.
    await this.giftCards.archiveCard(this.giftCard());
    await this.stack.pop();
  }

  private async unarchive(): Promise<void> {
    await this.giftCards.unarchiveCard(this.giftCard());
    // A signal compares objects by identity, so a field changed in place would go unnoticed; hence
    // the copy.
    this.giftCard.update((card) => ({ ...card, archived: false }));
  }

  private print(): void {
    // Outside the phone app, the browser prints the page itself.
    if (this.platform.isPhoneShell) void this.printOnPhone();
    else window.print();
  }

  private async printOnPhone(): Promise<void> {
    if (this.platform.isAndroid) return this.openExternalLink(this.giftCard().claimLink);
    const image = this.printableCard()?.getPrintableImage();
    if (!image) return;
    // The image is a data URL, and only what follows the comma is the content:
    // "data:image/png;base64,AAAA" gives "AAAA".
    const file = { name: 'gift-card.png', base64: image.split(',')[1] };
    await this.share({ subject: 'gift-card', file });
  }

  private shareCode(): void {
    const { claimCode, claimLink } = this.giftCard();
    // A link wins over the code if the card has both.
    void this.share({ text: claimLink || claimCode });
  }

  private async share(shared: Parameters<Share['share']>[0]): Promise<void> {
    // Phones also fail when the user closes the sheet.
    await this.shareSheet
      .share(shared)
      .catch(() => this.logger.warn('The gift card was not shared'));
  }

  private openExternalLink(url: string | undefined): void {
    // Links are optional on a card, and without one nothing opens.
    if (url) void this.externalLinks.open(url);
  }

  /**
   * An arrow function in a field keeps this bound to the page, and gives subscribe and unsubscribe
   * the very same function.
   */
  private readonly twsEventHandler = (_walletId: string, type: string): void => {
    // A new block may confirm the payment that a pending card waits for.
    if (type === 'NewBlock') void this.updateGiftCard();
  };
}
