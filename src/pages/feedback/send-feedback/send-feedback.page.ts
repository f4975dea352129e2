/*
 * Picks a text and a set of next steps from the score a user gave, and can send written feedback.
 * The score drives `reaction` and `canReview`; the entries lead through an info sheet to a store
 * or an external page. `sendFeedback` has two paths: one sends in the background and goes home at
 * once, the other waits, and either thanks the user or shows an alert and stays. Both send what
 * `describe` gathers about the app and the device.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonIcon, IonItem, IonLabel, IonList } from '@ionic/angular';
import {
  bugOutline,
  chatbubbleOutline,
  chevronForward,
  helpCircleOutline,
  openOutline,
  starOutline,
} from 'ionicons/icons';
import { BarCloseButton } from '../../../components/bar-close-button/bar-close-button.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { env } from '../../../environments/environment';
import { translatable } from '../../../models/translatable';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { Device } from '../../../platform/device/device';
import { StoreReview } from '../../../platform/store-review/store-review';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { AppProvider } from '../../../providers/app/app.provider';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { ExternalLinkProvider } from '../../../providers/external-link/external-link.provider';
import { type Feedback, FeedbackProvider } from '../../../providers/feedback/feedback.provider';
import { Logger } from '../../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../../providers/on-going-process/on-going-process.provider';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { FINISH_MODAL } from '../../finish/finish-modal';
import { PAGE_FRAME } from '../../page-frame';

interface Reaction {
  /**
   * Missing where no face was chosen, as in NO_SCORE.
   */
  face?: string;
  reaction: string;
  comment: string;
}

const NO_SCORE = translatable({
  reaction: 'Feedback!',
  comment:
    "We're always listening for ways we can improve your experience. Feel free to leave us a review in the app store or request a new feature. Also, let us know if you experience any technical issues.",
});

/**
 * Keyed by score. 0 stands for no score and adds a face to the general text.
 */
const REACTIONS: Readonly<Record<number, Reaction>> = {
  0: { face: 'happy', ...NO_SCORE },
  1: {
    face: 'disappointed',
    ...translatable({
      reaction: 'Ouch!',
      comment:
        "There's obviously something we're doing wrong. How could we improve your experience?",
    }),
  },
  2: {
    face: 'satisfied',
    ...translatable({
      reaction: 'Thanks!',
      comment:
        "We're always listening for ways we can improve your experience. Is there anything we could do to improve your experience?",
    }),
  },
  3: {
    face: 'happy',
    ...translatable({
      reaction: 'Thanks!',
      comment:
        "We're always listening for ways we can improve your experience. Feel free to leave us a review in the app store or request a new feature.",
    }),
  },
};

/** Says what people who have rated the app can do next. */
@Component({
  selector: 'page-send-feedback',
  imports: [BarCloseButton, IonIcon, IonItem, IonLabel, IonList, PAGE_FRAME, TranslatePipe],
  templateUrl: './send-feedback.page.html',
})
export class SendFeedbackPage {
  /** 1 to 3: the face that was chosen. */
  readonly score = input<number>();
  /** Whether it was chosen on the home screen just now. */
  readonly fromCard = input<boolean>();

  private readonly app = inject(AppProvider);
  private readonly busy = inject(OnGoingProcessProvider);
  private readonly config = inject(ConfigProvider);
  private readonly device = inject(Device);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly feedback = inject(FeedbackProvider);
  private readonly logger = inject(Logger);
  private readonly overlays = inject(OverlayProvider);
  private readonly platform = inject(PlatformProvider);
  private readonly popup = inject(PopupProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack);
  private readonly storeReview = inject(StoreReview);
  private readonly translate = inject(TranslateProvider);

  protected readonly icons = {
    bugOutline,
    chatbubbleOutline,
    chevronForward,
    helpCircleOutline,
    openOutline,
    starOutline,
  };
  protected readonly helpRequest = env.helpRequest;
  protected readonly featureRequest = env.featureRequest;
  protected readonly issueReport = env.issueReport;

  /**
   * No score looks up 0 and gets the happy face. A score outside the table, such as 4, falls back
   * to NO_SCORE, which has no face.
   */
  protected readonly reaction = computed<Reaction>(() => REACTIONS[this.score() ?? 0] ?? NO_SCORE);
  /**
   * `!this.score()` covers both undefined and 0. On a phone, a score of 3 gives true and 1 or 2
   * give false; elsewhere it's false for any score.
   */
  protected readonly canReview = computed(
    () => this.platform.isPhoneShell && (!this.score() || this.score() === 3),
  );

