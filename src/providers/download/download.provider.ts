import { Injectable, inject } from '@angular/core';
import { wait } from '../../models/wait';
import { saveFile } from '../../platform/save-file/save-file';
import { Logger } from '../logger/logger';

/** Saves texts as files, in the desktop and browser builds. */
@Injectable({ providedIn: 'root' })
export class DownloadProvider {
  private readonly logger = inject(Logger);

  constructor() {
    this.logger.debug('DownloadProvider initialized');
  }

  /** Fails if there is no file to hand over: a backup must not seem to be saved. */
  async download(ew: string, fileName: string): Promise<void> {
    await wait(1000);
    const file = this.newBlob(ew, 'text/plain;charset=utf-8');
    if (!file) throw new Error(`${fileName} could not be made`);
    saveFile(file, fileName);
  }

  newBlob(data: string, datatype: string): Blob | undefined {
    this.logger.debug('Trying to blob data');
    try {
      return new Blob([data], { type: datatype });
    } catch (error) {
      if ((error as Error).name === 'InvalidStateError') {
        this.logger.debug('Invalid state Error: Trying to blob data again');
        return new Blob([data], { type: datatype });
      }
      this.logger.error('Error: blob constructor unsupported entirely');
      return undefined;
    }
  }
}
