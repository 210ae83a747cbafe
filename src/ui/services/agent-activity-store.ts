import { Service, inject, signal } from '@angular/core';

import type { AgentActivityEvent } from '#shared/agent/activity';
import { IPC_EVENTS } from '#shared/channels';

import { IpcClient } from './ipc-client';
import { EMPTY_RUN, type LiveAgentRun, withActivity } from './live-agent-run';

/**
 * What agents do at this moment, by scope: a task, a spec or a message to the assistant. A window
 * knows only what has happened since it listens.
 */
@Service()
export class AgentActivityStore {
  private readonly ipc = inject(IpcClient);
  private readonly state = signal<ReadonlyMap<string, LiveAgentRun>>(new Map());
  private started = false;

  readonly runs = this.state.asReadonly();

  /** Begins to listen, for as long as the window lives. */
  start(): void {
    if (this.started) return;
    this.started = true;
    this.ipc.on(IPC_EVENTS.agentActivity, (event) => {
      if (event?.scopeId) this.apply(event);
    });
  }

  forScope(scopeId: string | null | undefined): LiveAgentRun {
    return this.runs().get(scopeId ?? '') ?? EMPTY_RUN;
  }

  clear(scopeId: string): void {
    this.state.update((runs) => new Map([...runs].filter(([id]) => id !== scopeId)));
  }

  apply(event: AgentActivityEvent): void {
    this.state.update((runs) =>
      new Map(runs).set(event.scopeId, withActivity(runs.get(event.scopeId) ?? EMPTY_RUN, event)),
    );
  }
}
