import { Component, booleanAttribute, input } from '@angular/core';
import { RouterLink } from '@angular/router';

import { IconComponent } from '../icon/icon';
import { PageHeaderComponent } from './page-header';

/**
 * Heads the page of a record that is edited: the way back to its list, its name, and whether there is
 * something to save. Its actions are its content, which can ask it for its width.
 */
@Component({
  selector: 'qx-record-header',
  imports: [IconComponent, PageHeaderComponent, RouterLink],
  host: { '[attr.title]': 'null' },
  template: `
    <a
      class="qx-icon-button"
      [routerLink]="listAddress()"
      [title]="backLabel() || 'Back to ' + listName()"
      [attr.aria-label]="backLabel() || 'Back to ' + listName()"
    >
      <qx-icon name="arrow-left" [size]="18" />
    </a>
    <qx-page-header [title]="title()" [subtitle]="subtitle()">
      <span class="unsaved" role="status">{{ unsaved() ? 'Unsaved changes' : '' }}</span>
      <ng-content />
    </qx-page-header>
  `,
  styles: `
    :host {
      display: flex;
      flex: 1;
      gap: var(--qx-space-1);
      align-items: start;
      min-width: 0;
      margin-inline-start: -0.5rem;
      container-type: inline-size;
    }

    qx-page-header {
      --qx-title-room: 6rem;

      flex: 1;
      min-width: 0;
      margin-bottom: 0;
    }

    .unsaved {
      display: flex;
      gap: var(--qx-space-2);
      align-items: center;
      margin-inline-end: var(--qx-space-2);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    .unsaved:not(:empty)::before {
      content: '';
      flex: none;
      width: 0.5rem;
      height: 0.5rem;
      border-radius: 50%;
      background: var(--qx-warning);
    }

    /* Beside the title there is room for the dot alone. */
    @container (width < 52rem) {
      .unsaved {
        width: 0.5rem;
        overflow: hidden;
        white-space: nowrap;
      }
    }
  `,
})
export class RecordHeaderComponent {
  readonly title = input.required<string>();
  readonly subtitle = input('');
  readonly listAddress = input.required<string>();
  readonly listName = input.required<string>();
  /** Where "Back to" and the name of the list would not say it. */
  readonly backLabel = input('');
  readonly unsaved = input(false, { transform: booleanAttribute });
}
