/*
 * Shows two action menus over one shared list, with a status text beside them. Only the first menu
 * is bound to the signal, so a choice there puts the entry's id into the text, while one in the
 * second changes nothing here.
 */
import { Component, signal } from '@angular/core';

import { ActionMenuComponent } from './action-menu';
import type { ActionMenuItem } from './menu-entries';

/** Action menus, for the page that shows the kit. */
@Component({
  selector: 'qx-menu-section',
  imports: [ActionMenuComponent],
  template: `
    <qx-action-menu
      label="Actions for Weekly report"
      [items]="items"
      (select)="chosen.set($event)"
    />
    <qx-action-menu label="Actions for Release notes" [items]="items" />
    <span role="status">{{ chosen() }}</span>
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--qx-space-3);
    }
  `,
})
export class MenuSectionComponent {
  protected readonly chosen = signal('');
  /**
   * Export is disabled, so ArrowDown goes from Reveal the folder straight to Delete.
   */
  protected readonly items: readonly ActionMenuItem[] = [
    { id: 'edit', label: 'Edit details', icon: 'edit' },
    { id: 'reveal', label: 'Reveal the folder', icon: 'folder-open' },
    { id: 'export', label: 'Export', icon: 'download', disabled: true },
    { id: 'delete', label: 'Delete', icon: 'trash', danger: true },
  ];
}
