import { Injectable, inject } from '@angular/core';
import { Draft, Email } from '../../platform/email/email';
import { Share } from '../../platform/share/share';
import { Logger } from '../logger/logger';

/** Hands a text to the phone's mail program, or to its share sheet where no mail can be written. */
@Injectable({ providedIn: 'root' })
export class ShareByEmailProvider {
  private readonly email = inject(Email);
  private readonly logger = inject(Logger);
  private readonly sharing = inject(Share);

  /** Never fails. What the user then does with the text isn't known. */
  async share(draft: Draft): Promise<void> {
    if (await this.compose(draft)) return;
    this.logger.warn('sharing via email is not possible');
    await this.sharing
      .share({ text: draft.body, subject: draft.subject })
      .catch((error) => this.logger.error('Could not open the share sheet:', error));
  }

  private async compose(draft: Draft): Promise<boolean> {
    try {
      if (!(await this.email.isAvailable())) return false;
      this.logger.info('sharing via email is possible');
      await this.email.compose(draft);
      this.logger.info('Email created successfully');
      return true;
    } catch (error) {
      this.logger.error('Could not open a new email:', error);
      return false;
    }
  }
}
