import { Injectable } from '@angular/core';

export interface ParsedData {
  data: string;
  /** Names the kind of the data, such as `JoinWallet`. */
  type: string;
  title: string;
}

/** Placeholder: the kinds of texts from outside aren't known yet. */
@Injectable({ providedIn: 'root' })
export class IncomingDataProvider {
  /** Tells whether it knows what to do with the text, and then does it. */
  // eslint-disable-next-line @typescript-eslint/no-unused-vars
  redir(text: string, redirParams?: object): boolean {
    return false;
  }

  /** Gives nothing for a text of no known kind. */
  readonly parseData: (text: string) => ParsedData | undefined = () => undefined;
}
