import { Injectable, inject } from '@angular/core';
import type { TabStacksComponent } from '../../components/tab-stacks/tab-stacks.component';
import { Logger } from '../logger/logger';

interface SendParams {
  readonly amount?: number;
  readonly coin?: string;
}

interface FromPage {
  readonly fromSend: boolean;
}

/** What pages outside of the open wallet modal need to know of it. */
@Injectable({ providedIn: 'root' })
export class WalletTabsProvider {
  private tabNav?: TabStacksComponent;
  private sendParams?: SendParams;
  private fromPage?: FromPage;

  constructor() {
    inject(Logger).debug('WalletTabsProvider initialized');
  }

  setTabNav(tabNav: TabStacksComponent): void {
    this.tabNav = tabNav;
  }

  getTabNav(): TabStacksComponent | undefined {
    return this.tabNav;
  }

  /** Ends once the tab is shown: 0 Receive, 1 Activity, 2 Send. */
  async goToTabIndex(index: number): Promise<void> {
    await this.tabNav?.select(index);
  }

  setSendParams(sendParams: SendParams): void {
    this.sendParams = sendParams;
  }

  getSendParams(): SendParams | undefined {
    return this.sendParams;
  }

  /** Tells the scanner that it was opened to fill in a payment. */
  setFromPage(fromPage: FromPage): void {
    this.fromPage = fromPage;
  }

  getFromPage(): FromPage | undefined {
    return this.fromPage;
  }

  /** Called when the modal is destroyed. */
  clear(): void {
    this.tabNav = undefined;
    this.sendParams = undefined;
    this.fromPage = undefined;
  }
}
