/*
 * Draws a list of actions as a menu and reports the one that is clicked. It keeps no state of its
 * own: items and label come in as inputs, and closing the panel or passing on an id is left to the
 * component that holds it. Arrow keys are heard on the host, so a single listener serves all the
 * entries, while Tab and Escape belong to the floating panel.
 */
import { Component, input, output } from '@angular/core';

import { IconComponent } from '../icon/icon';
import type { IconName } from '../icon/icons';
import { formatShortcutLabel } from '../keyboard/platform';
import { moveFocus } from './arrow-keys';

export interface ActionMenuItem {
  /**
   * Must be unique within a list: the template tracks entries by it, and the menus emit it as the
   * choice.
   */
  readonly id: string;
  readonly label: string;
  readonly icon?: IconName;
  /** The chord that does the same without the menu, such as "mod+C". */
  readonly keys?: string;
  /** Marks an action that destroys something. */
  readonly danger?: boolean;
  /**
   * A disabled entry stays visible, but the arrow keys and the first focus pass over it, since
   * both look for buttons that are not disabled.
   */
  readonly disabled?: boolean;
  /** Begins a new group: a line stands above it. */
  readonly startsGroup?: boolean;
  /** What exactly will happen, as its tooltip. */
  readonly hint?: string;
}

/** The entries of an open menu. */
@Component({
  selector: 'qx-menu-entries',
  imports: [IconComponent],
  host: {
    class: 'qx-popover',
    role: 'menu',
    '[attr.aria-label]': 'label()',
    '(keydown)': 'moveFocus($event)',
  },
  template: `
    @for (item of items(); track item.id) {
      @if (item.startsGroup && !$first) {
        <hr />
      }
      <button
        type="button"
        class="qx-popover-item"
        role="menuitem"
        tabindex="-1"
        [class.is-danger]="item.danger"
        [disabled]="item.disabled"
        [attr.title]="item.hint"
        (click)="pick.emit(item)"
      >
        @if (item.icon) {
          <qx-icon [name]="item.icon" [size]="15" />
        }
        {{ item.label }}
        @if (item.keys) {
          <kbd aria-hidden="true">{{ keysOf(item.keys) }}</kbd>
        }
      </button>
    }
  `,
  styles: `
    /* At the edge of the window the panel would be narrower than its entries. */
    :host {
      display: block;
      width: max-content;
      max-width: min(24rem, 100vw - 1rem);
    }

    .qx-popover-item {
      outline-offset: -2px;
    }

    hr {
      margin: var(--qx-space-1) 0;
      border: 0;
      border-top: 1px solid var(--qx-border);
    }

    kbd {
      margin-inline-start: auto;
      padding-inline-start: var(--qx-space-4);
      color: var(--qx-text-muted);
      font: var(--qx-type-small) var(--qx-font-sans);
    }
  `,
})
export class MenuEntriesComponent {
  readonly items = input.required<readonly ActionMenuItem[]>();
  /**
   * Names the menu for screen readers; nothing visible shows it.
   */
  readonly label = input.required<string>();
  /**
   * Carries the whole item, so that the receiver can look at more than its id.
   */
  readonly pick = output<ActionMenuItem>();

  /**
   * A template reaches only members of its class, hence the field for an imported function. It
   * finds the entries through the event's currentTarget, which is the host.
   */
  protected readonly moveFocus = moveFocus;
  protected readonly keysOf = (chord: string) => formatShortcutLabel(chord);
}
