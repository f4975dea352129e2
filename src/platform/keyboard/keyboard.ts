import { Injectable } from '@angular/core';
import { fromEvent } from 'rxjs';

/** The on-screen keyboard of a phone. Elsewhere, nothing is told of one. */
@Injectable({ providedIn: 'root' })
export class Keyboard {
  readonly willShow = fromEvent(window, 'keyboardWillShow');
  readonly willHide = fromEvent(window, 'keyboardWillHide');
}
