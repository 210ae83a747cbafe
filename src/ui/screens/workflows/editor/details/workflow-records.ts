/*
 * Holds the usage, the version list and the version snapshots of the open workflow for the panels
 * beside the editor. All three are linked to the selected id and start empty again when it
 * changes. The load methods ask WorkflowStore and accept an answer for usage or history only if it
 * is the latest one and its workflow is still selected.
 */
import { Injectable, computed, inject, linkedSignal, signal } from '@angular/core';

import type { WorkflowUsage, WorkflowVersion } from '#shared/records/workflow';
import type { WorkflowDefinition } from '#shared/workflow/definition';

import { LatestRequest } from '../../../../services/latest-request';
import { WorkflowStore } from '../../../../services/workflow-store';
import { OpenWorkflow } from '../open-workflow';

/** What is known of the open workflow beside its definition: what uses it, and its earlier states. */
@Injectable()
export class WorkflowRecords {
  private readonly store = inject(WorkflowStore);
  private readonly open = inject(OpenWorkflow);
  private readonly usageRequest = new LatestRequest();
  private readonly historyRequest = new LatestRequest();

  /** Each belongs to one workflow, and goes with it. */
  readonly usage = linkedSignal<string | null, WorkflowUsage | null>({
    source: this.open.selectedId,
    computation: () => null,
  });
  readonly versions = linkedSignal<string | null, readonly WorkflowVersion[]>({
    source: this.open.selectedId,
    computation: () => [],
  });
  /**
   * Is 0 as long as no usage record is there, so readers need no null check.
   */
  readonly usageTotal = computed(() => this.usage()?.total ?? 0);
  readonly historyLoading = signal(false);
  private readonly versionSnapshots = linkedSignal<string | null, Map<string, WorkflowDefinition>>({
    source: this.open.selectedId,
    computation: () => new Map(),
  });

  /** A failure leaves what is shown. */
  async loadUsage(id: string): Promise<void> {
    const isLatest = this.usageRequest.begin();
    const usage = await this.store.usage(id).catch(() => null);
    // Two separate guards: isLatest drops an answer overtaken by a newer request, and the id check
    // drops one for a workflow that was left.
    if (usage && isLatest() && this.open.selectedId() === id) this.usage.set(usage);
  }

  async loadHistory(id: string): Promise<void> {
    const isLatest = this.historyRequest.begin();
    this.historyLoading.set(true);
    const versions = await this.store.history(id).catch(() => null);
    // An overtaken request must not clear the loading flag, since the newer one still needs it.
    if (!isLatest()) return;
    this.historyLoading.set(false);
    if (versions && this.open.selectedId() === id) this.versions.set(versions);
  }

  /** The definition of a version. It never changes. */
  async loadVersionSnapshot(id: string, versionId: string): Promise<WorkflowDefinition> {
    // The map is taken before the wait. If another workflow is selected meanwhile, the answer goes
    // into the old map and not into that of the new one. A failed read throws before anything is
    // stored, so the next call asks again.
    const known = this.versionSnapshots();
    const snapshot = known.get(versionId) ?? (await this.store.versionSnapshot(id, versionId));
    known.set(versionId, snapshot);
    return snapshot;
  }
}
