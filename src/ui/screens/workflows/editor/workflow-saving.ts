/*
 * Takes the open workflow from the editor through its checks to the store, and brings what the
 * store answers back into the editor. A save reads the edited object, validates and parses it,
 * lets storeEdits write it, and then tells WorkflowOpening what is stored now. Restoring a version
 * and resetting the default workflow share another path, which puts the answer of the store in the
 * place of the open definition. Both paths run under the one `saving` signal, and both compare the
 * visit of OpenWorkflow before and after they wait, so that a late answer does not land in another
 * workflow.
 */
import { Injectable, inject, signal } from '@angular/core';
import { Router } from '@angular/router';

import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import { isRecord } from '#shared/workflow/json-value';
import { validateWorkflow, workflowSchema } from '#shared/workflow/workflow-schema';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { storeEdits } from '../../../services/editing/store-edits';
import { failureText } from '../../../services/failure-text';
import { ProviderStore } from '../../../services/provider-store';
import { ToastService } from '../../../services/toast';
import { WorkflowStore } from '../../../services/workflow-store';
import { countDatabaseSteps } from '../agents/database-steps';
import { deleteQuestion } from '../delete-question';
import { ContractDraft } from './contract/contract-draft';
import { WorkflowRecords } from './details/workflow-records';
import { FreeWorkflowId } from './free-workflow-id';
import { newWorkflowId } from './new-workflow';
import { OpenWorkflow } from './open-workflow';
import { Readiness } from './readiness';
import { VariablesDraft } from './variables/variables-draft';
import { WorkflowOpening } from './workflow-opening';

const LOCKED =
  'This workflow was installed from the Marketplace with editing disabled by its publisher. Duplicate it to make changes.';

/** Checks, stores and deletes the open workflow. */
@Injectable()
export class WorkflowSaving {
  private readonly open = inject(OpenWorkflow);
  private readonly opening = inject(WorkflowOpening);
  private readonly ids = inject(FreeWorkflowId);
  private readonly records = inject(WorkflowRecords);
  private readonly readiness = inject(Readiness);
  private readonly variables = inject(VariablesDraft);
  private readonly contract = inject(ContractDraft);
  private readonly store = inject(WorkflowStore);
  private readonly agents = inject(ProviderStore);
  private readonly router = inject(Router);
  private readonly confirmService = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  /**
   * An arrow function in a field, so that it can be handed over bare to toasts.once() and still
   * reach `this`.
   */
  private readonly tellWhy = (error: unknown) =>
    this.toasts.error(failureText(error, 'The workflow could not be saved.'));

  /** A save or the restoring of a version is running. */
  readonly saving = signal(false);
  /** A copy belongs to the user, whoever published its source. */
  readonly copy = () => this.store.duplicate(this.open.selectedId() ?? '');
  /** The versions that the open workflow had before its saves. */
  private versions = { visit: -1, past: new Set<string>() };

  /**
   * Goes from the structure to the readiness of the agents and then to the store, and tells the
   * first thing it finds. A workflow that is not enabled skips everything after the structure and
   * is reported as a valid draft.
   */
  async validate(): Promise<void> {
    const definition = this.open.currentObject();
    if (definition === undefined) return;
    const validation = validateWorkflow(definition);
    this.open.validation.set(validation);
    if (!validation.valid) return;

    this.open.readJson();
    const enabled = this.open.model()?.enabled;
    if (enabled && this.readiness.blockingAgentReadinessIssues().length > 0) {
      this.open.setTab('details');
      this.toasts.error(
        'The workflow structure is valid, but its AI agent assignments are not ready for activation.',
      );
    } else if (enabled && this.readiness.agentReadinessIssues().length > 0) {
      // Warnings do not block, so this counts as a success. The store is not asked for an obstacle
      // on this branch.
      this.open.setTab('details');
      this.toasts.success(
        'Valid with agent warnings',
        'The workflow can run, but review its unverified static model assignments before production use.',
      );
    } else {
      // When nobody can tell, the run will.
      const check = enabled && (await this.store.validate(definition).catch(() => undefined));
      // `check` is false for a workflow that is not enabled, and undefined when the store could
      // not answer. Both go on to the success notice below.
      if (check && check.obstacle) {
        this.toasts.error('This workflow is valid, but it cannot run yet.', check.obstacle);
        return;
      }
      this.toasts.success(
        'Valid Workflow',
        enabled
          ? 'This workflow is ready to save and run.'
          : 'This draft is structurally valid. Enable it only when its agent assignments are ready.',
      );
    }
  }

