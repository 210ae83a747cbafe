import { Component, computed, effect, inject, input, untracked } from '@angular/core';

import { AgentRequestCardComponent } from '../../../kit/activity/requests/agent-request-card';
import { LoaderComponent } from '../../../kit/small/loader';
import { AgentActivityStore } from '../../../services/agent-activity-store';
import { AgentRequestService } from '../../../services/agent-requests';
import { AnswerTextComponent } from './answer-text';

/** An answer while it is written, and what the assistant asks before it goes on. */
@Component({
  selector: 'qx-live-answer',
  imports: [AgentRequestCardComponent, AnswerTextComponent, LoaderComponent],
  template: `
    @if (text(); as text) {
      <qx-answer-text [text]="text" />
    }
    @for (request of asked(); track request.id) {
      <qx-agent-request-card class="qx-card" [request]="request" />
    } @empty {
      @if (!text() || stopping() || delay()) {
        <p role="status">
          <qx-loader decorative [size]="14" />
          {{ stopping() ? 'Stopping…' : delay() || 'Thinking…' }}
        </p>
      }
    }
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: minmax(0, 1fr);
      gap: var(--qx-space-3);
    }

    p {
      display: flex;
      gap: var(--qx-space-2);
      align-items: start;
      max-width: 75ch;
      color: var(--qx-text-muted);
      overflow-wrap: anywhere;
    }

    qx-loader {
      flex: none;
      margin-top: 3px;
    }
  `,
})
export class LiveAnswerComponent {
  private readonly activity = inject(AgentActivityStore);
  private readonly requests = inject(AgentRequestService);

  readonly operationId = input.required<string>();
  readonly stopping = input(false);
  /** The beginning of the answer is not known here. */
  readonly rejoined = input<boolean | undefined>(false);

  protected readonly text = computed(() => {
    const { modelText } = this.activity.forScope(this.operationId());
    return modelText && this.rejoined() ? `… ${modelText}` : modelText;
  });
  protected readonly delay = computed(() => this.activity.forScope(this.operationId()).delay);
  protected readonly asked = computed(() => this.requests.forScopes([this.operationId()]));

  constructor() {
    this.requests.start();
    // Whoever is on another page is asked there.
    effect((onCleanup) => {
      const scope = [this.operationId()];
      onCleanup(untracked(() => this.requests.claim(scope)));
    });
  }
}
