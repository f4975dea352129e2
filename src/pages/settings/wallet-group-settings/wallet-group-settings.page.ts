/*
 * Shows and changes the settings of one key, or of the wallets without one, as chosen by `keyId`.
 * The group is derived from the profile, while the wallet list and the encryption switch are
 * signals that are filled when the page is entered and then changed by its handlers. A change of
 * encryption goes to the key provider and ends by reading the group's own flag again. Reordering
 * changes the list first and then stores the positions. Most other handlers push a page and hand
 * it the `keyId` or the id of a wallet.
 */
import {
  Component,
  Injector,
  afterNextRender,
  computed,
  inject,
  input,
  signal,
} from '@angular/core';
import {
  IonButton,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
  IonNote,
  IonReorder,
  IonReorderGroup,
  IonToggle,
  type ReorderEndCustomEvent,
} from '@ionic/angular';
import { addOutline, helpCircleOutline } from 'ionicons/icons';
import {
  ExpandableHeaderComponent,
  ExpandableHeaderPrimaryComponent,
} from '../../../components/expandable-header/expandable-header.component';
import { LabelTip } from '../../../components/label-tip/label-tip.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { RevealAtScrollPosition } from '../../../directives/reveal-at-scroll-pos/reveal-at-scroll-pos';
import { WalletCoin } from '../../../directives/wallet-coin/wallet-coin';
import { env } from '../../../environments/environment';
import { drawn } from '../../../models/wait';
import type { Wallet } from '../../../models/wallet';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { ErrorSheetProvider } from '../../../providers/error-sheet/error-sheet.provider';
import { ExternalLinkProvider } from '../../../providers/external-link/external-link.provider';
import { KeyProvider } from '../../../providers/key/key.provider';
import { Logger } from '../../../providers/logger/logger';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { KeyBackup } from '../../backup/key-backup';
import { PAGE_FRAME } from '../../page-frame';

/** The settings of a key and its wallets, or the list of the wallets that have none. */
@Component({
  selector: 'page-wallet-group-settings',
  imports: [
    ExpandableHeaderComponent,
    ExpandableHeaderPrimaryComponent,
    IonButton,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonNote,
    IonReorder,
    IonReorderGroup,
    IonToggle,
    LabelTip,
    PAGE_FRAME,
    RevealAtScrollPosition,
    TranslatePipe,
    WalletCoin,
  ],
  templateUrl: './wallet-group-settings.page.html',
})
export class WalletGroupSettingsPage {
  /** Or `read-only`. */
  readonly keyId = input.required<string>();

  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly injector = inject(Injector);
  private readonly keyBackup = inject(KeyBackup);
  private readonly keys = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly overlays = inject(OverlayProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);

  protected readonly icons = { addOutline, helpCircleOutline };
  protected readonly encryptPasswordHelp = env.encryptPasswordHelp;

  /**
   * The `!` makes it a precondition that the profile has a group for `keyId`; `title`,
   * `ionViewWillEnter` and `encryptChange` use the group without a check.
   */
  protected readonly walletsGroup = computed(() => this.profile.getWalletGroup(this.keyId())!);
  protected readonly title = computed(() =>
    this.walletsGroup().canSign
      ? this.translate.instant('Key Settings')
      : this.translate.instant('Read Only Wallets'),
  );
  /** Hidden ones too. */
  protected readonly wallets = signal<readonly Wallet[]>([]);
  /**
   * What the switch shows. During a change this is the wish, not yet the state of the key.
   */
  protected readonly encryptEnabled = signal(false);
  protected readonly showReorder = signal(false);

  constructor() {
    this.logger.info('Loaded:  WalletGroupSettingsPage');
  }

  /**
   * The values are read here and not in the constructor, since a required input throws when it is
   * read before Angular has set it. As this runs on entering, it also picks up what was changed on
   * a page that lay on top.
   */
  ionViewWillEnter(): void {
    this.wallets.set(this.profile.getWalletsFromGroup({ keyId: this.keyId(), showHidden: true }));
    this.encryptEnabled.set(this.walletsGroup().isPrivKeyEncrypted);
  }

