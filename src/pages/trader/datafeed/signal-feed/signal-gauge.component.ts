import { Component, input } from '@angular/core';

/** The drawing of the gauge, at rest. `rang.ts` finds its parts by class and id, and moves them. */
@Component({ selector: 'signal-gauge', templateUrl: './signal-gauge.component.html' })
export class SignalGaugeComponent {
  readonly isVisible = input.required<boolean>();
  /** Only its colour follows the score then. */
  readonly isSectorStill = input(false);

  protected readonly gradients = [
    { id: 'grad-st', color: '#C4C4C4' },
    { id: 'grad-vbull', color: '#16AC0C' },
    { id: 'grad-bull', color: '#8ACF20' },
    { id: 'grad-bear', color: '#E8A2B3' },
    { id: 'grad-vbear', color: '#E2446A' },
  ];
  protected readonly faces = [
    { id: 'surprised', image: 'assets/img/speedometer/stars.png' },
    { id: 'cute', image: 'assets/img/speedometer/cute.png' },
    { id: 'angry', image: 'assets/img/speedometer/angry.png' },
  ];
}
