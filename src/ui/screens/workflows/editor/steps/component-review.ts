/*
 * Sends the open workflow over IPC to learn how the workflows it calls have moved on, keeps the
 * answer for display, and writes an accepted version into the calling step. Applying an upgrade
 * edits the workflow in the editor only; saving is left to the user.
 */
import { Injectable, inject, linkedSignal, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { WorkflowComponentUpgrade } from '#shared/workflow/component-upgrade';

import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { ToastService } from '../../../../services/toast';
import { findStep } from '../../editing/workflow-editing';
import { OpenWorkflow } from '../open-workflow';

/** Whether newer versions of the workflows that the open one calls would fit in. */
@Injectable()
export class ComponentReview {
  private readonly open = inject(OpenWorkflow);
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);

  /** Null while there is no review to show. */
  readonly componentUpgrades = linkedSignal<number, readonly WorkflowComponentUpgrade[] | null>({
    source: this.open.loads,
    // Another loaded definition may have other steps, so the review of the former one is dropped.
    computation: () => null,
  });
  readonly componentUpgradesLoading = signal(false);

  async reviewComponents(): Promise<void> {
    const workflow = this.open.model();
    if (!workflow || this.componentUpgradesLoading()) return;
    const { visit } = this.open;
    await this.toasts.once(
      this.componentUpgradesLoading,
      (error) =>
        this.toasts.error(failureText(error, 'The reusable components could not be reviewed.')),
      async () => {
        const upgrades = await this.ipc.invoke(IPC.workflow.componentUpgrades, { workflow });
        // The visit noted before the call is compared after it, so an answer for a workflow that
        // was left meanwhile is ignored.
        if (visit === this.open.visit) this.componentUpgrades.set(upgrades);
      },
    );
  }

  applyComponentUpgrade(item: WorkflowComponentUpgrade): void {
    const { stepId, latestVersion } = item;
    const steps = this.open.model()?.steps ?? [];
    // The step may have been removed since the review. Without this check its card would turn
    // current and a toast would report an update that never happened.
    if (item.status !== 'compatible' || !findStep(steps, stepId)) return;
    this.open.edit((workflow) => {
      const step = findStep(workflow.steps, stepId);
      // The other inputs are copied over; only the pinned version changes.
      if (step) step.inputs = { ...step.inputs, workflowVersion: latestVersion };
    });
    // The card is brought up to date without asking again: pinned 2 with latest 5 becomes pinned
    // 5, current, with no lines left.
    const current = {
      pinnedVersion: latestVersion,
      status: 'current' as const,
      changes: [],
      blockers: [],
    };
    this.componentUpgrades.update(
      (items) =>
        items?.map((each) => (each.stepId === stepId ? { ...each, ...current } : each)) ?? null,
    );
    this.toasts.success(
      `Updated ${item.stepName} to ${item.workflowName} v${latestVersion}. Save the workflow to commit it.`,
    );
  }
}
