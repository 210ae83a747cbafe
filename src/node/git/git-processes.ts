import type { ChildProcess } from 'node:child_process';
import { subscribe } from 'node:diagnostics_channel';

import { endProcessTrees } from '#node/processes/end-process-trees';
import { trackChildProcess } from '#node/processes/process-trees';
import { toError } from '#shared/errors';

const END_GRACE_MS = 1000;

/** The library keeps its processes to itself, but Node tells of each that starts. */
let newest: ChildProcess | undefined;
subscribe('child_process', (message) => void (newest = Object(message).process));

/**
 * Ends the commands of one git client that stay silent, or that nobody waits for any more, with all
 * that they started: what git starts for the network would live on for minutes.
 */
export class GitProcesses {
  readonly #blockTimeoutMs: number;
  readonly #signal: AbortSignal | undefined;
  readonly #refusal = new AbortController();
  #running: ChildProcess | undefined;
  #ended: Error | undefined;

  constructor(blockTimeoutMs: number, signal?: AbortSignal) {
    this.#blockTimeoutMs = blockTimeoutMs;
    this.#signal = signal;
    const stop = async () => {
      await this.#end(toError(signal?.reason));
      this.#refusal.abort();
    };
    if (signal?.aborted) this.#refusal.abort();
    signal?.addEventListener('abort', stop, { once: true });
  }

  /** Keeps commands from starting. It fires only when the one that ran is gone. */
  get refusal(): AbortSignal {
    return this.#refusal.signal;
  }

  /** Why the last command was ended from here, if it was. */
  get ended(): Error | undefined {
    return this.#ended;
  }

  /** To be called as soon as a command has started. */
  follow(): void {
    const child = newest;
    if (!child) return;
    this.#running = child;
    this.#ended = undefined;
    trackChildProcess(child, 'git');
    const silence = new Error(
      `Git was ended after ${this.#blockTimeoutMs / 1000} seconds without a sign of life.`,
    );
    const timer = setTimeout(() => void this.#end(silence), this.#blockTimeoutMs);
    for (const output of [child.stdout, child.stderr]) output?.on('data', () => timer.refresh());
    child.once('close', () => {
      clearTimeout(timer);
      if (this.#running === child) this.#running = undefined;
    });
    // It may have come between two commands.
    if (this.#signal?.aborted) void this.#end(toError(this.#signal.reason));
  }

  async #end(reason: Error): Promise<void> {
    const pid = this.#running?.pid;
    if (pid === undefined) return;
    this.#ended = reason;
    await endProcessTrees([{ pid, group: false }], END_GRACE_MS);
  }
}
