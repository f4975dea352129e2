import { Injectable } from '@angular/core';

/** Here is none of the pages that texts from outside lead to. */
@Injectable({ providedIn: 'root' })
export class IncomingDataProvider {
  readonly parseData: (text: string) => { type: string } | undefined = () => undefined;
}
