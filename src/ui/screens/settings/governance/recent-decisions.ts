import { Component, inject } from '@angular/core';

import type { GovernanceContext } from '#shared/governance/governance-decision';

import { IconComponent } from '../../../kit/icon/icon';
import { ListPages } from '../../../kit/list/list-pages';
import { PaginationComponent } from '../../../kit/pagination/pagination';
import { MomentPipe } from '../../../kit/time/moment';
import { ProviderStore } from '../../../services/provider-store';
import { Governance } from './governance';
import { OUTCOMES, policyActionLabel } from './policy-options';

/** What the policy has decided, in real runs and in dry ones. */
@Component({
  selector: 'qx-recent-decisions',
  imports: [IconComponent, MomentPipe, PaginationComponent],
  templateUrl: './recent-decisions.html',
  styleUrls: ['../settings-tab.css', './records.css'],
})
export class RecentDecisionsComponent {
  protected readonly governance = inject(Governance);
  private readonly agents = inject(ProviderStore);
  protected readonly pages = new ListPages(this.governance.decisions, 8);
  protected readonly outcomes = OUTCOMES;
  protected readonly labelOf = policyActionLabel;

  constructor() {
    void this.governance.loadDecisions();
    void this.agents.load().catch(() => undefined);
  }

  /** What the decision was about: an allowed one does not name it in its reason. */
  protected subjectOf(context: GovernanceContext): string {
    const { host, stepName, stepType, providerName, providerId, model } = context;
    const agent = this.agents.nameOf(providerId, providerName || providerId || '');
    const provider = [agent, model].filter(Boolean).join(', ');
    return host || stepName || stepType || provider;
  }
}
