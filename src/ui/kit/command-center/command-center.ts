/*
 * Runs a search dialog over pages, settings and records. Pages, settings and recent entries can be
 * searched from the start, while records arrive over IPC and join the list through a signal. Any
 * change of the query or of the entries ranks the results anew, and `activeIndex` points into that
 * ranked list. Opening an entry notes it as recent, closes the dialog and then navigates.
 */
import { DialogRef } from '@angular/cdk/dialog';
import {
  Component,
  type ElementRef,
  afterNextRender,
  computed,
  inject,
  signal,
  viewChild,
} from '@angular/core';
import { Router } from '@angular/router';

import { IpcClient } from '../../services/ipc-client';
import { IconComponent } from '../icon/icon';
import { iconNamed } from '../icon/icons';
import type { CommandCenterEntry } from '../navigation/command-entry';
import { NavigationPreferencesService } from '../navigation/navigation-preferences';
import { LoaderComponent } from '../small/loader';
import { STATIC_COMMAND_ENTRIES } from './page-entries';
import { rankCommandEntries } from './rank-entries';
import { loadRecordEntries } from './record-entries';
import { SETTING_ENTRIES } from './setting-entries';

/**
 * Keyed by the kind, so a new kind doesn't compile until it has a label here.
 */
const groups: Readonly<Record<CommandCenterEntry['kind'], string>> = {
  navigation: 'Navigation',
  setting: 'Settings',
  project: 'Projects',
  task: 'Tasks',
  workflow: 'Workflows',
  app: 'Apps',
  form: 'Forms',
  template: 'Templates',
  integration: 'Integrations',
  marketplace: 'Marketplace',
};

/** Finds every page and every record by a part of its name, and goes there. */
@Component({
  selector: 'qx-command-center',
  imports: [IconComponent, LoaderComponent],
  host: { class: 'qx-dialog' },
  templateUrl: './command-center.html',
  styleUrl: './command-center.css',
})
export class CommandCenterComponent {
  private readonly dialog = inject(DialogRef);
  private readonly router = inject(Router);
  private readonly ipc = inject(IpcClient);
  private readonly preferences = inject(NavigationPreferencesService);
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  private readonly list = viewChild.required<ElementRef<HTMLElement>>('list');

  protected readonly query = signal('');
  protected readonly loading = signal(true);
  protected readonly partialFailure = signal(false);
  private readonly dynamicEntries = signal<readonly CommandCenterEntry[]>([]);
  protected readonly activeIndex = signal(0);

  /** The recent ones first, each as it is now: a record may have another name since. */
  private readonly allEntries = computed(() => {
    const entries = [
      ...this.preferences.recents(),
      ...STATIC_COMMAND_ENTRIES,
      ...this.dynamicEntries(),
      ...SETTING_ENTRIES,
    ];
    // A Map keeps a key where it was first set, but takes the value that was set last. If `task:1`
    // is "Old" among the recents and "New" among the loaded records, one row is left: in the
    // recent's place, named "New". That is why the recents are spread first. One that no other
    // list has stays as it was stored.
    return [...new Map(entries.map((entry) => [entry.id, entry])).values()];
  });
  protected readonly results = computed(() => rankCommandEntries(this.allEntries(), this.query()));
  protected readonly active = computed(() => this.results()[this.activeIndex()]);

  protected readonly iconNamed = iconNamed;

  constructor() {
    this.dialog.keydownEvents.subscribe((event) => this.onEscape(event));
    // The required view child can't be read before the first render; doing so throws.
    afterNextRender(() => this.field().nativeElement.focus());
    void this.load();
  }

  protected setQuery(query: string): void {
    this.query.set(query);
    // The index counted rows of the old results. The best match for the new query is at 0, so the
    // list scrolls back to show it.
    this.activeIndex.set(0);
    this.list().nativeElement.scrollTop = 0;
  }

  protected onKeydown(event: KeyboardEvent): void {
    const { length } = this.results();
    // While an input method composes text, Enter and the arrows belong to it, so Enter must not
    // open an entry then.
    if (length === 0 || event.isComposing) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // Adding `length` keeps the sum from going below 0, as `%` keeps the sign in JavaScript. With
    // 5 rows, up from 0 gives (0 - 1 + 5) % 5 = 4, and down from 4 gives 10 % 5 = 0.
    if (step) this.select((this.activeIndex() + step + length) % length);
    else if (event.key === 'Enter') this.open(this.active() ?? this.results()[0]);
    else return;
    // Reached only by the keys handled above; the others keep their normal effect in the input.
    event.preventDefault();
  }

  protected onEscape(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || event.isComposing) return;
    event.preventDefault();
    this.close();
  }

  protected open(entry: CommandCenterEntry | undefined): void {
    if (!entry) return;
    this.preferences.recordRecent(entry);
    this.close();
    void this.router.navigateByUrl(entry.path);
  }

  protected isFavorite(entry: CommandCenterEntry): boolean {
    return this.preferences.isFavorite(entry.id);
  }

  protected toggleFavorite(entry: CommandCenterEntry, event: Event): void {
    event.stopPropagation();
    this.preferences.toggleFavorite(entry);
  }

  protected close(): void {
    this.dialog.close();
  }

  protected groupLabel(kind: CommandCenterEntry['kind']): string {
    return groups[kind];
  }

  private async load(): Promise<void> {
    // A list that fails doesn't reject here. It only sets `isPartial`, and the records of the
    // other lists are still shown.
    const { entries, isPartial } = await loadRecordEntries(this.ipc);
    // The first search through many thousands is slow, and so is over before the first key.
    rankCommandEntries(entries, 'w');
    this.partialFailure.set(isPartial);
    this.dynamicEntries.set(entries);
    this.preferences.refreshFavorites(entries);
    this.loading.set(false);
  }

  /** The arrow keys take the list along; the pointer leaves it where it is. */
  private select(index: number): void {
    this.activeIndex.set(index);
    // The index is that of a result, so the template has to render one option per result, in the
    // same order.
    const rows = this.list().nativeElement.querySelectorAll('[role=option]');
    rows[index]?.scrollIntoView({ block: 'nearest' });
  }
}
