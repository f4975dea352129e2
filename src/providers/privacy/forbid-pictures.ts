import { DestroyRef, ElementRef, inject } from '@angular/core';
import { PrivacyScreen } from '../../platform/privacy-screen/privacy-screen';
import { Logger } from '../logger/logger';

/** Called in the constructor of a page with secrets: no screenshot shows it, where the device agrees. */
export function forbidPictures(): void {
  const logger = inject(Logger);
  const privacyScreen = inject(PrivacyScreen);
  const page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  const warn = (error: unknown) => logger.warn('Could not change the privacy screen:', error);
  const uncover = () => void privacyScreen.uncover(page).catch(warn);

  page.addEventListener('ionViewWillEnter', () => void privacyScreen.cover(page).catch(warn));
  page.addEventListener('ionViewDidLeave', uncover);
  // With a new tab bar, a page goes without having left.
  inject(DestroyRef).onDestroy(uncover);
}
