import type { EmailTriggerProvider } from '#shared/records/email-trigger';
import type { WebhookProvider } from '#shared/records/webhook';
import type { ScheduleType } from '#shared/schedule-types';

import { flag, integer, storedTable, text } from '../table';

export const schedules = storedTable('schedules', 'triggers', {
  id: text('PRIMARY KEY'),
  name: text('NOT NULL'),
  workflowId: text('NOT NULL'),
  scheduleType: text('NOT NULL').of<ScheduleType>(),
  cronExpression: text('NOT NULL'),
  timezone: text("NOT NULL DEFAULT 'UTC'"),
  enabled: flag('NOT NULL DEFAULT 1'),
  prompt: text(),
  repositoryUrl: text(),
  providerId: text(),
  model: text(),
  attachmentsJson: text(),
  approvalMode: text(),
  nextExecution: text(),
  lastExecution: text(),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
  workspaceRoot: text(),
}).withIndexes({
  idx_schedules_enabled: '(enabled)',
});

export const webhookTriggers = storedTable('webhook_triggers', 'triggers', {
  id: text('PRIMARY KEY'),
  name: text('NOT NULL'),
  provider: text('NOT NULL').of<WebhookProvider>(),
  /** The last part of the trigger's address. */
  secret: text('NOT NULL'),
  workflowId: text('NOT NULL'),
  enabled: flag('NOT NULL DEFAULT 1'),
  promptTemplate: text(),
  credentialsEnc: text(),
  payloadPaths: text(),
  lastTriggeredAt: text(),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
});

export const emailTriggers = storedTable('email_triggers', 'triggers', {
  id: text('PRIMARY KEY'),
  name: text('NOT NULL'),
  workflowId: text('NOT NULL'),
  enabled: flag('NOT NULL DEFAULT 1'),
  provider: text('NOT NULL').of<EmailTriggerProvider>(),
  host: text('NOT NULL'),
  port: integer('NOT NULL DEFAULT 993'),
  secure: flag('NOT NULL DEFAULT 1'),
  username: text('NOT NULL'),
  passwordEnc: text(),
  folder: text("NOT NULL DEFAULT 'INBOX'"),
  filterFrom: text("NOT NULL DEFAULT ''"),
  filterSubject: text("NOT NULL DEFAULT ''"),
  dateFrom: text(),
  dateTo: text(),
  /** Older form of the reference files: paths separated by line breaks or commas. */
  attachmentPath: text(),
  referenceFilesJson: text(),
  pollSeconds: integer('NOT NULL DEFAULT 120'),
  /** The newest message already seen; -1 until the first poll. */
  lastUid: integer('NOT NULL DEFAULT 0'),
  lastTriggeredAt: text(),
  /** Why the last look into the mailbox failed. */
  lastError: text(),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
  /** What `lastUid` counts in. A folder that was made anew numbers its messages from the start. */
  uidValidity: text(),
  /** Why a message started nothing, until a later one has started its run. */
  missedMessage: text(),
});
