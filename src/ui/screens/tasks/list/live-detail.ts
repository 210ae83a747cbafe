/*
 * Works out the second line of a row as a signal that follows the row and the stores it reads. The
 * cases are tried in order and the first that fits wins, so moving one changes what a row says
 * when several apply. `liveDetail` calls `inject`, so it has to run in an injection context, such
 * as a field initializer of a component.
 */
import { formatDate } from '@angular/common';
import { type Signal, computed, inject } from '@angular/core';

import { startOf } from '#shared/text/start-of';

import { AgentRequestService } from '../../../services/agent-requests';
import { isLive } from '../../../services/task-list';
import { TaskStore } from '../../../services/task-store';
import { WorkflowStore } from '../../../services/workflow-store';
import { describe } from '../schedules/schedule-rules';
import type { TaskRow } from './task-row';

/** Long prompts are cut where no line shows any more of them. */
const MOST_TEXT = 200;

export interface LiveDetail {
  readonly text: string;
  readonly tone?: 'warning' | 'success' | 'danger';
}

function moment(time: string): string {
  // The year is left out when it is the current one: "Mar 5, 9:30 AM" this year, "Mar 5, 2031,
  // 9:30 AM" in any other. Both years are taken in local time.
  const isThisYear = new Date(time).getFullYear() === new Date().getFullYear();
  return formatDate(time, isThisYear ? 'MMM d, h:mm a' : 'MMM d, y, h:mm a', 'en-US');
}

/** What the second line of a row says: what happens there, why it failed, or when it runs. */
export function liveDetail(row: Signal<TaskRow>): Signal<LiveDetail | undefined> {
  const store = inject(TaskStore);
  const requests = inject(AgentRequestService);
  const workflows = inject(WorkflowStore);
  // Each computation builds a new object. Comparing the text keeps readers from updating when a
  // store changed but the line still says the same.
  const isSame = (one?: LiveDetail, other?: LiveDetail) => one?.text === other?.text;
  return computed(
    () => {
      const { isSchedule, raw } = row();
      if (isSchedule) {
        // Before the workflows are loaded their list proves nothing, and without the first check a
        // schedule could be called orphaned while they are still on their way.
        const isOrphan =
          workflows.loaded() && !workflows.workflows().some(({ id }) => id === raw.workflowId);
        if (isOrphan) {
          return {
            text: 'Its workflow was deleted. Edit it to choose another one.',
            tone: 'warning',
          };
        }
        const facts = [
          describe(raw.scheduleType, raw.cronExpression),
          raw.nextExecution && `Next run ${moment(raw.nextExecution)}`,
          raw.lastExecution && `Last run ${moment(raw.lastExecution)}`,
          raw.prompt?.slice(0, MOST_TEXT),
        ];
        // Facts that are missing are dropped before joining, so a schedule that has not run yet
        // shows no empty place between two dots.
        return { text: facts.filter(Boolean).join(' · ') };
      }
      // Comes before the checks of the status, so a pending approval is shown whatever the status
      // says.
      if (store.pendingApprovals().has(raw.id)) {
        return { text: 'Waits for your approval', tone: 'warning' };
      }
      if (raw.status === 'QUEUED') {
        return raw.errorMessage ? { text: raw.errorMessage } : undefined;
      }
      if (isLive(raw)) {
        // A question to the user goes before the names of running steps, since the run may have
        // both at once.
        if (requests.forScopes([raw.id]).length > 0) {
          return { text: 'Waits for your answer', tone: 'warning' };
        }
        const steps = store.stepsByTask().get(raw.id) ?? [];
        const names = steps
          .filter(({ status }) => status === 'RUNNING')
          .map(({ stepName }) => stepName);
        // Steps that run side by side are all named, such as "Read the figures · Write the
        // report". With none running the row has no second line.
        return names.length > 0 ? { text: names.join(' · ') } : undefined;
      }
      if (raw.status === 'FAILED' && raw.errorMessage) {
        return { text: startOf(raw.errorMessage, MOST_TEXT), tone: 'danger' };
      }
      // Reached by tasks that are neither queued nor live, and by failed ones that have no
      // message.
      const run = store.runByTask().get(raw.id);
      return run?.status === 'running' ? { text: 'Live preview', tone: 'success' } : undefined;
    },
    { equal: isSame },
  );
}
