/*
 * Renders one agent command as a terminal block: the command line, an outcome label and the tail
 * of its output. Everything is derived from the two inputs, so a changed command or a later time
 * from the parent redraws it, and no timer is started here. A null exit code stands for a command
 * that still runs, and it decides the placeholder, the cursor and the wording of the outcome.
 */
import { Component, computed, input } from '@angular/core';

import { counted } from '#shared/text/counted';

import type { AgentCommand } from '../../../services/live-agent-run';
import { runningDuration } from '../durations';
import { outputLines } from './output-lines';

/** A command line with the end of its output, while it runs and afterwards. */
@Component({
  selector: 'qx-command-output',
  template: `
    <p class="head">
      <code><span aria-hidden="true">$ </span>{{ command().command }}</code>
      <span class="outcome" [class.failed]="command().exitCode">{{ outcome() }}</span>
    </p>
    @if (output(); as output) {
      @if (output.hidden > 0) {
        <p class="hidden">{{ counted(output.hidden, 'earlier line') }} hidden</p>
      }
      <pre>{{ output.text || (runs() ? 'Waiting for output…' : '(no output)') }}@if (runs()) {<span class="cursor" aria-hidden="true">▍</span>}</pre>
    }
  `,
  styles: `
    :host {
      display: block;
      overflow: hidden;
      border-radius: var(--qx-radius);
      background: var(--qx-surface-2);
      font-size: var(--qx-type-small);
    }

    .head {
      display: flex;
      align-items: baseline;
      gap: var(--qx-space-3);
      padding: var(--qx-space-2) var(--qx-space-3);
      border-bottom: 1px solid var(--qx-border);
    }

    code {
      flex: 1;
      min-width: 0;
      overflow-wrap: anywhere;
    }

    code span,
    .outcome,
    .hidden {
      color: var(--qx-text-muted);
    }

    .outcome {
      font-variant-numeric: tabular-nums;
    }

    .failed {
      color: var(--qx-danger);
    }

    .hidden {
      padding: var(--qx-space-2) var(--qx-space-3) 0;
    }

    pre {
      margin: 0;
      padding: var(--qx-space-2) var(--qx-space-3);
      line-height: 1.55;
      white-space: pre-wrap;
      overflow-wrap: anywhere;
    }

    .cursor {
      color: var(--qx-accent);
    }
  `,
})
export class CommandOutputComponent {
  readonly command = input.required<AgentCommand>();
  /** In epoch milliseconds. */
  readonly now = input.required<number>();

  protected readonly counted = counted;
  /**
   * Compared with null, not tested for truthiness, because 0 is the exit code of a command that
   * has ended.
   */
  protected readonly runs = computed(() => this.command().exitCode === null);
  /**
   * If 450 lines lead up to the last one with text, this holds the last 400 of them and a hidden
   * count of 50.
   */
  protected readonly output = computed(() => outputLines(this.command().output));
  protected readonly outcome = computed(() => {
    const { exitCode, startedAt, durationMs } = this.command();
    // A recorded duration wins, even 0, since ?? passes over null and undefined alone. Without
    // one, a start at 10000 and a now of 14000 give 4000 ms.
    const duration = runningDuration(durationMs ?? this.now() - startedAt);
    return exitCode === null ? `running · ${duration}` : `exit ${exitCode} · ${duration}`;
  });
}