  protected showAppreciationSheet(): void {
    const { isAndroid } = this.platform;
    const storeName = isAndroid ? 'Play Store' : 'App Store';
    const sheet = this.sheets.createInfoSheet('appreciate-review', { storeName });
    // Registered before the sheet is presented, so that no answer is missed. A sheet closed
    // without consent asks for nothing.
    sheet.onDidDismiss((wantsToRate) => {
      if (!wantsToRate) return;
      void this.storeReview.ask(isAndroid ? env.androidStorePage : env.iosStorePage);
    });
    void sheet.present();
  }

  protected showInfoSheet(key: 'request-feature' | 'report-issue', externalLink: string): void {
    const sheet = this.sheets.createInfoSheet(key);
    // A link opens whatever the answer is: the help page if the user wants help, and otherwise the
    // address passed in. Closing the sheet without a choice counts as not needing help.
    sheet.onDidDismiss((needsHelp) =>
      this.openExternalLink(needsHelp ? this.helpRequest : externalLink),
    );
    void sheet.present();
  }

  protected openExternalLink(url: string): void {
    void this.externalLinks.open(url);
  }

  protected async goHome(): Promise<void> {
    await this.stack.popToRoot({ animated: false });
  }

  /**
   * No control leads to this yet.
   * @param goHome sends the score alone, and doesn't wait for that.
   */
  async sendFeedback(feedback: string, goHome: boolean): Promise<void> {
    // When going home the written text is dropped, and a blank is sent in its place.
    const answer = this.describe(goHome ? ' ' : feedback);
    if (goHome) {
      // The service notes a failure.
      this.feedback.send(answer).catch(() => undefined);
      // Leaves while the request may still be running. The catch above keeps a failure from
      // becoming an unhandled rejection.
      return this.goHome();
    }
    this.busy.set('sendingFeedback');
    try {
      // Else nothing would be sent, and the user thanked for it.
      if (!this.feedback.URL) throw new Error('No address takes feedback');
      // Must be awaited inside the try: a rejection would otherwise pass the catch by, and the
      // user would be thanked.
      await this.feedback.send(answer);
    } catch (error) {
      // Each way out of the try has to clear the indicator. Here that happens before the alert,
      // which waits for the user.
      this.busy.clear();
      this.logger.warn('Could not send the feedback:', error);
      await this.popup.showAlert(
        this.translate.instant('Error'),
        this.translate.instant('Feedback could not be submitted. Please try again later.'),
      );
      // Stays on the page, so that the user can try again.
      return;
    }
    this.busy.clear();
    const params = {
      finishText: 'Thanks',
      finishComment: 'A member of the team will review your feedback as soon as possible.',
    };
    // Waits until the modal is open, not until it's closed: the pages beneath go back to the root
    // while it covers them.
    await this.overlays.openModal('FinishModalPage', params, FINISH_MODAL).opened;
    await this.goHome();
  }

  /**
   * Fills in what isn't known: a blank for a missing email and for a score of 0 or none, and
   * 'Unknown' texts for platform and version.
   */
  private describe(feedback: string): Feedback {
    // Takes the first of the addresses, if there are several. Without any, `email` is undefined.
    const [email] = Object.values(this.config.get().emailFor ?? {});
    const { isDesktopShell, isPhoneShell } = this.platform;
    // Finds the shell's name and version in a longer text: 'Chrome/1.2 Electron/3.4.5 Safari/6'
    // gives 'Electron/3.4.5'. Without a match, exec returns null and `shell` is undefined.
    const shell = /electron\/[\d.]+/i.exec(this.platform.getDeviceInfo())?.[0];
    // Outside a phone the empty object makes both defaults below apply. A desktop shell then
    // replaces them with its own values, while a browser keeps them.
    const phone: Partial<Device> = isPhoneShell ? this.device : {};
    const { platform = 'Unknown platform', version = 'Unknown version' } = phone;
    return {
      email: email || ' ',
      feedback,
      score: this.score() || ' ',
      appVersion: this.app.info.version,
      platform: isDesktopShell ? this.platform.getOS().OSName : platform,
      deviceVersion: isDesktopShell ? (shell ?? 'Unknown version') : version,
    };
  }
}
