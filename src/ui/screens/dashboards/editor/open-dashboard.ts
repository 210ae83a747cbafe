import {
  Injectable,
  type OnDestroy,
  computed,
  effect,
  inject,
  signal,
  untracked,
} from '@angular/core';
import { castDraft } from 'immer';

import type { DashboardWidget } from '#shared/dashboards/definition';
import type { Dashboard } from '#shared/records/dashboard';
import type { MarketplaceSourceLock } from '#shared/records/marketplace';

import { MarketplaceService } from '../../../kit/marketplace/marketplace';
import { type Change, RecordEditing } from '../../../services/editing/record-editing';
import { DashboardStore } from '../dashboard-store';
import { sectionsOf } from '../view/sections';
import { type DashboardDraft, type TileSize, resizeWidget } from './layout-edits';

const MOST_UNDOS = 30;

/**
 * The dashboard that the page edits, and the widget that is selected in it. All parts of the editor
 * read it here and change it with `edit`, each call of which can be undone.
 */
@Injectable()
export class OpenDashboard implements OnDestroy {
  private readonly store = inject(DashboardStore);
  private readonly marketplace = inject(MarketplaceService);

  readonly editing = new RecordEditing<DashboardDraft>(undefined, MOST_UNDOS);
  readonly dashboard = this.editing.value;
  readonly dirty = this.editing.dirty;
  readonly sections = computed(() => {
    const dashboard = this.dashboard();
    return dashboard ? sectionsOf(dashboard) : [];
  });

  /** There is none with the id of the address. */
  readonly isMissing = signal(false);
  /** Says whether the publisher of an installed dashboard forbids to edit it. */
  readonly sourceLock = signal<MarketplaceSourceLock | null>(null);
  /** As it was stored when this page last heard of it. */
  stored: DashboardDraft | undefined;

  readonly selectedId = signal<string | undefined>(undefined);
  readonly selected = computed(() =>
    this.dashboard()?.widgets.find(({ id }) => id === this.selectedId()),
  );
  /** Where Tab enters the widgets. */
  readonly tabStop = computed(
    () => this.selected()?.id ?? this.sections().find((each) => each.widgets[0])?.widgets[0]?.id,
  );

  constructor() {
    // Widgets show what they are edited to, after an undo too.
    effect(() => {
      const dashboard = this.dashboard();
      if (dashboard) untracked(() => this.store.showEdits(dashboard));
    });
  }

  ngOnDestroy(): void {
    if (this.dirty()) this.store.close();
    else this.store.leave();
    this.editing.close();
  }

  async load(id: string): Promise<void> {
    this.editing.close();
    this.isMissing.set(false);
    this.sourceLock.set(null);
    this.selectedId.set(undefined);
    const { visit } = this.editing;
    const dashboard = await this.store.loadDashboard(id);
    if (visit !== this.editing.visit) return;
    this.isMissing.set(!dashboard);
    if (!dashboard) return;
    this.stored = castDraft(dashboard);
    this.editing.open(this.stored);
    // Without an answer, it can be edited. The main process refuses what it must.
    const lock = await this.marketplace.sourceLockInfo(id, 'DASHBOARD').catch(() => null);
    if (this.dashboard()?.id === id) this.sourceLock.set(lock);
  }

  edit(change: Change<DashboardDraft>): boolean {
    return this.editing.edit(change);
  }

  /** One edit, whatever a model made of the dashboard. Its place among the others stays. */
  replace(definition: Partial<Dashboard>): void {
    const dashboard = this.dashboard();
    if (dashboard) this.editing.replace(castDraft({ ...dashboard, ...definition }));
  }

  putWidget(widget: DashboardWidget): void {
    this.edit(({ widgets }) => {
      const index = widgets.findIndex(({ id }) => id === widget.id);
      widgets.splice(index < 0 ? widgets.length : index, 1, castDraft(widget));
    });
    this.selectedId.set(widget.id);
  }

  resize({ id }: DashboardWidget, size: TileSize): void {
    this.edit((draft) => resizeWidget(draft, id, size));
  }

  /** The one beside it is selected then. */
  removeWidget(id: string): void {
    const order = this.sections().flatMap(({ widgets }) => widgets);
    const index = order.findIndex((widget) => widget.id === id);
    this.edit((draft) => {
      draft.widgets = draft.widgets.filter((widget) => widget.id !== id);
    });
    this.selectedId.set((order[index + 1] ?? order[index - 1])?.id);
  }
}
