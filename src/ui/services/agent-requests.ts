import { Service, computed, inject, signal } from '@angular/core';

import type { AgentRequest } from '#shared/agent/requests';
import { IPC, IPC_EVENTS } from '#shared/channels';
import type { InputOf } from '#shared/commands/commands';

import { IpcClient } from './ipc-client';
import { LoadedValue } from './loaded-value';

/** A decision for an approval; choices, a text or both for a question. */
export type RequestAnswer = InputOf<'agent:answerRequest'>;

/** What agents want to know or may not do on their own, until somebody answers. */
@Service()
export class AgentRequestService {
  private readonly ipc = inject(IpcClient);
  private readonly state = {
    requests: new LoadedValue<readonly AgentRequest[]>([]),
    /** How many open screens show the requests of a scope. */
    claims: signal<ReadonlyMap<string, number>>(new Map()),
    answering: signal<ReadonlySet<string>>(new Set()),
  };
  private started = false;

  /** Oldest first. */
  readonly pending = this.state.requests.value;
  /** Those that no open screen shows where the agent works. */
  readonly unclaimed = computed(() =>
    this.pending().filter(({ scopeId }) => !this.state.claims().has(scopeId)),
  );
  /** The ids of requests whose answer is on its way. */
  readonly inFlight = this.state.answering.asReadonly();

  /** Whoever shows requests calls this; the first call begins to listen. */
  start(): void {
    if (this.started) return;
    this.started = true;
    this.ipc.on(IPC_EVENTS.agentRequest, (request) => {
      if (!request?.id) return;
      this.state.requests.change((requests) => [
        ...requests.filter(({ id }) => id !== request.id),
        request,
      ]);
    });
    this.ipc.on(IPC_EVENTS.agentRequestResolved, (request) => {
      if (request?.id) this.drop(request.id);
    });
    void this.reload();
  }

  /** What waits already when a window opens. Never fails: events bring the rest. */
  async reload(): Promise<void> {
    try {
      await this.state.requests.load(async () => {
        const requests = await this.ipc.invoke(IPC.agent.pendingRequests, {});
        return Array.isArray(requests) ? requests : [];
      });
    } catch {
      // What is known stays.
    }
  }

  forScopes(scopeIds: readonly string[]): readonly AgentRequest[] {
    return this.pending().filter(({ scopeId }) => scopeIds.includes(scopeId));
  }

  /** Says that a screen shows the requests of these scopes, until the returned function is called. */
  claim(scopeIds: readonly string[]): () => void {
    const claimed = new Set(scopeIds.filter(Boolean));
    this.count(claimed, 1);
    let released = false;
    return () => {
      if (!released) this.count(claimed, -1);
      released = true;
    };
  }

  /** Sends an answer once. False when the request was over already. */
  async answer(answer: RequestAnswer): Promise<boolean> {
    const { requestId } = answer;
    if (this.inFlight().has(requestId)) return false;
    this.state.answering.update((ids) => new Set(ids).add(requestId));
    try {
      const { answered } = await this.ipc.invoke(IPC.agent.answerRequest, answer);
      this.drop(requestId);
      return answered;
    } finally {
      this.state.answering.update((ids) => new Set([...ids].filter((id) => id !== requestId)));
    }
  }

  drop(requestId: string): void {
    this.state.requests.change((requests) => requests.filter(({ id }) => id !== requestId));
  }

  private count(scopeIds: ReadonlySet<string>, change: 1 | -1): void {
    this.state.claims.update((claims) => {
      const counts = new Map(claims);
      for (const id of scopeIds) counts.set(id, (counts.get(id) ?? 0) + change);
      return new Map([...counts].filter(([, count]) => count > 0));
    });
  }
}
