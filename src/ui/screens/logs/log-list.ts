/*
 * Shows the log entries as a virtual list with a details pane and a context menu, and runs the
 * same actions from menu and keyboard. The active row is remembered by identity and looked up in
 * the store's current entries, while the details hold the entry itself. Text leaves through
 * `shown`, which applies the redaction setting to the details and to what is copied. The row
 * height of 29 pixels stands in both the template and the styles, and the two have to agree for
 * the rows to be placed correctly.
 */
import { Component, computed, inject, signal, viewChild } from '@angular/core';

import type { LogEntry } from '#shared/log-entry';
import { logEntryIdentity } from '#shared/logs/log-query';
import { sanitizeSnapshotObject } from '#shared/redaction/sensitive-fields';

import { keyOf } from '../../kit/keyboard/keyboard-scope';
import { ListRowsDirective } from '../../kit/list/list-rows';
import { VirtualListComponent } from '../../kit/list/virtual-list';
import { ContextMenuComponent } from '../../kit/menu/context-menu';
import type { ActionMenuItem } from '../../kit/menu/menu-entries';
import { SplitViewComponent } from '../../kit/panel/split-view';
import { copyToClipboard } from '../../kit/small/clipboard';
import { ToastService } from '../../services/toast';
import { LogDetailsComponent } from './log-details';
import { LogLineComponent } from './log-line';
import { LogStore } from './log-store';
import { LogView } from './log-view';

/** The entries, one line each, with the details of the one that the user opened. */
@Component({
  selector: 'qx-log-list',
  imports: [
    ContextMenuComponent,
    ListRowsDirective,
    LogDetailsComponent,
    LogLineComponent,
    SplitViewComponent,
    VirtualListComponent,
  ],
  template: `
    <qx-split-view name="logs" [open]="!!detailed()" (keydown)="onKey($event)">
      <qx-virtual-list
        #list
        label="Application log entries"
        [rowHeight]="29"
        [identify]="identify"
        [active]="active()"
        (activeChange)="moveTo($event)"
        (open)="detailed.set($event)"
        (menu)="menu.openAt($event.at)"
      >
        <ng-template [qxRows]="store.logs()" let-entry>
          <qx-log-line
            [entry]="entry"
            [message]="view.formatMessage(entry.message)"
            [term]="view.search()"
            canFilter
            (filter)="view.filterByComponent($event)"
          />
        </ng-template>
      </qx-virtual-list>
      @if (detailed(); as entry) {
        <qx-log-details qxDetails [entry]="shown(entry)" (closed)="closeDetails()" />
      }
    </qx-split-view>
    <qx-context-menu
      #menu
      label="Actions for this entry"
      [owner]="list.element"
      [items]="menuItems()"
      (select)="run($event)"
    />
  `,
  styles: `
    /* One line each: what is longer shows in the details. */
    qx-log-line {
      height: 29px;
      padding-inline: var(--qx-space-4);
      line-height: 29px;
      white-space: nowrap;
      --overflow: ellipsis;
    }

    :host,
    qx-split-view,
    qx-virtual-list {
      display: flex;
      flex: 1 1 0;
      min-width: 0;
      min-height: 0;
    }
  `,
})
export class LogListComponent {
  protected readonly store = inject(LogStore);
  protected readonly view = inject(LogView);
  private readonly toasts = inject(ToastService);
  private readonly list = viewChild.required<VirtualListComponent<LogEntry>>('list');

  protected readonly identify = logEntryIdentity;
  protected readonly active = signal<string | undefined>(undefined);
  /**
   * Holds the entry, not its identity, so open details stay readable even when the store no longer
   * lists that entry.
   */
  protected readonly detailed = signal<LogEntry | undefined>(undefined);
  /**
   * Reads `activeEntry`, which is declared further down. That works because a computed runs only
   * when it is first read, after all fields are set.
   */
  protected readonly menuItems = computed((): readonly ActionMenuItem[] => [
    { id: 'details', label: 'Show details', icon: 'info', keys: 'Enter' },
    { id: 'copy', label: 'Copy message', icon: 'copy', keys: 'mod+C' },
    { id: 'copy-entry', label: 'Copy as JSON', icon: 'code' },
    {
      id: 'filter',
      label: 'Show only this source',
      icon: 'filter',
      disabled: !this.activeEntry()?.component,
    },
  ]);
  /**
   * Undefined when no row is active or when the active entry is no longer among the logs. The menu
   * actions then do nothing.
   */
  private readonly activeEntry = computed(() =>
    this.store.logs().find((entry) => logEntryIdentity(entry) === this.active()),
  );

  focus(): void {
    this.list().focus();
  }

  /** The entry as the page may show it. */
  protected shown(entry: LogEntry): LogEntry {
    // With redaction off the entry itself is returned. Otherwise a copy is made with a new message
    // and new metadata, and the entry in the store keeps its original content.
    if (!this.view.redactSecrets()) return entry;
    const meta = sanitizeSnapshotObject(entry.meta) as LogEntry['meta'];
    return { ...entry, message: this.view.formatMessage(entry.message), meta };
  }

  /** Open details follow the keyboard through the list. */
  protected moveTo(identity: string | undefined): void {
    // Has to come before the next line, where `activeEntry` is computed from the new identity. If
    // that finds no entry, the details close.
    this.active.set(identity);
    if (this.detailed()) this.detailed.set(this.activeEntry());
  }

  protected closeDetails(): void {
    this.detailed.set(undefined);
    // The close button disappears along with the details. Without this the keyboard user would
    // lose their place in the list.
    this.list().focus();
  }

  protected onKey(event: KeyboardEvent): void {
    // Escape is used up only while details are open, so that one press doesn't also reach a
    // handler further out. Otherwise it passes on untouched.
    if (event.key === 'Escape' && this.detailed()) {
      event.stopPropagation();
      this.closeDetails();
    }
    const isCopy = keyOf(event) === 'c' && (event.ctrlKey || event.metaKey);
    // Marked text is what the user wants to copy.
    if (isCopy && getSelection()?.isCollapsed) void this.run('copy');
  }

  /** Runs an entry of the menu on the active row. */
  protected async run(action: string): Promise<void> {
    const entry = this.activeEntry();
    if (!entry) return;
    if (action === 'details') this.detailed.set(entry);
    // Copies the message as the page shows it, so a secret that is hidden on screen isn't put on
    // the clipboard.
    if (action === 'copy') await this.copy(this.shown(entry).message);
    if (action === 'copy-entry') await this.copy(JSON.stringify(this.shown(entry), undefined, 2));
    // The menu disables this for an entry without a component. The check repeats that rule for the
    // type and for any other caller.
    if (action === 'filter' && entry.component) this.view.filterByComponent(entry.component);
  }

  private async copy(text: string): Promise<void> {
    if (await copyToClipboard(text)) this.toasts.success('Copied');
    else this.toasts.error('Not copied', 'The clipboard is not available.');
  }
}
