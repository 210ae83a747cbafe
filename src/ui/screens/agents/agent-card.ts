/*
 * Works out what one agent's card shows. The agent comes in as an input, while statistics, test
 * results and the current time are looked up in the shared `AgentView` by its id. The values are
 * computed, so the card holds no copy that could go stale, and its buttons act through
 * `AgentActions`. The error count also drives a class on the host element.
 */
import { Component, computed, inject, input } from '@angular/core';

import { providerLabel } from '#shared/ai/provider-label';
import { counted } from '#shared/text/counted';

import { runningDuration } from '../../kit/activity/durations';
import { activeOrFirstProvider } from '../../kit/agent/agent-providers';
import { IconComponent } from '../../kit/icon/icon';
import { AgentActions } from './agent-actions';
import { type Agent, authText, protocolOf } from './agent-texts';
import { AgentUsageComponent } from './agent-usage';
import { AgentView } from './agent-view';
import { AgentModelsComponent } from './models/agent-models';
import { TestResultComponent } from './test-result';

/** One agent: its connection, models and work, and what can be done with it. */
@Component({
  selector: 'qx-agent-card',
  imports: [AgentModelsComponent, AgentUsageComponent, IconComponent, TestResultComponent],
  host: { '[class.active]': 'agent().active', '[class.erring]': 'errors() > 0' },
  templateUrl: './agent-card.html',
  styleUrl: './agent-card.css',
})
export class AgentCardComponent {
  protected readonly view = inject(AgentView);
  protected readonly actions = inject(AgentActions);

  readonly agent = input.required<Agent>();

  protected readonly counted = counted;
  protected readonly label = computed(() => providerLabel(this.agent()));
  /**
   * Adds ', no key stored' only where a key is needed: with auth 'none' a missing key is no
   * problem.
   */
  protected readonly connection = computed(() => {
    const auth = authText(this.agent());
    const isMissing = auth !== 'none' && !this.agent().hasApiKey;
    return `Protocol: ${protocolOf(this.agent())} · Auth: ${auth}${isMissing ? ', no key stored' : ''}`;
  });
  protected readonly stats = computed(() => this.view.statsFor(this.agent().id));
  /**
   * Rate limits count as work, so 0 runs and 2 rate limits give true. Missing statistics give
   * false.
   */
  protected readonly hasWorked = computed(() => {
    const { runs = 0, rateLimits = 0 } = this.stats() ?? {};
    return runs + rateLimits > 0;
  });
  /**
   * Undefined until a result has been kept for this agent.
   */
  protected readonly result = computed(() => this.view.testResults()[this.agent().id]);
  /**
   * Missing statistics read as 0, which also keeps the 'erring' class off.
   */
  protected readonly errors = computed(() => this.stats()?.errors ?? 0);
  /** Until the user chooses one, work goes to the first agent. */
  protected readonly isFirstInLine = computed(
    () => activeOrFirstProvider(this.view.records())?.id === this.agent().id,
  );
  /**
   * Time left until the rate limit ends, or '' when there is none. With a limit until 90,000 and a
   * clock at 60,000, 30,000 is worded; with no limit the 0 gives a negative rest and so ''.
   */
  protected readonly wait = computed(() => {
    const left = (this.agent().rateLimitedUntil ?? 0) - this.view.now();
    return left > 0 ? runningDuration(left) : '';
  });
}
