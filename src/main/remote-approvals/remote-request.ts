import type { AgentRequest } from '#shared/agent/requests';
import type { PendingWorkflowApproval } from '#shared/records/task';
import { redactSensitiveData } from '#shared/redaction/sensitive-text';
import { shortened } from '#shared/text/start-of';

import { taskRepo } from '../database/repos/task-repo';
import { humanWorkService } from '../human-work/human-work-service';
import { remoteWindowHours } from '../records/remote-approval-window';

const HOUR_MS = 3_600_000;
const MAX = { title: 300, detail: 2000, context: 200, label: 120, options: 8 };
/** What lies behind is cut off anyway, and is not searched for secrets. */
const READ_CHARS = 20_000;

/** What somebody far away is asked. */
export interface RemoteRequest {
  readonly localRequestId: string;
  readonly kind: 'approval' | 'question';
  readonly title: string;
  readonly detail?: string | undefined;
  /** Where the request comes from. */
  readonly context?: string | undefined;
  readonly options?: readonly { readonly id: string; readonly label: string }[];
  readonly multiSelect?: boolean;
  readonly allowFreeText?: boolean;
  /** When the link stops working (ISO 8601). */
  readonly expiresAt: string;
}

export const agentRequestKey = (id: string): string => `agent:${id}`;
export const workflowGateKey = (taskId: string, workItemId = ''): string =>
  `workflow:${taskId}:${workItemId}`;

export function remoteRequestOfAgent(request: AgentRequest): RemoteRequest {
  const facts = {
    localRequestId: agentRequestKey(request.id),
    kind: request.kind,
    context: clip(request.context, MAX.context),
    expiresAt: remoteExpiry(request.expiresAt),
  };
  if (request.kind === 'question') {
    const { question, detail, options, multiSelect, allowFreeText } = request;
    return {
      ...facts,
      title: clip(question, MAX.title) ?? '',
      detail: clip(detail, MAX.detail),
      options: options
        .slice(0, MAX.options)
        .map(({ id, label }) => ({ id, label: clip(label, MAX.label) ?? '' })),
      multiSelect,
      allowFreeText,
    };
  }
  const { description, command, path } = request;
  const about = (command && `\n\nCommand: ${command}`) || (path && `\n\nFile: ${path}`) || '';
  return {
    ...facts,
    title: clip(`Allow the agent to continue: ${description}`, MAX.title) ?? '',
    detail: clip(`The agent wants to ${description}.${about}`, MAX.detail),
  };
}

export function remoteRequestOfGate({
  taskId,
  workItemId,
  message,
  expiresAt,
}: PendingWorkflowApproval): RemoteRequest {
  return {
    localRequestId: workflowGateKey(taskId, workItemId),
    kind: 'approval',
    title: clip(humanWorkService.get(workItemId)?.title || message, MAX.title) ?? '',
    detail: clip(message, MAX.detail),
    context: clip(taskRepo.get(taskId)?.name, MAX.context),
    expiresAt: remoteExpiry(expiresAt),
  };
}

/** Without secrets, and at most as long as the relay takes. */
function clip(text: string | undefined, max: number): string | undefined {
  const clean = redactSensitiveData(text?.slice(0, READ_CHARS) ?? '').trim();
  return shortened(clean, max) || undefined;
}

/** The link lives no longer than the request itself. */
function remoteExpiry(local: string | number | null): string {
  const end = Date.now() + remoteWindowHours() * HOUR_MS;
  const localEnd = local === null ? NaN : new Date(local).getTime();
  return new Date(Number.isNaN(localEnd) ? end : Math.min(end, localEnd)).toISOString();
}
