/*
 * Shows variables in tabs by group, or as one list across all groups while a search term is set.
 * The groups come with the dialog's data; secrets are loaded once on creation and kept in signals,
 * so the list and the text for an empty one follow by themselves. Picking a variable closes the
 * dialog with its reference, or copies the reference in read-only mode and leaves the dialog open.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, ElementRef, computed, inject, signal } from '@angular/core';

import { counted } from '#shared/text/counted';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import type { IconName } from '../../../kit/icon/icons';
import { moveFocus } from '../../../kit/menu/arrow-keys';
import { copyToClipboard } from '../../../kit/small/clipboard';
import { SearchFieldComponent } from '../../../kit/small/search-field';
import { TabDirective, TabsDirective } from '../../../kit/tabs/tabs';
import { IpcClient } from '../../../services/ipc-client';
import { secretVariables } from './secret-variables';
import { type VariableGroup, type VariableItem, referenceTo } from './variable-group';

export interface VarPickerData {
  readonly groups: readonly VariableGroup[];
  /** A click copies a variable and inserts none. */
  readonly readOnly: boolean;
  /** Whose secrets are offered: empty before the first save. Without it, no secrets are. */
  readonly workflowId?: string;
  readonly title?: string;
}

/**
 * The keys must match the group labels exactly. A label that is not listed gets the 'code' icon.
 */
const ICONS: Readonly<Record<string, IconName>> = {
  Trigger: 'zap',
  'Trigger & Input': 'zap',
  Context: 'compass',
  'Workflow variables': 'sliders',
  'From earlier steps': 'workflow',
  'Loop context': 'refresh',
  Secrets: 'key',
};

/** How long a variable is marked as copied, in milliseconds. */
const COPIED_TIME = 1800;

/** Offers variables. Closes with what to write into a field, or with nothing. */
@Component({
  selector: 'qx-var-picker-dialog',
  imports: [IconButtonComponent, IconComponent, SearchFieldComponent, TabDirective, TabsDirective],
  host: { class: 'qx-dialog' },
  templateUrl: './var-picker-dialog.html',
  styleUrl: './var-picker-dialog.css',
})
export class VarPickerDialogComponent {
  private readonly ipc = inject(IpcClient);
  protected readonly data = inject<VarPickerData>(DIALOG_DATA);
  protected readonly dialog = inject<DialogRef<string>>(DialogRef);

  protected readonly search = signal('');
  protected readonly copied = signal<string | null>(null);
  private readonly chosenTab = signal(0);
  /**
   * Kept apart from data.groups because they arrive later. When items is empty, loading and
   * emptyReason decide what the tab says.
   */
  private readonly secrets = {
    items: signal<readonly VariableItem[]>([]),
    loading: signal(false),
    emptyReason: signal(''),
  };

  private readonly term = computed(() => this.search().trim().toLowerCase());
  /**
   * A term of blanks alone counts as no search.
   */
  protected readonly browses = computed(() => !this.term());
  protected readonly groups = computed((): readonly VariableGroup[] => {
    const filled = this.data.groups.filter(({ items }) => items.length > 0);
    if (this.data.workflowId === undefined) return filled;
    // Unlike the other groups, this one stays while empty, so that its tab can say that secrets
    // are loading or why there are none.
    return [...filled, { label: 'Secrets', items: this.secrets.items() }];
  });
  /**
   * Keeps the index within the groups: with 2 groups, a chosen 3 becomes 1. With no groups it is
   * 0, and active() is then undefined.
   */
  protected readonly activeIndex = computed(() =>
    Math.max(0, Math.min(this.chosenTab(), this.groups().length - 1)),
  );
  private readonly active = computed(() => this.groups()[this.activeIndex()]);

  protected readonly items = computed(() => {
    if (this.browses()) return this.active()?.items ?? [];
    // A search ignores the chosen tab. It looks in token and hint, so "global" finds secrets by
    // their hint.
    return [...this.data.groups.flatMap(({ items }) => items), ...this.secrets.items()].filter(
      ({ token, hint = '' }) =>
        [token, hint].some((text) => text.toLowerCase().includes(this.term())),
    );
  });
  /** What stands in the place of an empty list. */
  protected readonly emptyText = computed(() => {
    // The order counts: a search without a match is reported first, then a dialog without groups,
    // and only then an empty group.
    if (!this.browses()) return 'No variable matches your search.';
    if (!this.active()) return 'There are no variables to use here yet.';
    if (this.active()?.label !== 'Secrets') return 'There is nothing in this group.';
    return this.secrets.loading() ? 'Loading secrets…' : this.secrets.emptyReason();
  });

  protected readonly heading =
    this.data.title ?? (this.data.readOnly ? 'Available variables' : 'Insert variable');
  protected readonly referenceTo = referenceTo;
  protected readonly moveFocus = moveFocus;

  constructor() {
    // Before the search field, which would use the key up to empty itself.
    inject<ElementRef<HTMLElement>>(ElementRef).nativeElement.addEventListener(
      'keydown',
      ({ key }) => key === 'Escape' && this.dialog.close(),
      { capture: true },
    );
    // Not awaited, so the dialog opens at once. A failed request is caught inside and becomes a
    // text.
    void this.loadSecrets();
  }

  protected iconOf = (label: string): IconName => ICONS[label] ?? 'code';
  /**
   * True only until the first secrets are there, so a filled group is never shown as loading.
   */
  protected isLoading = ({ label, items }: VariableGroup): boolean =>
    label === 'Secrets' && items.length === 0 && this.secrets.loading();
  protected tabName = ({ label, items }: VariableGroup): string =>
    `${label}, ${counted(items.length, 'variable')}`;

  protected choose(index: number): void {
    this.chosenTab.set(index);
  }

  protected async pick({ token }: VariableItem): Promise<void> {
    if (!this.data.readOnly) return this.dialog.close(referenceTo(token));
    // If copying did not succeed, the variable is not marked as copied.
    if (!(await copyToClipboard(referenceTo(token)))) return;
    this.copied.set(token);
    setTimeout(() => this.copied.set(null), COPIED_TIME);
  }

  /** The best match is likely what was meant. */
  protected pickFirst(event: Event): void {
    // Once this is closed, the key would go to the field or button that gets the focus.
    event.preventDefault();
    const [first] = this.items();
    // Picks only during a search; without a term there is no best match, and the key does nothing.
    if (first && !this.browses()) void this.pick(first);
  }

  /**
   * Tells three cases apart: no workflowId means that secrets are not wanted, an empty one that
   * the workflow is not saved yet, and any other starts the request.
   */
  private async loadSecrets(): Promise<void> {
    const { workflowId } = this.data;
    const { items, loading, emptyReason } = this.secrets;
    if (workflowId === undefined) return;
    if (!workflowId) {
      emptyReason.set(
        'Save this workflow to attach secrets — they will appear here once it has an id.',
      );
      return;
    }
    loading.set(true);
    try {
      items.set(await secretVariables(this.ipc, workflowId));
      // Set only after a successful answer, so that "none configured" is not confused with a
      // failure.
      if (items().length === 0) {
        emptyReason.set('No secrets are configured for this workflow yet.');
      }
    } catch {
      emptyReason.set('Could not load secrets.');
    } finally {
      // Runs after success and failure alike. Otherwise emptyText would stay at 'Loading secrets…'
      // and hide the reason.
      loading.set(false);
    }
  }
}
