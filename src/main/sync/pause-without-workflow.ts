/*
 * Looks up the workflow of each enabled schedule, webhook trigger and email trigger, and switches
 * off those that find none through the service of their kind. Workflow removals must be stored
 * before it runs.
 */
import { IPC_EVENTS } from '#shared/channels';

import { eventBus } from '../core/event-bus';
import { emailTriggerRepo } from '../database/repos/email-trigger-repo';
import { scheduleRepo } from '../database/repos/schedule-repo';
import { webhookTriggerRepo } from '../database/repos/webhook-trigger-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import { emailTriggerService } from '../email/email-trigger-service';
import { schedulerService } from '../scheduler/scheduler-service';
import { webhookService } from '../webhook/webhook-service';

/**
 * Switches off the schedules and triggers whose workflow has gone. Each new message would be used up
 * for nothing.
 */
export function pauseWithoutWorkflow(): void {
  // Starters that are already off are dropped before the lookup, and the ids are complete before
  // the first update.
  const idsOf = (
    starters: readonly {
      readonly id: string;
      readonly enabled: boolean;
      readonly workflowId: string;
    }[],
  ) =>
    starters
      .filter(({ enabled, workflowId }) => enabled && !workflowRepo.get(workflowId))
      .map(({ id }) => id);

  for (const id of idsOf(scheduleRepo.list())) schedulerService.setEnabled(id, false);
  for (const id of idsOf(webhookTriggerRepo.list())) webhookService.update(id, { enabled: false });
  for (const id of idsOf(emailTriggerRepo.list())) {
    emailTriggerService.update(id, { enabled: false });
  }
  // Goes out even when nothing was switched off.
  eventBus.publish(IPC_EVENTS.triggerActivity, undefined);
}
