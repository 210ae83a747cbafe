import { Component, computed } from '@angular/core';

import { actionsOf, buttonLook } from './actions-of';
import { WidgetView } from './widget-view';

/** Buttons that belong to no record. */
@Component({
  selector: 'qx-action-bar-widget',
  template: `
    @for (action of actions(); track $index) {
      <button
        type="button"
        class="qx-button"
        [class]="buttonLook(action)"
        (click)="clicks.action(action, {})"
      >
        {{ action.label || 'Run' }}
      </button>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      align-content: center;
      gap: var(--qx-space-2);
      min-height: 100%;
    }
  `,
})
export class ActionBarWidgetComponent extends WidgetView {
  protected readonly buttonLook = buttonLook;

  protected readonly actions = computed(() =>
    actionsOf(this.widget()).filter(({ trigger }) => trigger === 'on_click'),
  );
}
