import { randomUUID } from 'node:crypto';

import type {
  AgentAnswer,
  AgentApprovalRequest,
  AgentQuestion,
  AgentRequest,
  ApprovalOutcome,
  QuestionOption,
  QuestionOutcome,
} from '#shared/agent/requests';
import { IPC_EVENTS } from '#shared/channels';

import { eventBus } from '../../core/event-bus';
import { ScopeTurns } from '../../core/scope-turns';
import { RunPace } from '../../human-work/run-pace';
import { effectiveDefaultTimeoutMs } from '../../records/remote-approval-window';

const MINUTE_MS = 60_000;
const AGENT_APPROVAL_TIMEOUT_MS = 10 * MINUTE_MS;
const AGENT_QUESTION_TIMEOUT_MS = 20 * MINUTE_MS;
const MAX_OPTIONS = 8;

/** What a request gets when it is shown. */
type ShownFacts = 'id' | 'createdAt' | 'expiresAt';

interface Waiting {
  /** Fires when the run that asks ends. */
  readonly signal?: AbortSignal;
  /** Used as it is. 0 waits for as long as it takes. */
  readonly timeoutMs?: number;
}

export type ApprovalInput = Omit<AgentApprovalRequest, ShownFacts | 'kind'> & Waiting;

export interface QuestionInput
  extends Pick<AgentQuestion, 'scopeId' | 'surface' | 'context' | 'question' | 'detail'>, Waiting {
  readonly options?: readonly (string | QuestionOption)[];
  readonly multiSelect?: boolean;
  /** Without options the user can always type. */
  readonly allowFreeText?: boolean;
}

type Reply = AgentAnswer | 'timeout' | 'cancelled';

const shown = new Map<string, { readonly request: AgentRequest; reply(reply: Reply): void }>();
const turns = new ScopeTurns();

/**
 * Puts what agents ask before the user, one request of a scope at a time, and takes the answers.
 * Nothing is stored: after a restart nobody waits any more.
 */
export const agentRequestService = {
  async requestApproval({ signal, timeoutMs, ...asked }: ApprovalInput): Promise<ApprovalOutcome> {
    const reply = await raise(
      { ...asked, kind: 'approval' },
      { signal, timeoutMs },
      AGENT_APPROVAL_TIMEOUT_MS,
    );
    return typeof reply === 'string' ? reply : (reply.decision ?? 'reject');
  },

  async askQuestion(input: QuestionInput): Promise<QuestionOutcome> {
    const asked = questionOf(input);
    const reply = await raise(asked, input, AGENT_QUESTION_TIMEOUT_MS);
    if (typeof reply === 'string') return { status: reply, choices: [], text: '' };
    if (reply.skipped) return { status: 'skipped', choices: [], text: '' };
    return {
      status: 'answered',
      choices: asked.options.filter(({ id }) => reply.choices?.includes(id)),
      text: reply.text?.trim() ?? '',
    };
  },

  /** Answers whether the request was still open. */
  answer(answer: AgentAnswer): boolean {
    return settle(answer.requestId, answer);
  },

  /** The shown requests, the oldest first. */
  pending(scopeId?: string): AgentRequest[] {
    const all = [...shown.values()].map(({ request }) => request);
    return scopeId ? all.filter((request) => request.scopeId === scopeId) : all;
  },

  pendingApprovalFor(scopeId: string): AgentRequest | undefined {
    return this.pending(scopeId).find(({ kind }) => kind === 'approval');
  },
};

/** Answers the approval that a scope waits for, if there is one. */
export function resolveApprovalGate(scopeId: string, approved: boolean): void {
  const request = agentRequestService.pendingApprovalFor(scopeId);
  if (!request) return;
  agentRequestService.answer({
    requestId: request.id,
    decision: approved ? 'approve' : 'reject',
  });
}

function questionOf({
  scopeId,
  surface,
  context,
  question,
  detail,
  options = [],
  multiSelect,
  allowFreeText,
}: QuestionInput): Omit<AgentQuestion, ShownFacts> {
  const offered = options
    .map((option, index) =>
      typeof option === 'string'
        ? { id: `option-${index + 1}`, label: option.trim() }
        : { ...option, label: option.label.trim() },
    )
    .filter(({ label }) => label !== '')
    .slice(0, MAX_OPTIONS);
  return {
    kind: 'question',
    scopeId,
    surface,
    context,
    question: question.trim(),
    detail: detail?.trim() || undefined,
    options: offered,
    multiSelect: multiSelect === true && offered.length > 1,
    allowFreeText: allowFreeText !== false || offered.length === 0,
  };
}

type Asked = Omit<AgentApprovalRequest, ShownFacts> | Omit<AgentQuestion, ShownFacts>;

/** The scope of a run is its task. While the task waits for the answer, others can run. */
const raise = (asked: Asked, waiting: Waiting, defaultTimeoutMs: number): Promise<Reply> =>
  RunPace.of(asked.scopeId).ask(() => show(asked, waiting, defaultTimeoutMs));

async function show(
  asked: Asked,
  { signal, timeoutMs }: Waiting,
  defaultTimeoutMs: number,
): Promise<Reply> {
  if (!(await turns.wait(asked.scopeId, signal))) return 'cancelled';
  const id = randomUUID();
  const { promise, resolve } = Promise.withResolvers<Reply>();
  const cancel = () => settle(id, 'cancelled');
  let timer: NodeJS.Timeout | undefined;
  try {
    const waitMs = timeoutMs ?? effectiveDefaultTimeoutMs(defaultTimeoutMs);
    const now = Date.now();
    const request: AgentRequest = {
      ...asked,
      id,
      createdAt: new Date(now).toISOString(),
      expiresAt: waitMs > 0 ? new Date(now + waitMs).toISOString() : null,
    };
    shown.set(id, { request, reply: resolve });
    eventBus.publish(IPC_EVENTS.agentRequest, request);
    if (waitMs > 0) timer = setTimeout(settle, waitMs, id, 'timeout').unref();
    signal?.addEventListener('abort', cancel, { once: true });
    return await promise;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', cancel);
    cancel();
    turns.release(asked.scopeId);
  }
}

/** Ends a request, once: whoever comes later finds nothing to end. */
function settle(id: string, reply: Reply): boolean {
  const open = shown.get(id);
  if (!open) return false;
  shown.delete(id);
  const { scopeId } = open.request;
  eventBus.publish(IPC_EVENTS.agentRequestResolved, { id, scopeId });
  open.reply(reply);
  return true;
}