  /**
   * What is written is the definition as read here, before the first wait. Edits made while the
   * save runs are not part of it.
   */
  async save(): Promise<void> {
    if (this.saving() || !this.mayBeStored()) return;
    const definition = this.checkedDefinition();
    if (!definition) return;
    this.open.readJson();
    // Taken in the same run as the definition, before anything is awaited, so that both stand for
    // the same state of the edits.
    const moment = this.open.editing.moment();
    await this.toasts.once(this.saving, this.tellWhy, async () => {
      const { visit } = this.open;
      await this.agents.load();
      // Judged after the agents are loaded. Only an enabled workflow is held back: a draft whose
      // agents are not ready can still be stored.
      if (definition.enabled && this.readiness.blockingAgentReadinessIssues().length > 0) {
        this.open.setTab('details');
        this.toasts.error(
          'Choose a usable AI agent for every enabled AI step before activating this workflow.',
        );
        return;
      }
      const id = this.open.selectedId();
      // Kept from before the write, because noteStored() replaces opening.stored further down, and
      // noteVersions() needs the version that was known until now.
      const known = this.opening.stored;
      const stored = await storeEdits<WorkflowDefinition>(this.open, this.confirmService, {
        moment,
        known,
        // One that was deleted elsewhere is stored anew.
        read: async () => (id === null ? null : this.store.get(id)),
        write: async (current) => {
          // With nothing stored under the id, the definition is created under a free id, which may
          // differ from the one it carries. The answer of the store therefore decides the id from
          // here on.
          if (!current) return this.store.create(await this.ids.withFreeId(definition));
          // Another version of the same would need another approval.
          if (isSame(definition, current)) return current;
          // Written under the id of the stored workflow, whatever id the edited JSON names.
          return this.store.update(current.id, this.withNextVersion(definition, current));
        },
        replacedStay: 'they stay in the version history',
      });
      if (!stored) return;
      const needsReview = stored.enabled && this.readiness.agentReadinessIssues().length > 0;
      this.toasts.success(
        needsReview
          ? 'Workflow saved with unverified model warnings. Review AI agent readiness before production use.'
          : 'Workflow saved.',
      );
      // The workflow is stored and the user has been told. The rest would put its id and versions
      // into the page of another workflow.
      if (visit !== this.open.visit) return;

      // Must come before the navigation: followRouteChange() returns early when the address names
      // the selected id. Otherwise it would clear the page and load the workflow again.
      this.open.selectedId.set(stored.id);
      this.open.isNew.set(false);
      this.noteVersions(stored, definition, known);
      this.opening.noteStored(stored);
      if (stored.id !== id) {
        // Happens for a new workflow or one that was created under another id. The address
        // replaces the current history entry, so that going back does not lead to the old one.
        await this.router.navigate(['/workflows', stored.id, 'edit'], { replaceUrl: true });
      }
    });
  }

  async remove(): Promise<void> {
    const id = this.open.selectedId();
    if (!id || id === DEFAULT_WORKFLOW_ID) return;
    await this.records.loadUsage(id);
    const name = this.open.model()?.name ?? 'this workflow';
    const agreed = await this.confirmService.confirm(deleteQuestion(name));
    if (!agreed) return;
    try {
      await this.store.remove(id);
      // Reached only when the store has removed the workflow. A failure goes to the catch and
      // leaves the editor and its address as they are.
      this.open.noteDeleted();
      await this.router.navigateByUrl('/workflows');
    } catch (error) {
      this.toasts.error(failureText(error, 'The workflow could not be deleted.'));
    }
  }

  /** The default workflow cannot be deleted. It can be as it was delivered. */
  async resetDefault(): Promise<void> {
    const agreed = await this.confirmService.confirm({
      title: 'Reset the default workflow?',
      message:
        'It gets the steps and settings that it was delivered with. What it is now stays in the version history.',
      confirmText: 'Reset',
      danger: true,
      icon: 'undo',
    });
    if (agreed) await this.replaceBy(() => this.store.resetDefault(), 'Default workflow reset.');
  }

