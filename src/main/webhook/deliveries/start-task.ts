/*
 * Turns one delivery into a queued task and reports the outcome as a result instead of throwing.
 * `startTask` leaves out pushes that the workflow made itself, lets `submissionOf` translate the
 * request, and then creates the task. Telegram takes a path of its own through the extracted chat
 * message, while the other providers share one parser and one way of building the input.
 */
import { messageOf } from '#shared/errors';
import type {
  IncomingWebhookResult,
  WebhookRequest,
  WebhookTrigger,
} from '#shared/records/webhook';
import { triggerSource } from '#shared/task-source';
import { extractTelegramMessage } from '#shared/triggers/services/telegram-message';
import { parseWebhook, renderWebhookPrompt } from '#shared/triggers/webhook-services';
import { recordOf } from '#shared/workflow/json-value';

import { createLogger } from '../../core/logger';
import { withTransaction } from '../../database/client';
import { webhookTriggerRepo } from '../../database/repos/webhook-trigger-repo';
import type { TaskSubmission } from '../../task-commands/submit-task';
import { taskService } from '../../task-commands/task-service';
import type { ChatReplyContext } from '../chat-reply-context';
import { telegramMessageToTaskInput } from '../telegram/telegram-task';
import { taskName } from '../task-name';
import { triggerToken } from '../trigger-credentials';
import { ownCommits } from './own-commits';

/** Their messages are data of many kinds, and hold more than one text. Workflows read all of it. */
const PAYLOAD_PROVIDERS: ReadonlySet<string> = new Set(['generic', 'github']);

const log = createLogger('webhook');

/** Makes a task of what a delivery says, if it says something. Never fails. */
export async function startTask(
  trigger: WebhookTrigger,
  request: WebhookRequest,
): Promise<IncomingWebhookResult> {
  const { id, provider, workflowId } = trigger;
  try {
    // The remembered commits are keyed by workflow, not by trigger: a second GitHub trigger of the
    // same workflow skips the commit too, while one that starts another workflow still runs.
    if (provider === 'github' && ownCommits.areIn(request, workflowId)) {
      return ignored('The workflow of this trigger pushed these commits itself.');
    }
    // Awaited before the transaction opens, because the callback of `withTransaction` runs
    // synchronously and cannot wait for it.
    const submission = await submissionOf(trigger, request);
    if (!submission) {
      return ignored(
        `No actionable content in the ${provider === 'telegram' ? 'update' : 'payload'}.`,
      );
    }
    // Both or none: a retry would start a second run.
    const task = withTransaction(() => {
      webhookTriggerRepo.touch(id);
      return taskService.create(submission, triggerSource('webhook', provider));
    });
    log.info('Webhook triggered a task', { triggerId: id, provider, taskId: task.id });
    return { ok: true, created: true, taskId: task.id, taskName: task.name };
  } catch (error) {
    log.error('Webhook failed to create task', { triggerId: id, error });
    // Carries no `statusCode`. With `ok: false`, `handleIncoming` lists the delivery as a dead
    // letter, which can be retried.
    return { ok: false, created: false, reason: messageOf(error) };
  }
}

/**
 * `ok` without `created` is logged as "ignored", so nothing is kept for a retry.
 */
const ignored = (reason: string): IncomingWebhookResult => ({ ok: true, created: false, reason });

async function submissionOf(
  trigger: WebhookTrigger,
  request: WebhookRequest,
): Promise<TaskSubmission | undefined> {
  const { id: triggerId, provider, payloadPaths, promptTemplate, workflowId } = trigger;
  if (provider === 'telegram') {
    const update = extractTelegramMessage(recordOf(request.body));
    return update && telegramMessageToTaskInput(update, trigger, triggerToken(triggerId) ?? '');
  }
  const message = parseWebhook(provider, request, payloadPaths);
  if (!message) return undefined;
  const { text, sender, chatId = '' } = message;
  const channel: ChatReplyContext = { provider, triggerId, sender, chatId };
  // A text that gives no name falls back to the name of the trigger. Spreading `false` adds
  // nothing, so `payload` is absent for providers outside `PAYLOAD_PROVIDERS`.
  return {
    name: taskName(text) || trigger.name,
    workflowId,
    prompt: renderWebhookPrompt(promptTemplate, message),
    input: {
      text,
      sender,
      channel,
      ...(PAYLOAD_PROVIDERS.has(provider) && { payload: request.body }),
    },
  };
}
