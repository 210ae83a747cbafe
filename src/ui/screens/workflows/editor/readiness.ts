import { Injectable, computed, inject } from '@angular/core';

import { ProviderStore } from '../../../services/provider-store';
import { checkAgentReadiness } from '../agents/agent-readiness';
import { OpenWorkflow } from './open-workflow';

/** Whether the AI steps of the open workflow have agents that can run them. */
@Injectable()
export class Readiness {
  private readonly open = inject(OpenWorkflow);
  private readonly agents = inject(ProviderStore);

  readonly agentReadinessIssues = computed(() => {
    const model = this.open.model();
    // Until the agents are known, none of them is missing.
    return model && this.agents.loaded() ? checkAgentReadiness(model, this.agents.providers()) : [];
  });
  readonly blockingAgentReadinessIssues = computed(() =>
    this.agentReadinessIssues().filter(({ level }) => level === 'error'),
  );
}
