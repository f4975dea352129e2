/*
 * Lists log entries up to a chosen weight and offers to hand the whole log over. On entering, the
 * weight comes from the config or the logger's default, and passes through setOptionSelected,
 * which updates the slider value, the list and the config together. Handing over takes two steps,
 * a menu and then a warning, and LogExport does the work once the user has agreed. What it hands
 * over doesn't depend on the chosen weight.
 */
import { Component, inject, signal } from '@angular/core';
import { IonButton, IonFooter, IonIcon, IonRange } from '@ionic/angular';
import { ellipsisHorizontal } from 'ionicons/icons';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { ActionSheetProvider } from '../../../../providers/action-sheet/action-sheet.provider';
import { ConfigProvider } from '../../../../providers/config/config.provider';
import { ErrorSheetProvider } from '../../../../providers/error-sheet/error-sheet.provider';
import { type LogEntry, Logger } from '../../../../providers/logger/logger';
import { OverlayProvider } from '../../../../providers/overlay/overlay.provider';
import { PlatformProvider } from '../../../../providers/platform/platform.provider';
import { TranslateProvider } from '../../../../providers/translate/translate.provider';
import { PAGE_FRAME } from '../../../page-frame';
import { LogExport } from './log-export';

/** What the app has noted since it started, up to a level that the user chooses. */
@Component({
  selector: 'page-session-log',
  imports: [IonButton, IonFooter, IonIcon, IonRange, PAGE_FRAME, TranslatePipe],
  templateUrl: './session-log.page.html',
})
export class SessionLogPage {
  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly config = inject(ConfigProvider);
  private readonly logExport = inject(LogExport);
  private readonly logger = inject(Logger);
  private readonly overlays = inject(OverlayProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly translate = inject(TranslateProvider);

  /**
   * Decides both the label in the menu and what happens after the warning, so that the two agree.
   */
  private readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;
  protected readonly menuIcon = ellipsisHorizontal;
  protected readonly logOptions = this.logger.getLevels();
  /**
   * Holds the default until ionViewWillEnter has looked up the stored choice.
   */
  protected readonly filterValue = signal(this.logger.getDefaultWeight().weight);
  protected readonly filteredLogs = signal<readonly LogEntry[]>([]);

  constructor() {
    this.logger.info('Loaded: SessionLogPage');
  }

  ionViewWillEnter(): void {
    // With no log part in the config the weight is undefined. The default steps in whenever
    // getWeight finds no level, but a level of weight 0 is kept, since ?? looks at the level
    // object and not at its number.
    const { weight } = this.config.get().log ?? {};
    const chosen = this.logger.getWeight(weight) ?? this.logger.getDefaultWeight();
    // Goes the same way as a choice by the user, so a default that was fallen back on is stored,
    // too.
    this.setOptionSelected(chosen.weight);
  }

  protected setOptionSelected(weight: number): void {
    this.filterValue.set(weight);
    // A snapshot: entries noted later show up at the next choice or the next time the page is
    // entered.
    this.filteredLogs.set(this.logExport.filterLogs(weight));
    this.config.set({ log: { weight } });
  }

  protected showOptionsMenu(): void {
    const text = this.isPhoneShell
      ? this.translate.instant('Share logs')
      : this.translate.instant('Download logs');
    this.overlays.openActionSheet({ buttons: [{ text, handler: () => this.showWarningModal() }] });
  }

  private showWarningModal(): void {
    const sheet = this.sheets.createInfoSheet('sensitive-info');
    // Registered before the sheet is presented, so no answer can be missed.
    sheet.onDidDismiss((hasAgreed) => {
      if (!hasAgreed) return;
      const done = this.isPhoneShell ? this.logExport.sendLogs() : this.logExport.download();
      // Both are async methods, so an error thrown while the text is built lands here as well.
      // Failed sharing doesn't, because LogExport has already caught it.
      done.catch((error) => {
        this.logger.error('Could not hand over the log:', error);
        void this.errorSheet.tell(error);
      });
    });
    void sheet.present();
  }
}
