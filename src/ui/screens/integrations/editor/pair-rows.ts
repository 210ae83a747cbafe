import { Component, input, output } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import type { Change } from '../../../services/editing/record-editing';
import { injectRowFocus } from '../../workflows/step-editors/row-focus';
import type { DraftPair } from './connector-draft';

/** Edits headers or parameters. What an import knows of each beyond its name and value stays. */
@Component({
  selector: 'qx-pair-rows',
  imports: [IconButtonComponent, IconComponent],
  host: { role: 'group', '[attr.aria-label]': 'heading()' },
  template: `
    <header>
      <span class="qx-label">{{ heading() }}</span>
      <button type="button" class="add qx-button qx-button-ghost qx-button-small" (click)="add()">
        <qx-icon name="plus" [size]="12" />{{ addLabel() }}
      </button>
    </header>
    <ul>
      @for (pair of pairs(); track $index) {
        @let name = pair.key || $index + 1;
        <li class="pair">
          <input
            #key
            class="qx-input qx-mono"
            placeholder="Name"
            autocomplete="off"
            spellcheck="false"
            [attr.aria-label]="'Name of ' + noun() + ' ' + ($index + 1)"
            [value]="pair.key"
            (input)="set($index, { key: key.value })"
          />
          <input
            #value
            class="qx-input qx-mono"
            autocomplete="off"
            spellcheck="false"
            [placeholder]="valuePlaceholder()"
            [attr.aria-label]="'Value of ' + noun() + ' ' + name"
            [title]="pair.description ?? ''"
            [value]="pair.value"
            (input)="set($index, { value: value.value })"
          />
          <button
            qxIconButton="trash"
            [size]="15"
            [label]="'Remove ' + noun() + ' ' + name"
            (click)="remove($index)"
          ></button>
        </li>
      } @empty {
        <li class="qx-hint">{{ emptyText() }}</li>
      }
    </ul>
  `,
  styles: `
    :host,
    ul {
      display: grid;
      gap: var(--qx-space-2);
    }

    header,
    .pair {
      display: flex;
      align-items: center;
      gap: var(--qx-space-2);
    }

    header {
      justify-content: space-between;
    }

    input {
      flex: 2 1 0;
    }

    input + input {
      flex-grow: 3;
    }
  `,
})
export class PairRowsComponent {
  readonly heading = input.required<string>();
  /** One of them: "header". */
  readonly noun = input.required<string>();
  readonly pairs = input.required<readonly DraftPair[]>();
  readonly addLabel = input('Add');
  readonly valuePlaceholder = input('');
  readonly emptyText = input.required<string>();
  readonly changed = output<Change<DraftPair[]>>();

  private readonly focusRow = injectRowFocus();

  protected add(): void {
    this.changed.emit((pairs) => void pairs.push({ key: '', value: '' }));
    this.focusRow(Infinity);
  }

  protected set(index: number, change: Partial<DraftPair>): void {
    this.changed.emit((pairs) => void Object.assign(pairs[index] ?? {}, change));
  }

  protected remove(index: number): void {
    this.changed.emit((pairs) => void pairs.splice(index, 1));
    this.focusRow(index);
  }
}
