import { Service, inject, signal } from '@angular/core';

import type { AgentActivityEvent } from '#shared/agent/activity';
import { IPC_EVENTS } from '#shared/channels';

import { IpcClient } from './ipc-client';
import { EMPTY_RUN, type LiveAgentRun, withActivity } from './live-agent-run';

/** Agents can tell more than a hundred things a second. Nobody sees more than this. */
const REDRAW_MS = 100;
/** A window may stay open for weeks, while schedules start one run after the other. */
const MOST_RUNS = 200;

/**
 * What agents do at this moment, by scope: a task, a spec or a message to the assistant. A window
 * knows only what has happened since it listens.
 */
@Service()
export class AgentActivityStore {
  private readonly ipc = inject(IpcClient);
  private readonly changes = signal(0);
  private current: ReadonlyMap<string, LiveAgentRun> = new Map();
  private isResting = false;
  private isStale = false;
  private started = false;

  /** Always up to date. What is drawn from it follows a moment later. */
  runs(): ReadonlyMap<string, LiveAgentRun> {
    this.changes();
    return this.current;
  }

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
    this.set(new Map([...this.current].filter(([id]) => id !== scopeId)));
  }

  apply(event: AgentActivityEvent): void {
    const runs = new Map(this.current);
    const run = withActivity(runs.get(event.scopeId) ?? EMPTY_RUN, event);
    // The run that was silent for the longest time comes first, and goes first.
    runs.delete(event.scopeId);
    const [oldest] = runs.keys();
    if (runs.size >= MOST_RUNS && oldest !== undefined) runs.delete(oldest);
    this.set(runs.set(event.scopeId, run));
  }

  private set(runs: ReadonlyMap<string, LiveAgentRun>): void {
    this.current = runs;
    if (this.isResting) this.isStale = true;
    else this.redraw();
  }

  /** At once, as the first words are waited for. What comes soon after is drawn together. */
  private redraw(): void {
    this.isStale = false;
    this.isResting = true;
    this.changes.update((count) => count + 1);
    setTimeout(() => {
      this.isResting = false;
      if (this.isStale) this.redraw();
    }, REDRAW_MS);
  }
}
