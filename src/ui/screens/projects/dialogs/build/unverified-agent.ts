/*
 * Shows a note about the chosen agent with two ways on: have it checked now, or accept it as it
 * is. Both act on the shared BuildAgentChoice, so the signal that turns this note from warning to
 * success also removes the dialog's obstacle. "Build with it anyway" starts no build; it only
 * records the acceptance, and is offered only after failed checks, because an unmeasured agent
 * needs none.
 */
import { Component, computed, inject } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { BuildAgentChoice } from './build-agent-choice';

/** Tells that nobody knows whether the chosen agent can code, and what can be done about it. */
@Component({
  selector: 'qx-unverified-agent',
  imports: [IconComponent],
  host: {
    class: 'qx-note',
    '[class.qx-tone-warning]': '!isAccepted()',
    '[class.qx-tone-success]': 'isAccepted()',
  },
  template: `
    <qx-icon [name]="isAccepted() ? 'check' : 'warning'" [size]="16" />
    <div>
      <strong>{{ headline() }}</strong>
      <p>
        Your saved classification controls where this agent is offered. Build verification is a
        separate reliability check for unattended project work and does not change that
        classification. You can check it now or continue for this run; progress remains
        checkpointed.
      </p>
      <p role="status">{{ choice.verifyMessage() }}</p>
      <div class="ways">
        <button
          type="button"
          class="qx-button qx-button-small"
          [attr.aria-disabled]="choice.verifying() || null"
          (click)="choice.verifyAgent()"
        >
          {{ choice.verifying() ? 'Checking…' : 'Check this agent now' }}
        </button>
        @if (choice.requiresUnverifiedConfirmation() && !isAccepted()) {
          <button
            type="button"
            class="qx-button qx-button-small"
            (click)="choice.acceptedUnverifiedAgent.set(true)"
          >
            Build with it anyway
          </button>
        }
      </div>
    </div>
  `,
  styles: `
    p {
      margin-block: var(--qx-space-1);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    [role='status'] {
      color: var(--qx-text);
    }

    [role='status']:empty {
      display: none;
    }

    .ways {
      display: flex;
      flex-wrap: wrap;
      gap: var(--qx-space-2);
      margin-top: var(--qx-space-2);
    }
  `,
})
export class UnverifiedAgentComponent {
  protected readonly choice = inject(BuildAgentChoice);

  /**
   * The acceptance itself and not choice.isAccepted, which is also true when none is needed: an
   * unmeasured agent would then look as if the user had accepted it. It is the same signal and no
   * copy, so it resets here too when agent or model changes.
   */
  protected readonly isAccepted = this.choice.acceptedUnverifiedAgent;
  protected readonly headline = computed(() => {
    // Comes first because the failed result stays after the user accepts it, and the next case
    // would still match.
    if (this.isAccepted()) return 'Building on an unverified agent, at your request.';
    if (this.choice.requiresUnverifiedConfirmation()) {
      return 'This agent did not pass the build checks.';
    }
    // No failed result stands at this point. The classification only tells what the agent is set
    // up for, not that any check has run.
    return this.choice.selectedClassifiedForCoding()
      ? 'Configured for Coding; build checks have not been run.'
      : 'Orvane has not measured this agent on the build checks.';
  });
}