  /**
   * Shows the wish at once, then changes the key, and finally shows the state of the group. If the
   * wish equals that state, nothing more runs. An error while the old profile is removed skips the
   * encryption or decryption too, and is told in the sheet.
   */
  protected async encryptChange(enabled: boolean): Promise<void> {
    this.encryptEnabled.set(enabled);
    const group = this.walletsGroup();
    if (enabled === group.isPrivKeyEncrypted) return;
    try {
      // The profile of an earlier version holds recovery phrases in plain text.
      await this.profile.removeProfileLegacy();
      await (enabled ? this.keys.encrypt(this.keyId()) : this.keys.decrypt(this.keyId()));
      this.logger.debug(enabled ? 'Key encrypted' : 'Key decrypted');
    } catch (error) {
      const title = enabled
        ? this.translate.instant('Could not encrypt wallet')
        : this.translate.instant('Could not decrypt wallet');
      this.showErrorInfoSheet(error, title);
      // The switch has turned itself, and turns back only if it was drawn so.
      await drawn();
    }
    // Takes the group's flag instead of `enabled`. If encrypting failed and the flag is still
    // false, the signal goes from true to false and the switch follows it.
    this.encryptEnabled.set(group.isPrivKeyEncrypted);
  }

  protected reorder(): void {
    this.showReorder.update((shown) => !shown);
  }

  protected reorderAccounts({ detail }: ReorderEndCustomEvent): void {
    // The lines follow the list, so the framework must not move them as well.
    detail.complete(false);
    this.move(detail.from, detail.to);
  }

  /**
   * `to` may lie outside the list: with three wallets, -1 and 3 hold none, so nothing moves,
   * though the default action of the key is already stopped.
   */
  protected moveByKey(event: Event, from: number, to: number): void {
    event.preventDefault();
    if (!this.wallets()[to]) return;
    this.move(from, to);
    // A line that moves loses the focus.
    const handle = event.target as HTMLElement;
    // Waits for the render that moves the line, as a focus set earlier would be lost with the
    // move. The injector is passed because an event handler runs outside an injection context.
    afterNextRender(() => handle.focus(), { injector: this.injector });
  }

  private move(from: number, to: number): void {
    // Works on a copy, as a signal that is set to the same array tells nobody of a change.
    const wallets = [...this.wallets()];
    // The inner `splice` runs first, so `to` counts in the list without the moved wallet. With A,
    // B, C, D, from 0 to 2: A is taken out, B, C, D remain, and A goes in at index 2, which gives
    // B, C, A, D.
    wallets.splice(to, 0, ...wallets.splice(from, 1));
    this.wallets.set(wallets);
    // Each wallet gets its index anew, as one move shifts all those between the two places. Hidden
    // wallets are in the list and so take part in the numbering.
    wallets.forEach(({ id }, index) => void this.profile.setWalletOrder(id, index));
  }

  protected openBackupSettings(): void {
    // The backup is opened with the first wallet, so the list must be filled by then.
    const [wallet] = this.wallets();
    this.logger.log('Root path:', wallet.credentials.rootPath);
    this.keyBackup.open(this.stack, wallet);
  }

  protected openWalletSettings(walletId: string): void {
    void this.stack.push('WalletSettingsPage', { walletId });
  }

  protected goToAddPage(): void {
    void this.stack.push('AddPage', { keyId: this.keyId() });
  }

  protected openWalletGroupName(): void {
    void this.stack.push('WalletGroupNamePage', { keyId: this.keyId() });
  }

  protected openQrExport(): void {
    void this.stack.push('WalletGroupQrExportPage', { keyId: this.keyId() });
  }

  protected openWalletGroupExtendedPrivateKey(): void {
    void this.stack.push('WalletGroupExtendedPrivateKeyPage', { keyId: this.keyId() });
  }

  protected openWalletGroupDelete(): void {
    void this.stack.push('WalletGroupDeletePage', { keyId: this.keyId() });
  }

  protected showKeyOnboardingSlides(): void {
    this.overlays.openModal('WalletGroupOnboardingPage');
  }

  protected openSupportEncryptPassword(event: Event): void {
    event.preventDefault();
    void this.externalLinks.openAfterAsking(
      this.encryptPasswordHelp,
      this.translate.instant('Read more in our support page'),
    );
  }

  private showErrorInfoSheet(error: unknown, title: string): void {
    this.logger.warn('Could not encrypt/decrypt group wallets:', error);
    void this.errorSheet.tell(error, title);
  }
}
