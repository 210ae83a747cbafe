/*
 * Shows a button for each action of the widget that a plain click starts, with an optional hint
 * beside them. A click goes through the inherited clicks to the host, together with an empty
 * record, so such an action can't count on values of a row.
 */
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
    @if (widget().subtitle; as hint) {
      <p [title]="hint">{{ hint }}</p>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      align-content: center;
      align-items: center;
      gap: var(--qx-space-2);
      min-height: 100%;
      container-type: inline-size;
    }

    /* Beside the buttons. Below them, a bar of the usual height has no room for it. */
    p {
      display: -webkit-box;
      flex: 1 1 14rem;
      margin-left: var(--qx-space-2);
      overflow: hidden;
      -webkit-box-orient: vertical;
      -webkit-line-clamp: 2;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      line-height: 1.35;

      @container (width < 45rem) {
        display: none;
      }
    }
  `,
})
export class ActionBarWidgetComponent extends WidgetView {
  /**
   * A template reaches only members of its class, so the imported function needs this field.
   */
  protected readonly buttonLook = buttonLook;

  /**
   * Actions with another trigger, such as on_row_click, are left out, as there is no row here to
   * click. The order of the rest stays.
   */
  protected readonly actions = computed(() =>
    actionsOf(this.widget()).filter(({ trigger }) => trigger === 'on_click'),
  );
}
