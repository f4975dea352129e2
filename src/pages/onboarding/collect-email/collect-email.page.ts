/*
 * Takes an email address, tests it against a pattern and hands it to the provider for
 * notifications. If the accept signal is set, save() also posts the address to the collector that
 * the app's servicesInfo names. That request runs on after save() has returned, and its outcome
 * shows only in the log.
 */
import { Component, computed, inject, signal } from '@angular/core';
import {
  IonButton,
  IonCheckbox,
  IonContent,
  IonFooter,
  IonHeader,
  IonInput,
  IonItem,
  IonList,
  IonToolbar,
} from '@ionic/angular';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { Device } from '../../../platform/device/device';
import { sendRequest } from '../../../platform/http/http';
import { AppProvider } from '../../../providers/app/app.provider';
import { EmailNotificationsProvider } from '../../../providers/email-notifications/email-notifications.provider';
import { Logger } from '../../../providers/logger/logger';
import { PlatformProvider } from '../../../providers/platform/platform.provider';

/**
 * One piece between dots, which can't be empty. Backslashes are doubled because this is a string
 * until ADDRESS compiles it.
 */
const ATOM = '[^\\s@"<>()\\[\\]\\\\.,;:]+';
/**
 * Pieces joined by single dots, or any text in quotes: ann.lee+wallet matches the first way, "ann
 * lee" the second.
 */
const LOCAL_PART = `(${ATOM}(\\.${ATOM})*|".+")`;
const DOMAIN = '(\\[\\d{1,3}(\\.\\d{1,3}){3}\\]|([a-z\\d-]+\\.)+[a-z]{2,})';
/**
 * There is no g flag: with it, test() would go on from the last match, and this shared pattern
 * would give changing answers for the same address.
 */
const ADDRESS = new RegExp(`^${LOCAL_PART}@${DOMAIN}$`, 'i');

/** Asks where to mail notifications about payments, and whether news may be sent there too. */
@Component({
  selector: 'page-collect-email',
  imports: [
    IonButton,
    IonCheckbox,
    IonContent,
    IonFooter,
    IonHeader,
    IonInput,
    IonItem,
    IonList,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: './collect-email.page.html',
})
export class CollectEmailPage {
  protected readonly emailForm = { email: signal(''), accept: signal(false) };
  /**
   * An empty field gives false, as both halves need at least one character.
   */
  protected readonly valid = computed(() => ADDRESS.test(this.emailForm.email()));
  protected readonly showConfirmForm = signal(false);

  private readonly app = inject(AppProvider);
  private readonly device = inject(Device);
  private readonly emailNotifications = inject(EmailNotificationsProvider);
  private readonly logger = inject(Logger);
  private readonly platform = inject(PlatformProvider);
  private readonly stack = inject(PageStack);
  /** Who collects the addresses for news. Null if the build names nobody. */
  private readonly URL = this.app.servicesInfo?.emailSheetURL || null;

  constructor() {
    this.logger.info('Loaded: CollectEmailPage');
  }

  protected showConfirm(): void {
    this.showConfirmForm.update((shown) => !shown);
  }

  protected skip(): void {
    void this.stack.push('DisclaimerPage');
  }

  protected save(): void {
    this.emailNotifications.updateEmail({ enabled: true, email: this.emailForm.email() });
    if (this.emailForm.accept()) void this.collectEmail();
  }

  private async collectEmail(): Promise<void> {
    // Consent alone sends nothing if no collector is configured.
    if (!this.URL) return;
    const { nameCase, version } = this.app.info;
    // The bare URL is the browser's class, not the field of that name. Appending keeps the
    // parameters that the address already has, and encodes the values.
    const url = new URL(this.URL);
    url.searchParams.append('App', nameCase);
    url.searchParams.append('Email', this.emailForm.email());
    url.searchParams.append('AppVersion', version);
    url.searchParams.append('Platform', this.platformName());
    url.searchParams.append('DeviceVersion', this.deviceVersion());
    const headers = { 'Content-Type': 'application/x-www-form-urlencoded; charset=UTF-8' };
    try {
      await sendRequest({ method: 'POST', url: url.href, headers });
      this.logger.info('SUCCESS: Email collected');
    } catch {
      this.logger.error('ERROR: Could not collect email');
    }
  }

  /**
   * The desktop shell reports its operating system. Elsewhere the device's platform is used, with
   * the fallback only for null or undefined.
   */
  private platformName(): string {
    if (this.platform.isDesktopShell) return this.platform.getOS().OSName;
    return this.device.platform ?? 'Unknown platform';
  }

  private deviceVersion(): string {
    // With no match, exec() gives null and shell becomes undefined, so the desktop shell ends up
    // with the fallback text.
    const shell = /electron\/\d+(\.\d)*/i.exec(this.platform.getDeviceInfo())?.[0];
    const version = this.platform.isDesktopShell ? shell : this.device.version;
    return version ?? 'Unknown version';
  }
}
