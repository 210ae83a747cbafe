/*
 * Frames one agent request with a heading and a countdown, and hands the answering to a child for
 * approvals or one for questions. Their answers come back as events without an id; the card adds
 * it and sends them through the service. Since one card can be given request after request, the
 * lock against stray clicks hangs on the request's id.
 */
import {
  Component,
  booleanAttribute,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
} from '@angular/core';

import type { AgentRequest } from '#shared/agent/requests';

import { AgentRequestService, type RequestAnswer } from '../../../services/agent-requests';
import { DOUBLE_CLICK_MS } from '../../../services/double-click';
import { ToastService } from '../../../services/toast';
import { IconComponent } from '../../icon/icon';
import { tickingClock } from '../../small/ticking-clock';
import { ApprovalAnswerComponent } from './approval-answer';
import { QuestionAnswerComponent } from './question-answer';
import { SURFACES, formatRemaining, requestHeading } from './request-texts';

/** An approval or a question of an agent. It goes when the request does. */
@Component({
  selector: 'qx-agent-request-card',
  imports: [ApprovalAnswerComponent, IconComponent, QuestionAnswerComponent],
  host: {
    role: 'group',
    '[attr.aria-label]':
      "request().kind === 'approval' ? 'Agent approval request' : 'Question from the agent'",
    '[attr.data-kind]': 'request().kind',
    '[class.compact]': 'compact()',
  },
  template: `
    <header>
      <span
        class="qx-symbol"
        [class]="request().kind === 'approval' ? 'qx-tone-warning' : 'qx-tone-primary'"
      >
        <qx-icon [name]="heading().icon" [size]="16" />
      </span>
      <div>
        <p class="kicker">{{ kicker() }}</p>
        <h3>{{ heading().title }}</h3>
      </div>
      @if (remaining() !== undefined) {
        <span
          class="remaining"
          [class.urgent]="remaining()! < 60"
          [title]="
            request().kind === 'approval'
              ? 'Rejected automatically when this runs out'
              : 'The agent decides on its own when this runs out'
          "
        >
          <qx-icon name="clock" [size]="13" />{{ formatRemaining(remaining()!) }}
        </span>
      }
    </header>
    @let shown = request();
    @if (shown.kind === 'approval') {
      <qx-approval-answer
        [request]="shown"
        [disabled]="disabled()"
        (decided)="answer({ decision: $event })"
      />
    } @else {
      <qx-question-answer [request]="shown" [disabled]="disabled()" (answered)="answer($event)" />
    }
  `,
  styleUrl: './agent-request-card.css',
})
export class AgentRequestCardComponent {
  readonly request = input.required<AgentRequest>();
  /** Names where the agent works, for a place that shows requests of all agents. */
  readonly showContext = input(false, { transform: booleanAttribute });
  readonly compact = input(false, { transform: booleanAttribute });

  private readonly requests = inject(AgentRequestService);
  private readonly toasts = inject(ToastService);
  private readonly now = tickingClock();
  /**
   * A computed string notifies when its value changes, so a new object for the same request
   * neither locks the buttons again nor restarts the timer.
   */
  private readonly id = computed(() => this.request().id);
  /** One request takes the place of another: the second click of a double click is not for it. */
  private readonly isNew = linkedSignal({ source: this.id, computation: () => true });

  protected readonly formatRemaining = formatRemaining;
  protected readonly heading = computed(() => requestHeading(this.request()));
  protected readonly kicker = computed(() => {
    const { kind, surface, context } = this.request();
    const asks = kind === 'approval' ? 'Approval needed' : 'The agent is asking';
    if (!this.showContext()) return asks;
    // The context is optional, and its dash goes with it.
    return `${asks} · ${SURFACES[surface]}${context ? ` — ${context}` : ''}`;
  });
  /** In seconds. */
  protected readonly remaining = computed(() => {
    const { expiresAt } = this.request();
    // Undefined means no limit and hides the countdown, whereas 0 means that time has run out and
    // stays visible.
    if (!expiresAt) return undefined;
    // With 59,400 ms left this gives 59, which the template marks as urgent because it is below
    // 60. A limit in the past gives 0.
    return Math.max(0, Math.round((Date.parse(expiresAt) - this.now()) / 1000));
  });
  /**
   * Locked while the request is new and while its own answer is under way; answers to other
   * requests do not count.
   */
  protected readonly disabled = computed(
    () => this.isNew() || this.requests.inFlight().has(this.id()),
  );

  constructor() {
    effect((onCleanup) => {
      // Read for the dependency alone: it makes the effect run again for each new id.
      this.id();
      const timer = setTimeout(() => this.isNew.set(false), DOUBLE_CLICK_MS);
      // Without this, the timer of the previous request could unlock the next one too early. It
      // also ends the timer when the card is destroyed.
      onCleanup(() => clearTimeout(timer));
    });
  }

  protected async answer(answer: Omit<RequestAnswer, 'requestId'>): Promise<void> {
    await this.toasts.orTell('Answer Not Sent', () =>
      this.requests.answer({ requestId: this.id(), ...answer }),
    );
  }
}
