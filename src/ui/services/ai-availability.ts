import { Service, inject } from '@angular/core';
import { Router } from '@angular/router';

import { ConfirmService } from '../kit/confirm/confirm';
import { ProviderStore } from './provider-store';

/** The guard in front of features that need an AI agent. */
@Service()
export class AiAvailabilityService {
  private readonly agents = inject(ProviderStore);
  private readonly confirmService = inject(ConfirmService);
  private readonly router = inject(Router);

  isConfigured(): boolean {
    return this.agents.isAgentConfigured();
  }

  /** False until the agents have loaded, so that no hint flashes up before. */
  isKnownUnconfigured(): boolean {
    return this.agents.loaded() && !this.isConfigured();
  }

  /** Resolves with whether an agent is ready; if none is, it offers to set one up. Never fails. */
  async ensureConfigured(): Promise<boolean> {
    if (this.isConfigured()) return true;
    // An agent may have been added a moment ago.
    await this.agents.load().catch(() => undefined);
    if (this.isConfigured()) return true;
    const agreed = await this.confirmService.confirm({
      title: 'AI Configuration Required',
      message:
        'To use AI features, configure at least one AI agent and test it so Orvane can verify a working model.',
      confirmText: 'Configure AI Agent',
      cancelText: 'Cancel',
      icon: 'robot',
    });
    if (agreed) void this.router.navigateByUrl('/agents');
    return false;
  }
}
