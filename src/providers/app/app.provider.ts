import { Injectable, inject, signal } from '@angular/core';
import { ViewStore } from '../../platform/view-store/view-store';
import { Logger } from '../logger/logger';

export type Theme = 'theme-dark' | 'theme-light';

@Injectable({ providedIn: 'root' })
export class AppProvider {
  private readonly logger = inject(Logger);
  private readonly viewStore = inject(ViewStore);
  private readonly theme = signal<Theme>('theme-dark');
  private readonly lockModalOpen = signal(false);

  constructor() {
    this.logger.debug('AppProvider initialized');
    void this.loadTheme();
  }

  /** The style class of every page. */
  get activeTheme(): Theme {
    return this.theme();
  }

  set activeTheme(theme: Theme) {
    this.theme.set(theme);
  }

  /** True while the lock screen is shown. */
  get isLockModalOpen(): boolean {
    return this.lockModalOpen();
  }

  set isLockModalOpen(open: boolean) {
    this.lockModalOpen.set(open);
  }

  /** Keeps the theme for the next start. */
  saveStting(): void {
    this.viewStore
      .set('activeTheme', this.activeTheme)
      .catch((error) => this.logger.error('Could not save the theme:', error));
  }

  private async loadTheme(): Promise<void> {
    try {
      this.activeTheme = (await this.viewStore.get<Theme>('activeTheme')) ?? this.activeTheme;
    } catch (error) {
      this.logger.warn('Could not read the theme:', error);
    }
    this.logger.log('theme - >', this.activeTheme);
  }
}
