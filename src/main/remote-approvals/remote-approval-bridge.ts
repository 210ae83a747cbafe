import { IPC_EVENTS } from '#shared/channels';
import type { RemoteApprovalsStatus } from '#shared/channels/webhook-approvals';
import { messageOf } from '#shared/errors';
import { parseJson } from '#shared/workflow/json-value';

import { z } from 'zod';

import { agentRequestService } from '../agents/requests/agent-request-service';
import { recordAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import { settingsRepo } from '../database/repos/settings-repo';
import { resolveWorkflowApprovalGate } from '../human-work/approval-gate';
import { notificationService } from '../notifications/notification-service';
import { remoteApprovalsEnabled, remoteWindowHours } from '../records/remote-approval-window';
import { webhookRelayClient } from '../webhook/relay/relay-client';
import {
  agentRequestKey,
  remoteRequestOfAgent,
  remoteRequestOfGate,
  workflowGateKey,
  type RemoteRequest,
} from './remote-request';

type Settings = Pick<RemoteApprovalsStatus, 'enabled' | 'windowHours' | 'forwardToChannels'>;

const APPROVALS = '/api/v1/relay/approvals';

const KEYS = {
  enabled: 'remoteApprovals.enabled',
  windowHours: 'remoteApprovals.windowHours',
  forwardToChannels: 'remoteApprovals.forwardToChannels',
  lastSentAt: 'remoteApprovals.lastSentAt',
  lastError: 'remoteApprovals.lastError',
  tracked: 'remoteApprovals.tracked',
} as const;

const LONGEST_TEXT = 10_000;

const createdRequest = z.object({
  id: z.coerce.string(),
  emailSent: z.boolean().catch(false),
  answerUrl: z.string().catch(''),
});
type CreatedRequest = z.infer<typeof createdRequest>;

const remoteDecision = z.object({
  id: z.coerce.string(),
  localRequestId: z.string(),
  kind: z.string(),
  decision: z.string().nullish(),
  choices: z.array(z.string()).nullish(),
  text: z
    .string()
    .transform((text) => text.slice(0, LONGEST_TEXT))
    .nullish(),
});
type RemoteDecision = z.infer<typeof remoteDecision>;

const log = createLogger('remote-approvals');

/** What was sent and still waits here, by its local id. The remote id comes with the relay's answer. */
const open = new Map<string, { remoteId?: string }>();

let started = false;

/**
 * Asks the user elsewhere what runs ask here: the relay mails a link, and its answer counts like one
 * on the desktop. Whichever comes first ends the other.
 */
export const remoteApprovalBridge = {
  start(): void {
    if (started) return;
    started = true;
    withdrawLeftovers();
    eventBus.on(IPC_EVENTS.agentRequest, ({ payload }) => {
      send(() => remoteRequestOfAgent(payload));
    });
    eventBus.on(IPC_EVENTS.agentRequestResolved, ({ payload }) => {
      withdraw((key) => key === agentRequestKey(payload.id));
    });
    eventBus.on(IPC_EVENTS.workflowApprovalRequest, ({ payload }) => {
      send(() => remoteRequestOfGate(payload));
    });
    eventBus.on(IPC_EVENTS.workflowApprovalResolved, ({ payload }) => {
      withdraw((key) => key.startsWith(workflowGateKey(payload.taskId)));
    });
    webhookRelayClient.onAfterPoll(applyDecisions);
  },

  status(): RemoteApprovalsStatus {
    return {
      enabled: remoteApprovalsEnabled(),
      relayConnected: webhookRelayClient.isConnected(),
      windowHours: remoteWindowHours(),
      forwardToChannels: forwards(),
      lastSentAt: settingsRepo.get(KEYS.lastSentAt) || null,
      lastError: settingsRepo.get(KEYS.lastError) || null,
      waiting: open.size,
    };
  },

  configure(patch: { readonly [Key in keyof Settings]?: Settings[Key] | undefined }) {
    const { enabled, windowHours, forwardToChannels } = patch;
    if (enabled && !webhookRelayClient.isConnected()) {
      throw new Error(
        'Connect the Orvane relay first (Tasks → Triggers). Remote approvals travel over it.',
      );
    }
    if (enabled !== undefined) settingsRepo.set(KEYS.enabled, String(enabled));
    if (enabled === false) settingsRepo.set(KEYS.lastError, '');
    if (windowHours !== undefined) settingsRepo.set(KEYS.windowHours, String(windowHours));
    if (forwardToChannels !== undefined) {
      settingsRepo.set(KEYS.forwardToChannels, String(forwardToChannels));
    }
    recordAudit({ action: 'Remote Approvals Configured', newValue: patch });
    return this.status();
  },
};

const forwards = (): boolean => settingsRepo.get(KEYS.forwardToChannels) === 'true';

/** Nothing that an earlier run has asked can still be answered. */
function withdrawLeftovers(): void {
  const left = z.array(z.string()).safeParse(parseJson(settingsRepo.get(KEYS.tracked) ?? ''));
  settingsRepo.set(KEYS.tracked, '[]');
  for (const remoteId of left.data ?? []) withdrawAtRelay(remoteId).catch(() => {});
}

function keepTracked(): void {
  const remoteIds = [...open.values()].flatMap(({ remoteId }) => remoteId ?? []);
  settingsRepo.set(KEYS.tracked, JSON.stringify(remoteIds));
}

/** The request waits on the desktop, whatever becomes of this. */
function send(describe: () => RemoteRequest): void {
  if (!remoteApprovalsEnabled() || !webhookRelayClient.isConnected()) return;
  register(describe()).catch(warn('A remote approval was not followed to its end'));
}

async function register(request: RemoteRequest): Promise<void> {
  const { localRequestId, kind } = request;
  const entry: { remoteId?: string } = {};
  open.set(localRequestId, entry);
  let created: CreatedRequest;
  try {
    created = createdRequest.parse(await webhookRelayClient.call('POST', APPROVALS, request));
  } catch (failure) {
    if (open.get(localRequestId) === entry) open.delete(localRequestId);
    const error =
      failure instanceof z.ZodError ? 'Relay returned an unexpected response.' : messageOf(failure);
    settingsRepo.set(KEYS.lastError, error);
    recordAudit({ action: 'Remote Approval Failed', newValue: { localRequestId, error } });
    log.warn('Remote approval could not be sent; it stays on this desktop', { error });
    return;
  }

  const { id: remoteId, emailSent, answerUrl } = created;
  settingsRepo.set(KEYS.lastSentAt, new Date().toISOString());
  settingsRepo.set(
    KEYS.lastError,
    emailSent
      ? ''
      : 'The request was registered, but the email could not be sent. Answer it on this desktop.',
  );
  recordAudit({ action: 'Remote Approval Sent', newValue: { localRequestId, kind, emailSent } });
  // It may have ended here while it was on its way.
  if (open.get(localRequestId) !== entry) return withdrawRemote(localRequestId, remoteId);
  entry.remoteId = remoteId;
  keepTracked();
  if (forwards() && answerUrl) await forward(request, answerUrl);
}

const forward = ({ kind, title, context }: RemoteRequest, answerUrl: string): Promise<void> =>
  notificationService
    .dispatch(['slack', 'email'], {
      title:
        kind === 'question'
          ? `Orvane has a question: ${title}`
          : `Orvane is waiting for your approval: ${title}`,
      body: `${context ? `${context}\n` : ''}Answer here (works once): ${answerUrl}`,
      level: 'warning',
    })
    .catch(warn('Forwarding a remote approval link failed'));

function withdraw(hasEnded: (key: string) => boolean): void {
  for (const [key, { remoteId }] of open) {
    if (!hasEnded(key)) continue;
    open.delete(key);
    keepTracked();
    if (remoteId) void withdrawRemote(key, remoteId);
  }
}

async function withdrawRemote(localRequestId: string, remoteId: string): Promise<void> {
  try {
    await withdrawAtRelay(remoteId);
    recordAudit({ action: 'Remote Approval Withdrawn', newValue: { localRequestId } });
  } catch (error) {
    log.warn('Withdrawing a remote approval failed', { error });
  }
}

const withdrawAtRelay = (remoteId: string): Promise<unknown> =>
  webhookRelayClient.call('POST', `${APPROVALS}/${encodeURIComponent(remoteId)}/withdraw`);

/** A failure ends the pass: the relay offers again what was not marked as delivered. */
async function applyDecisions(): Promise<void> {
  if (!remoteApprovalsEnabled() && open.size === 0) return;
  const answer = await webhookRelayClient.call('GET', `${APPROVALS}/decisions`);
  for (const item of z.array(z.unknown()).parse(answer ?? [])) {
    const { data: decision, error } = remoteDecision.safeParse(item);
    if (!decision) {
      log.warn('A remote decision cannot be read', { error: z.prettifyError(error) });
      continue;
    }
    const { id, localRequestId } = decision;
    if (!apply(decision)) {
      log.info('A remote decision arrived for a request that is no longer waiting', {
        localRequestId,
      });
    }
    await webhookRelayClient.call('POST', `${APPROVALS}/${encodeURIComponent(id)}/delivered`);
  }
}

function apply(answer: RemoteDecision): boolean {
  const { localRequestId, decision } = answer;
  const applied = answerHere(answer);
  if (open.delete(localRequestId)) keepTracked();
  recordAudit({
    action: 'Remote Approval Answered',
    newValue: { localRequestId, applied, decision: decision ?? 'answer' },
  });
  return applied;
}

/** Answers what was asked, and nothing that the same task asks by now. */
function answerHere({ localRequestId, kind, decision, choices, text }: RemoteDecision): boolean {
  const approved = decision === 'approve';
  const [source, id = '', workItemId = ''] = localRequestId.split(':');
  if (source === 'workflow') {
    return resolveWorkflowApprovalGate({ taskId: id, workItemId }, approved, text ?? undefined);
  }
  if (source !== 'agent') return false;
  return agentRequestService.answer({
    requestId: id,
    ...(kind === 'approval' && { decision: approved ? 'approve' : 'reject' }),
    ...(choices && { choices }),
    ...(text && { text }),
  });
}

const warn =
  (message: string) =>
  (error: unknown): void =>
    log.warn(message, { error });
