/*
 * Joins an icon button, a floating panel and a list of entries into one menu, and lets only one
 * such menu be open at a time. A click on the button toggles the panel; the menu opened last is
 * held in a variable that all instances share, so that the next one can close it. Picking an entry
 * closes the panel, moves the focus back to the button and then emits the entry's id.
 */
import { Component, computed, input, output, viewChild } from '@angular/core';

import { IconButtonComponent } from '../icon/icon-button';
import type { IconName } from '../icon/icons';
import { FloatingPanelDirective } from './floating-panel';
import { type ActionMenuItem, MenuEntriesComponent } from './menu-entries';
import { type PanelPlace, positionsAround } from './panel-place';

/** The one menu of the window that is open. */
let openMenu: FloatingPanelDirective | undefined;

/** The further actions of a row or a card. */
@Component({
  selector: 'qx-action-menu',
  imports: [FloatingPanelDirective, IconButtonComponent, MenuEntriesComponent],
  template: `
    <button
      #trigger
      [qxIconButton]="icon()"
      [label]="label()"
      [size]="16"
      aria-haspopup="menu"
      [attr.aria-expanded]="open()"
      (click)="toggle()"
    ></button>
    <ng-template [qxFloatingPanel]="trigger.element" [place]="place" onResize="follow">
      <qx-menu-entries [items]="items()" [label]="label()" (pick)="pick($event)" />
    </ng-template>
  `,
  styles: `
    :host {
      display: inline-flex;
    }
  `,
})
export class ActionMenuComponent {
  readonly items = input<readonly ActionMenuItem[]>([]);
  readonly label = input('More actions');
  readonly icon = input<IconName>('more-vertical');
  readonly select = output<string>();

  private readonly panel = viewChild.required(FloatingPanelDirective);
  protected readonly open = computed(() => this.panel().isOpen());
  /**
   * The button is both the box to keep clear and the origin of the offsets. For one of 32 by 32
   * pixels the first place puts the menu's right edge at 32 and its top at 32 + 4 = 36.
   */
  protected readonly place = (button: DOMRect): PanelPlace => ({
    positions: positionsAround(button, button),
  });

  toggle(): void {
    if (this.open()) return this.close();
    // The variable may still hold a menu that has closed since; closing that again does nothing.
    openMenu?.close();
    openMenu = this.panel();
    openMenu.open();
    // Works only after opening, as the panel has no element before. With every entry disabled the
    // focus stays where it is.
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
