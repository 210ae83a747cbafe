import { Component, computed, input, output, viewChild } from '@angular/core';

import { IconComponent } from '../icon/icon';
import { IconButtonComponent } from '../icon/icon-button';
import type { IconName } from '../icon/icons';
import { moveFocus } from './arrow-keys';
import { FloatingPanelDirective } from './floating-panel';
import { type PanelPlace, positionsAt } from './panel-place';

export interface ActionMenuItem {
  readonly id: string;
  readonly label: string;
  readonly icon?: IconName;
  /** Marks an action that destroys something. */
  readonly danger?: boolean;
  readonly disabled?: boolean;
}

const positions = positionsAt(6, ['below-end', 'above-end', 'below-start', 'above-start']);

/** The one menu of the window that is open. */
let openMenu: FloatingPanelDirective | undefined;

/** The further actions of a row or a card. */
@Component({
  selector: 'qx-action-menu',
  imports: [FloatingPanelDirective, IconButtonComponent, IconComponent],
  template: `
    <button
      #trigger
      qxIconButton="more-vertical"
      [label]="label()"
      [size]="16"
      aria-haspopup="menu"
      [attr.aria-expanded]="open()"
      (click)="toggle()"
    ></button>
    <ng-template [qxFloatingPanel]="trigger.element" [place]="place" onScroll="close">
      <div class="qx-popover" role="menu" [attr.aria-label]="label()" (keydown)="moveFocus($event)">
        @for (item of items(); track item.id) {
          <button
            type="button"
            class="qx-popover-item"
            role="menuitem"
            tabindex="-1"
            [class.is-danger]="item.danger"
            [disabled]="item.disabled"
            (click)="pick(item)"
          >
            @if (item.icon) {
              <qx-icon [name]="item.icon" [size]="15" />
            }
            {{ item.label }}
          </button>
        }
      </div>
    </ng-template>
  `,
  styles: `
    :host {
      display: inline-flex;
    }

    .qx-popover-item {
      outline-offset: -2px;
    }
  `,
})
export class ActionMenuComponent {
  readonly items = input<readonly ActionMenuItem[]>([]);
  readonly label = input('More actions');
  readonly select = output<string>();

  private readonly panel = viewChild.required(FloatingPanelDirective);
  protected readonly open = computed(() => this.panel().isOpen());
  protected readonly place = (): PanelPlace => ({ positions });
  protected readonly moveFocus = moveFocus;

  toggle(): void {
    if (this.open()) return this.close();
    openMenu?.close();
    openMenu = this.panel();
    openMenu.open();
    openMenu.element?.querySelector<HTMLElement>('button:not(:disabled)')?.focus();
  }

  close(): void {
    this.panel().close();
  }

  pick(item: ActionMenuItem): void {
    if (item.disabled) return;
    this.close();
    // First: a dialog that opens now gives the focus back to where it found it.
    this.panel().focusTrigger();
    this.select.emit(item.id);
  }
}
