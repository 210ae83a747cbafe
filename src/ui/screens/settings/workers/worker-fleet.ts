/*
 * Shows the fleet's figures, leases and errors, and starts the editing and removal of pools and
 * workers. It provides one FleetView for itself and the two editors below it, so a row chosen here
 * is copied into the draft that the editor shows. Figures, leases and errors are computed from
 * that service again when it changes. Much of the rest is about the focus: into the editor when
 * editing begins, and to the list when a row is gone.
 */
import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  viewChild,
} from '@angular/core';
import { RouterLink } from '@angular/router';

import type { FleetLease, FleetStatus } from '#shared/channels/worker-fleet';

import { statusText } from '../../../kit/badge/status-text';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { LoaderComponent } from '../../../kit/small/loader';
import { MomentPipe } from '../../../kit/time/moment';
import { FleetView } from './fleet-view';
import { PoolEditorComponent } from './pool-editor';
import { WorkerEditorComponent } from './worker-editor';

type Pool = FleetStatus['pools'][number];
type Worker = FleetStatus['workers'][number];

/** What runs tasks: pools, the workers in them, and the work that they hold. */
@Component({
  selector: 'qx-worker-fleet',
  imports: [
    IconButtonComponent,
    IconComponent,
    LoaderComponent,
    MomentPipe,
    PoolEditorComponent,
    RouterLink,
    WorkerEditorComponent,
  ],
  providers: [FleetView],
  templateUrl: './worker-fleet.html',
  styleUrl: './worker-fleet.css',
})
export class WorkerFleetComponent {
  protected readonly view = inject(FleetView);
  private readonly editors = viewChild<ElementRef<HTMLDetailsElement>>('editors');
  private readonly list = viewChild<ElementRef<HTMLElement>>('list');
  private readonly injector = inject(Injector);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  /**
   * Both can stand at once; the empty strings that mean no error are filtered out.
   */
  protected readonly errors = computed(() =>
    [this.view.changeError(), this.view.loadError()].filter(Boolean),
  );
  protected readonly figures = computed(() => figuresOf(this.view.fleet()));
  protected readonly leases = computed(() => {
    const fleet = this.view.fleet();
    return fleet ? [...fleet.activeLeases, ...fleet.recentLeases] : [];
  });

  protected readonly statusText = statusText;

  protected refresh(): void {
    if (!this.view.loading() && !this.view.busy()) void this.view.load();
  }

  protected editPool({ id, name, maxConcurrency, enabled }: Pool): void {
    // Only the fields that are edited go into the draft: a pool from the fleet also has figures
    // such as availableSlots.
    this.view.pool.set({ id, name, maxConcurrency, enabled });
    this.focus('#pool-name');
  }

  protected editWorker(worker: Worker): void {
    const { id, poolId, name, capabilities, maxConcurrency, enabled, drain } = worker;
    this.view.worker.set({
      id,
      poolId,
      name,
      capabilities: [...capabilities],
      maxConcurrency,
      enabled,
      drain,
    });
    this.focus('#worker-name');
  }

  protected poolName(id: string): string {
    // Falls back to the id when the fleet has no such pool, say after its removal.
    return this.view.fleet()?.pools.find((pool) => pool.id === id)?.name ?? id;
  }

  protected hasFailed({ state }: FleetLease): boolean {
    return state === 'failed' || state === 'expired';
  }

  /** The button that was pressed goes with its row: the focus stays on the page. */
  protected async remove(removal: Promise<void>): Promise<void> {
    await removal;
    // A removed button leaves the focus on body. If it is anywhere else, perhaps because the user
    // has moved on, it is left alone.
    const keepFocus = () => {
      if (document.activeElement === document.body) this.list()?.nativeElement.focus();
    };
    // The row disappears with a render, not with the answer itself. The injector is passed because
    // the injection context is gone after an await.
    afterNextRender(keepFocus, { injector: this.injector });
  }

  private focus(selector: string): void {
    const editors = this.editors()?.nativeElement;
    // Fields inside a closed details element cannot take the focus, so it is opened first.
    if (editors) editors.open = true;
    this.host.querySelector<HTMLInputElement>(selector)?.focus();
  }
}

/**
 * Gives no figures before the first load. Pools with 2 and 1 free slots make a capacity of 3
 * 'across 2 pool(s)'; three workers, one of them not online, count as 2 with '3 registered'.
 */
function figuresOf(fleet: FleetStatus | null) {
  if (!fleet) return [];
  const { pools, workers, activeLeases, leaseDurationSeconds, queuedWithoutCapacity } = fleet;
  return [
    {
      label: 'Online workers',
      number: workers.filter(({ health }) => health === 'online').length,
      detail: `${workers.length} registered`,
    },
    {
      label: 'Active leases',
      number: activeLeases.length,
      detail: `${leaseDurationSeconds}s renewable lease`,
    },
    {
      label: 'Available capacity',
      number: pools.reduce((sum, { availableSlots }) => sum + availableSlots, 0),
      detail: `across ${pools.length} pool(s)`,
    },
    {
      label: 'Routing pressure',
      number: queuedWithoutCapacity,
      detail: 'latest unmatched count',
    },
  ];
}
