import { Component, inject, input } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { formatShortcutLabel } from '../../../kit/keyboard/platform';
import { WorkflowSaving } from './workflow-saving';

/** Heads a tab: what it is for as content, and the button that saves the whole workflow. */
@Component({
  selector: 'qx-tab-heading',
  imports: [IconComponent],
  host: { '[attr.title]': 'null' },
  template: `
    <div class="text">
      <h2>{{ title() }}</h2>
      <p><ng-content /></p>
    </div>
    <div class="actions">
      <ng-content select="[actions]" />
      @if (saveLabel()) {
        <button
          type="button"
          class="qx-button qx-button-primary"
          [title]="saveKeys"
          [attr.aria-disabled]="saving.saving()"
          (click)="saving.save()"
        >
          <qx-icon name="save" [size]="15" />
          <span class="label" [attr.data-longest]="saveLabel()">{{
            saving.saving() ? 'Saving…' : saveLabel()
          }}</span>
        </button>
      }
    </div>
  `,
  styles: `
    :host {
      display: flex;
      flex: none;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--qx-space-2) var(--qx-space-4);
      margin-bottom: var(--qx-space-4);
      container-type: inline-size;
    }

    .text {
      flex: 1 1 18rem;
      min-width: 0;
    }

    h2 {
      font-size: var(--qx-type-title);
    }

    p {
      max-width: 75ch;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
      text-wrap: pretty;
    }

    .actions {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--qx-space-2);
    }

    /* What the tab is for says its content too, which needs the room more. */
    @container (width < 42rem) {
      .text {
        flex-basis: auto;
      }

      p,
      .qx-button qx-icon {
        display: none;
      }

      /* Many actions get a line of their own. Saving stays beside the title, as on the other tabs. */
      :host(.is-crowded) {
        .text {
          flex: 1 0 calc(100% - 10rem);
          order: -2;
        }

        .actions {
          display: contents;
        }

        .qx-button-primary {
          order: -1;
        }
      }
    }

    /* Holds the room of the longer text, so that the button keeps its width. */
    .label::after {
      content: attr(data-longest);
      display: block;
      height: 0;
      overflow: hidden;
      visibility: hidden;
    }
  `,
})
export class TabHeadingComponent {
  readonly title = input.required<string>();
  readonly saveLabel = input('');

  protected readonly saving = inject(WorkflowSaving);
  protected readonly saveKeys = formatShortcutLabel('mod+S');
}
