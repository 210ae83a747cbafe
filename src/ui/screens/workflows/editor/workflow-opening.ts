import { Injectable, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { MarketplaceSourceLock } from '#shared/records/marketplace';
import { counted } from '#shared/text/counted';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import { validateWorkflow, workflowSchema } from '#shared/workflow/workflow-schema';

import { MarketplaceService } from '../../../kit/marketplace/marketplace';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import { WorkflowStore } from '../../../services/workflow-store';
import {
  type KnownConnections,
  convertDatabaseSteps,
  countDatabaseSteps,
} from '../agents/database-steps';
import { WorkflowRecords } from './details/workflow-records';
import { FreeWorkflowId } from './free-workflow-id';
import { newWorkflow } from './new-workflow';
import { OpenWorkflow } from './open-workflow';
import { WorkflowSecrets } from './security/workflow-secrets';

const NOT_FOUND =
  'It may have been deleted, or what is stored of it cannot be read. Your other workflows are not affected.';

/** Brings the workflow into the page that its address names. */
@Injectable()
export class WorkflowOpening {
  private readonly open = inject(OpenWorkflow);
  private readonly store = inject(WorkflowStore);
  private readonly records = inject(WorkflowRecords);
  private readonly secrets = inject(WorkflowSecrets);
  private readonly marketplace = inject(MarketplaceService);
  private readonly ids = inject(FreeWorkflowId);
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);

  /** Why the workflow of this address is not here. */
  readonly failure = signal('');
  /** Says whether the publisher of an installed workflow forbids to edit it. */
  readonly sourceLock = signal<MarketplaceSourceLock | null>(null);
  /** The open workflow as it was stored when this page last heard of it. */
  stored: WorkflowDefinition | undefined;
  private readonly connections = this.loadConnections();

  /** An address without an id is that of a new workflow. */
  async followRouteChange(id: string | undefined): Promise<void> {
    if (id ? id === this.open.selectedId() : this.open.isNew()) return;
    this.open.clear();
    this.stored = undefined;
    this.sourceLock.set(null);
    this.failure.set('');
    if (id) await this.openStored(id);
    else await this.startNew();
  }

  /**
   * Puts a definition in the place of the open one, as one edit. Answers false when another workflow
   * was opened meanwhile.
   */
  async take(definition: WorkflowDefinition): Promise<boolean> {
    const { visit } = this.open;
    const own = await this.withSuccessors(definition);
    if (visit !== this.open.visit) return false;
    this.open.take(own);
    return true;
  }

  /** Takes a definition that came from elsewhere, for the user to look at before it is stored. */
  async applyDraft(draft: unknown): Promise<void> {
    const { visit } = this.open;
    const validation = validateWorkflow(draft);
    if (validation.valid) {
      const definition = workflowSchema.parse(draft);
      const id = this.open.selectedId();
      const own = id ? { ...definition, id } : await this.ids.withFreeId(definition);
      if (visit !== this.open.visit || !(await this.take(own))) return;
      this.toasts.success('Imported. Review and Save to persist.');
    } else {
      this.open.loadText(draft, validation);
      this.open.setTab('steps');
      this.toasts.error('Imported file has validation errors — review in JSON mode.');
    }
  }

  /** Loads what stands beside the definition, and may have changed with it. */
  noteStored(stored: WorkflowDefinition): void {
    const { id } = stored;
    this.stored = stored;
    void this.records.loadUsage(id);
    void this.records.loadHistory(id);
    void this.secrets.load(id);
  }

  private async openStored(id: string): Promise<void> {
    const { visit } = this.open;
    try {
      const definition = await this.store.get(id);
      if (visit !== this.open.visit) return;
      if (!definition) {
        this.failure.set(NOT_FOUND);
        return;
      }
      this.open.selectedId.set(definition.id);
      this.noteStored(definition);
      void this.loadSourceLock(definition.id);
      const shown = await this.withSuccessors(definition);
      if (visit === this.open.visit) this.open.load(shown, shown === definition);
    } catch (error) {
      if (visit === this.open.visit) this.failure.set(failureText(error, NOT_FOUND));
    }
  }

  private async startNew(): Promise<void> {
    this.open.isNew.set(true);
    const draft = this.store.takeDraft();
    if (draft) await this.applyDraft(draft);
    else this.open.load(newWorkflow());
  }

  /** Steps that have a successor become that. */
  private async withSuccessors(definition: WorkflowDefinition): Promise<WorkflowDefinition> {
    const count = countDatabaseSteps(definition.steps);
    if (count === 0) return definition;
    const { visit } = this.open;
    const steps = convertDatabaseSteps(definition.steps, await this.connections);
    if (visit === this.open.visit) {
      this.toasts.success(
        `${counted(count, 'database step')} converted to the Connector step. Save to keep the change.`,
      );
    }
    return { ...definition, steps };
  }

  /** Without an answer, the workflow can be edited. The main process refuses what it must. */
  private async loadSourceLock(id: string): Promise<void> {
    const lock = await this.marketplace.sourceLockInfo(id, 'WORKFLOW').catch(() => null);
    if (this.open.selectedId() === id) this.sourceLock.set(lock);
  }

  /** A failure leaves nothing known. */
  private loadConnections(): Promise<KnownConnections> {
    return this.ipc.invoke(IPC.dataSources.list).catch(() => []);
  }
}
