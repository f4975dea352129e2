import { Component } from '@angular/core';

/** A card that leads to one action. */
@Component({
  selector: 'action-card',
  template: `
    <ng-content select="[action-card-header]" />
    <div class="content">
      <ng-content select="[action-card-title]" />
      <ng-content select="[action-card-body]" />
      <ng-content select="[action-card-button]" />
    </div>
  `,
})
export class ActionCardComponent {}
