/*
 * Shows whether an app can be run and passes the click on to AppActions with the whole item. An
 * obstacle sets aria-disabled and becomes the tooltip, but the button isn't really disabled: the
 * click still arrives, so run() also gets items that can't run. The click is stopped here, so that
 * a card or row around it doesn't take it as its own.
 */
import { Component, booleanAttribute, inject, input } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { AppActions } from './app-actions';
import type { ListedApp } from './listed-app';

/** Runs an app of the list, or says why that can't be done. */
@Component({
  selector: 'qx-run-button',
  imports: [IconComponent],
  template: `<button
    type="button"
    class="qx-button"
    tabindex="-1"
    [class.qx-button-small]="small()"
    [attr.aria-label]="'Run ' + item().name"
    [attr.aria-disabled]="item().obstacle !== '' || null"
    [title]="item().obstacle || 'Run this app in the Assistant'"
    (click)="$event.stopPropagation(); actions.run(item())"
  >
    <qx-icon name="play" [size]="small() ? 12 : 13" />Run
  </button>`,
  styles: `
    :host {
      display: inline-flex;
    }

    button:not([aria-disabled='true']) qx-icon {
      color: var(--qx-accent);
    }
  `,
})
export class RunButtonComponent {
  protected readonly actions = inject(AppActions);

  readonly item = input.required<ListedApp>();
  /**
   * The transform lets the bare attribute `small` count as true.
   */
  readonly small = input(false, { transform: booleanAttribute });
}
