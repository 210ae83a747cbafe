/*
 * Shows the virtual list, split view, context menu and marked text working together on plain
 * numbers. Opening a row sets chosen, which opens the details beside the list, and the menu's
 * entry clears it again. The search term goes to every row for marking and filters nothing. The
 * row height of 32 given to the list is also the line height in the styles, so change both
 * together.
 */
import { Component, signal } from '@angular/core';

import { ContextMenuComponent } from '../menu/context-menu';
import type { ActionMenuItem } from '../menu/menu-entries';
import { SplitViewComponent } from '../panel/split-view';
import { MarkedTextComponent } from '../small/marked-text';
import { SearchFieldComponent } from '../small/search-field';
import { ListRowsDirective } from './list-rows';
import { VirtualListComponent } from './virtual-list';

/** A long list with details and a menu, for the page that shows the kit. */
@Component({
  selector: 'qx-list-section',
  imports: [
    ContextMenuComponent,
    ListRowsDirective,
    MarkedTextComponent,
    SearchFieldComponent,
    SplitViewComponent,
    VirtualListComponent,
  ],
  template: `
    <div class="qx-toolbar">
      <qx-search-field placeholder="Mark in the list…" [(value)]="term" />
      <div class="qx-toolbar-end">
        <button type="button" class="qx-button" (click)="add()">Add above</button>
      </div>
    </div>
    <qx-split-view class="qx-card" name="kit" [open]="chosen() !== undefined">
      <qx-virtual-list
        #list
        label="Numbers"
        [rowHeight]="32"
        [identify]="identify"
        (open)="chosen.set($event)"
        (menu)="menu.openAt($event.at)"
      >
        <ng-template [qxRows]="numbers()" let-number>
          <qx-marked-text class="row" [text]="'Row ' + number" [term]="term()" />
        </ng-template>
      </qx-virtual-list>
      <p qxDetails class="row">Details of row {{ chosen() }}</p>
    </qx-split-view>
    <qx-context-menu
      #menu
      [owner]="list.element"
      [items]="items"
      (select)="chosen.set(undefined)"
    />
  `,
  styles: `
    qx-split-view {
      height: 20rem;
      padding: 0;
      overflow: hidden;
    }

    qx-virtual-list {
      flex: 1;
    }

    .row {
      display: block;
      padding-inline: var(--qx-space-4);
      line-height: 32px;
    }
  `,
})
export class ListSectionComponent {
  protected readonly numbers = signal(Array.from({ length: 20_000 }, (_, index) => index + 1));
  /**
   * Undefined means that the details are closed. The template compares with it instead of testing
   * for truth, because row 0 exists after the first add.
   */
  protected readonly chosen = signal<number | undefined>(undefined);
  protected readonly term = signal('');
  /**
   * Each number occurs once, so its text identifies the row even when rows above it shift its
   * index.
   */
  protected readonly identify = String;
  /**
   * The template's select handler clears chosen without looking at the id, so a second entry would
   * also close the details.
   */
  protected readonly items: readonly ActionMenuItem[] = [
    { id: 'close', label: 'Close the details', icon: 'x', keys: 'Escape' },
  ];

  protected add(): void {
    // Counts down from the first number, 1 to 0 and then to -1, so no number repeats. The new
    // array matters: a signal given back the same one would notify nobody.
    this.numbers.update((all) => [(all[0] ?? 1) - 1, ...all]);
  }
}
