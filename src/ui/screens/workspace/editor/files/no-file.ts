/*
 * Fills the editor's place with a prompt to pick a file and a two-column list of keyboard
 * shortcuts. The rows come from a constant table that the template loops over, so a shortcut is
 * added or reworded in the table and the markup stays as it is. The component has no inputs and
 * handles no keys: it only names them, so a key binding that changes has to be changed here as
 * well.
 */
import { Component } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';

/**
 * Rows appear in this order. The template tracks rows by `label` and key caps by their own text,
 * so labels must differ from each other, and so must the keys within one entry. A plus sign goes
 * before each key but the first: ['Ctrl', 'Shift', 'P'] reads Ctrl + Shift + P.
 */
const SHORTCUTS: readonly { readonly label: string; readonly keys: readonly string[] }[] = [
  { label: 'Search files', keys: ['Ctrl', 'P'] },
  { label: 'Command palette', keys: ['Ctrl', 'Shift', 'P'] },
  { label: 'Save file', keys: ['Ctrl', 'S'] },
  { label: 'Close tab', keys: ['Ctrl', 'W'] },
  { label: 'Format document', keys: ['Shift', 'Alt', 'F'] },
  { label: 'Search in files', keys: ['Ctrl', 'Shift', 'F'] },
  { label: 'Source control', keys: ['Ctrl', 'Shift', 'G'] },
  { label: 'Toggle terminal', keys: ['Ctrl', '`'] },
  { label: 'Clear vibe chat', keys: ['Ctrl', 'L'] },
];

/** What the editor says while no file is open. */
@Component({
  selector: 'qx-no-file',
  imports: [IconComponent],
  template: `
    <div class="content">
      <span class="qx-symbol"><qx-icon name="code" [size]="28" /></span>
      <strong>Select a file to edit</strong>
      <p>Open a file from the Explorer or use the keyboard shortcuts below.</p>
      <h3>Keyboard Shortcuts</h3>
      <dl>
        @for (shortcut of shortcuts; track shortcut.label) {
          <dt>{{ shortcut.label }}</dt>
          <dd>
            @for (key of shortcut.keys; track key) {
              @if (!$first) {
                +
              }
              <kbd class="qx-kbd">{{ key }}</kbd>
            }
          </dd>
        }
      </dl>
    </div>
  `,
  styles: `
    :host {
      display: flex;
      flex: 1 1 0;
      min-height: 0;
      overflow: auto;
      background: var(--qx-surface);
    }

    .content {
      display: grid;
      justify-items: center;
      gap: var(--qx-space-1);
      margin: auto;
      padding: var(--qx-space-6) var(--qx-space-4);
      text-align: center;
    }

    .qx-symbol {
      width: 3.5rem;
      height: 3.5rem;
      margin-bottom: var(--qx-space-3);
      border-radius: 16px;
    }

    strong {
      font-weight: 600;
    }

    p {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
      text-wrap: balance;
    }

    h3 {
      margin-top: var(--qx-space-6);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      font-weight: 500;
    }

    dl {
      display: grid;
      grid-template-columns: auto auto;
      gap: var(--qx-space-2) var(--qx-space-8);
      margin: var(--qx-space-2) 0 0;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    dt {
      text-align: start;
    }

    dd {
      margin: 0;
      text-align: end;
    }
  `,
})
export class NoFileComponent {
  /**
   * A template reaches only members of its component, not constants of the module.
   */
  protected readonly shortcuts = SHORTCUTS;
}