  async restoreVersion(versionId: string): Promise<void> {
    const id = this.open.selectedId();
    if (!id) return;
    await this.replaceBy(
      () => this.store.restoreVersion(id, versionId),
      'Workflow version restored.',
    );
  }

  /**
   * A source lock that is still loading, or could not be loaded, is null and lets the save go on.
   */
  private mayBeStored(): boolean {
    if (this.opening.sourceLock()?.locked) {
      this.toasts.error(LOCKED);
      return false;
    }
    if (this.variables.variablesError() || this.contract.contractError()) {
      this.toasts.error('Fix the workflow contract or variables JSON before saving.');
      return false;
    }
    return true;
  }

  /**
   * Leaves its findings in open.validation whether they are good or bad, and gives undefined when
   * there is no object or it is not valid. The caller gets what the schema parsed, not the edited
   * object itself.
   */
  private checkedDefinition(): WorkflowDefinition | undefined {
    const current = this.open.currentObject();
    if (current === undefined) return undefined;
    // A missing or empty id is filled in before the check, so that a definition typed without one
    // is not refused for that. What is not a record goes to the validation unchanged, to be
    // reported there.
    const definition =
      isRecord(current) && !current.id ? { ...current, id: newWorkflowId() } : current;
    const validation = validateWorkflow(definition);
    this.open.validation.set(validation);
    if (validation.valid) return workflowSchema.parse(definition);
    this.toasts.error('Please resolve the validation errors before saving.');
    return undefined;
  }

  /**
   * Goes on from the version that is stored, unless the user chose another. What is edited during a
   * save, or comes back by an undo, has one from before.
   */
  private withNextVersion(
    definition: WorkflowDefinition,
    current: WorkflowDefinition,
  ): WorkflowDefinition {
    // Say "1.3" was known, and a save came back as "1.4". An edit made during that save still says
    // "1.3", which is now in `past`, so it takes the version of `current`. If the user types
    // "2.0", it is neither known nor past, and stays.
    const { visit, past } = this.versions;
    const known = this.opening.stored?.workflowVersion;
    const isOld = visit === this.open.visit && past.has(definition.workflowVersion);
    return isOld || definition.workflowVersion === known
      ? { ...definition, workflowVersion: current.workflowVersion }
      : definition;
  }

  private noteVersions(stored: WorkflowDefinition, ...earlier: (WorkflowDefinition | undefined)[]) {
    const { visit } = this.open;
    // The set belongs to one visit. After another workflow was opened it starts empty, so that
    // versions of the one before are not taken for old ones here.
    const past = this.versions.visit === visit ? this.versions.past : new Set<string>();
    for (const definition of earlier) if (definition) past.add(definition.workflowVersion);
    // A version that is stored again, as a restored one may be, no longer counts as old.
    past.delete(stored.workflowVersion);
    this.versions = { visit, past };
  }

  /**
   * Runs a store command under the same signal as a save and lets the page take the definition
   * that it answers with. The notice comes before the visit is compared, because the command is
   * done wherever the user has gone meanwhile.
   */
  private async replaceBy(
    command: () => Promise<WorkflowDefinition>,
    notice: string,
  ): Promise<void> {
    await this.toasts.once(this.saving, this.tellWhy, async () => {
      const { visit } = this.open;
      const definition = await command();
      this.toasts.success(notice);
      if (visit !== this.open.visit) return;
      this.noteVersions(definition);
      const isTaken = await this.opening.take(definition);
      // Converted steps are for the user to save.
      if (isTaken && countDatabaseSteps(definition.steps) === 0) this.open.noteStored(definition);
      this.opening.noteStored(definition);
    });
  }
}

/** Whether two definitions differ in nothing but the time of their storing. */
function isSame(...definitions: [WorkflowDefinition, WorkflowDefinition]): boolean {
  // Both get the same `updatedAt`, then their JSON texts are compared. The order of keys counts:
  // equal contents in another order are a difference and lead to an update. A key that holds
  // undefined equals a missing one.
  const [one, other] = definitions.map((each) => JSON.stringify({ ...each, updatedAt: '' }));
  return one === other;
}
