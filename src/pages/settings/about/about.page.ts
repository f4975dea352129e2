/*
 * Shows the version and commit hash of the running release, with rows that open the repository,
 * the legal documents and the session log. The app info is read once, while the page is built, and
 * serves the title, the rows and the repository link. Links go out through ExternalLinkProvider
 * and pages open through PageStack. Apart from the rows, itemTapped counts taps, switches a stored
 * flag and goes back to the root page.
 */
import { Component, inject } from '@angular/core';
import { IonItem, IonLabel, IonList, IonListHeader, IonNote } from '@ionic/angular';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { env } from '../../../environments/environment';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { AppProvider } from '../../../providers/app/app.provider';
import { ExternalLinkProvider } from '../../../providers/external-link/external-link.provider';
import { Logger } from '../../../providers/logger/logger';
import { PersistenceProvider } from '../../../providers/persistence/persistence.provider';
import { ReplaceParametersProvider } from '../../../providers/replace-parameters/replace-parameters.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { PAGE_FRAME } from '../../page-frame';

const TAPS_TO_SWITCH = 5;

/** Tells which release is running, and leads to its source, its terms and its log. */
@Component({
  selector: 'page-about',
  imports: [IonItem, IonLabel, IonList, IonListHeader, IonNote, PAGE_FRAME, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>{{ title }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <ion-list-header role="heading" aria-level="2">
        {{ 'Release information' | translate }}
      </ion-list-header>
      <ion-list>
        <ion-item>
          <ion-label>{{ 'Version' | translate }}</ion-label>
          <ion-note slot="end">v{{ info.version }}</ion-note>
        </ion-item>
        <ion-item button (click)="openExternalLink()">
          <ion-label>Commit hash</ion-label>
          <ion-note slot="end">#{{ info.commitHash }}</ion-note>
        </ion-item>
      </ion-list>
      <ion-list>
        <ion-item button (click)="openPrivacyPolicy()">
          <ion-label>{{ 'Privacy Policy' | translate }}</ion-label>
        </ion-item>
        <ion-item button (click)="openTermsOfUse()">
          <ion-label>{{ 'Terms of Use' | translate }}</ion-label>
        </ion-item>
      </ion-list>
      <ion-list>
        <ion-item button (click)="openSessionLog()">
          <ion-label>{{ 'Session log' | translate }}</ion-label>
        </ion-item>
      </ion-list>
    </ion-content>
  `,
})
export class AboutPage {
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);

  /**
   * Fields are set from top to bottom: title reads both translate and info, so it has to stay
   * below them.
   */
  protected readonly info = inject(AppProvider).info;
  /**
   * The sentence is translated with its placeholder still in it, and the name is put in
   * afterwards. One translation thus serves whatever nameCase holds.
   */
  protected readonly title = inject(ReplaceParametersProvider).replace(
    this.translate.instant('About {{appName}}'),
    { appName: this.info.nameCase },
  );
  /**
   * Taps since the last switch, or since the page was made. A new page starts at 0, so 4 taps here
   * and 1 on the next page switch nothing.
   */
  private versionItemTapped = 0;

  constructor() {
    this.logger.info('Loaded: AboutPage');
  }

  protected openExternalLink(): void {
    // The parts are joined without a slash between the first two, so env.sourceCode has to end
    // where the repository name can follow. A hash of d63a60a gives a link that ends in
    // /tree/d63a60a, the source of this very release.
    const { gitHubRepoName, commitHash } = this.info;
    void this.externalLinks.open(
      `${env.sourceCode}${gitHubRepoName}/tree/${commitHash}`,
      true,
      this.translate.instant('Open GitHub Project'),
      this.translate.instant(
        'You can see the latest developments and contribute to this open source app by visiting our project on GitHub.',
      ),
      this.translate.instant('Open GitHub'),
      this.translate.instant('Go Back'),
    );
  }

  protected openPrivacyPolicy(): void {
    void this.externalLinks.openAfterAsking(
      env.privacyDocument,
      this.translate.instant('View Privacy Policy'),
    );
  }

  protected openTermsOfUse(): void {
    void this.externalLinks.openAfterAsking(
      env.termsOfUse,
      this.translate.instant('View Wallet Terms of Use'),
    );
  }

  protected openSessionLog(): void {
    void this.stack.push('SessionLogPage');
  }

  // No control leads to these.

  openSendFeedbackPage(): void {
    void this.stack.push('SendFeedbackPage');
  }

  /** Switches features that are not for everyone yet, such as prices on the home screen. */
  async itemTapped(): Promise<void> {
    // Counted before anything is awaited, so quick taps are all seen, even while an earlier switch
    // is still being stored.
    this.versionItemTapped++;
    if (this.versionItemTapped < TAPS_TO_SWITCH) return;
    // Reset before the first await: a tap that comes while the flag is read or written begins the
    // next run of five and doesn't switch a second time.
    this.versionItemTapped = 0;
    const isEnabled = (await this.persistence.getHiddenFeaturesFlag()) === 'enabled';
    // Off is stored as no flag at all. Whatever value other than 'enabled' is found counts as off,
    // and the next switch replaces it with 'enabled'.
    if (isEnabled) await this.persistence.removeHiddenFeaturesFlag();
    else await this.persistence.setHiddenFeaturesFlag('enabled');
    // Comes after the write, so the pages further down can find the new flag. If storage fails,
    // the rejection goes to the caller and the page stays open.
    await this.stack.popToRoot();
  }
}
