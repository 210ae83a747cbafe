/*
 * Shows the live end of the agent's work in one scope: the output of a command while one runs,
 * else the thought as it streams in. Both are derived from the run that the activity store has for
 * the scope.
 */
import { Component, computed, effect, inject, input, output } from '@angular/core';

import { runningCommand } from '../../../../kit/activity/feed/activity-status';
import { CommandOutputComponent } from '../../../../kit/activity/feed/command-output';
import { streamedThought } from '../../../../kit/activity/feed/streamed-thought';
import { tickingClock } from '../../../../kit/small/ticking-clock';
import { AgentActivityStore } from '../../../../services/agent-activity-store';

/** What the agent thinks at this moment, or what its command writes. */
@Component({
  selector: 'qx-live-work',
  imports: [CommandOutputComponent],
  template: `
    @if (command(); as command) {
      <div><qx-command-output [command]="command" [now]="now()" /></div>
    } @else if (thought(); as thought) {
      <p>{{ thought }}<span aria-hidden="true">▍</span></p>
    }
  `,
  styles: `
    :host {
      display: block;
    }

    /* Its end is what is new. */
    div {
      display: flex;
      flex-direction: column-reverse;
      max-height: 14rem;
      overflow: auto;
      border-radius: var(--qx-radius);
    }

    p {
      color: var(--qx-text-muted);
      overflow-wrap: anywhere;
      white-space: pre-wrap;
    }

    span {
      color: var(--qx-accent);
    }
  `,
})
export class LiveWorkComponent {
  private readonly store = inject(AgentActivityStore);

  readonly scopeId = input.required<string>();
  /** There is more to see. */
  readonly grown = output();

  protected readonly now = tickingClock();
  /**
   * Follows scopeId: when the parent hands over another scope, command and thought are derived
   * anew from the run of that one.
   */
  private readonly run = computed(() => this.store.forScope(this.scopeId()));
  protected readonly command = computed(() => runningCommand(this.run().items));
  protected readonly thought = computed(() => streamedThought(this.run().modelText));

  constructor() {
    this.store.start();
    // An effect first runs after the constructor, when the inputs are set. Reading the required
    // scopeId directly in the constructor would throw.
    effect(() => {
      if (this.thought() || this.command()) this.grown.emit();
    });
  }
}
