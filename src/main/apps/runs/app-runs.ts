import type { FormValues } from '#shared/forms/form-values';
import type { AppDefinition } from '#shared/records/app';
import type { Attachment } from '#shared/records/attachment';
import type { Task } from '#shared/records/task';
import { redactWith } from '#shared/redaction/known-secrets';
import { passwordsIn } from '#shared/redaction/logins';
import { ACTIVE_TASK_STATUSES } from '#shared/task-status';
import { plainText } from '#shared/workflow/json-value';

import { recordAudit } from '../../audit/audit';
import { appRepo } from '../../database/repos/app-repo';
import { taskRepo } from '../../database/repos/task-repo';
import { runParameters } from '../../task-commands/run-parameters';
import { taskService } from '../../task-commands/task-service';
import { validateAppRunnable } from './runnable-app';
import { shapeValues } from './submitted-values';

const MAX_RUNS = 500;

export interface AppRunRequest {
  readonly id: string;
  /** What was filled in, by the keys of the fields. */
  readonly values: Readonly<FormValues>;
  readonly attachments?: readonly Attachment[] | undefined;
}

/** The runs of apps: tasks of their workflows. Each app has one at a time. */
export const appRuns = {
  /** One uninterrupted step from the first check on: two clicks start one run. */
  start({ id, values, attachments = [] }: AppRunRequest): Task {
    const app = appRepo.get(id);
    if (!app) throw new Error('App not found.');
    if (!app.enabled) throw new Error('This app is disabled.');
    validateAppRunnable(app);
    if (appRuns.isRunning(id)) {
      throw new Error(
        'This app already has a workflow run in progress. Wait for it to finish or stop it before submitting again.',
      );
    }
    const { shown, stored } = shapeValues(app.formFields, values);
    const task = taskService.create(
      {
        name: `${app.name} submission`,
        description: `Created from app "${app.name}"`,
        workflowId: app.workflowId,
        prompt: promptOf(app, shown),
        input: {
          ...runParameters(stored),
          appId: app.id,
          appName: app.name,
          values: stored,
        },
        attachments,
      },
      'app',
    );
    recordAudit({ action: 'App Submitted', newValue: { appId: app.id, taskId: task.id } });
    return task;
  },

  /** Also while a run waits for its turn or is paused; one that is blocked leaves the place free. */
  isRunning: (appId: string): boolean =>
    taskRepo.hasAppRun(appId, ['CREATED', 'QUEUED', ...ACTIVE_TASK_STATUSES]),

  /** Newest first. */
  list: (appId: string, limit = 100): Task[] =>
    taskRepo.listByApp(appId, { limit: Math.min(Math.max(limit, 1), MAX_RUNS) }),

  stats: taskRepo.appRunStats,
};

function promptOf({ name, description }: AppDefinition, values: FormValues): string {
  const summary = Object.entries(values)
    .filter(([, value]) => value != null && value !== '')
    .map(([key, value]) => `${key}: ${summaryText(value)}`)
    .join('\n');
  const filledIn = summary ? `Form values:\n${summary}` : 'No form values provided.';
  // The login in an address is for the steps that call it.
  const redact = redactWith(passwordsIn(filledIn));
  return [`App: ${name}`, description, redact(filledIn)].filter(Boolean).join('\n\n');
}

const summaryText = (value: unknown): string =>
  typeof value === 'object' ? JSON.stringify(value) : plainText(value);
