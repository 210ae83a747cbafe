/*
 * Shows the last check before setup is completed: the provider, the workspace folder and the
 * recommended workflows. The component keeps no state of its own; it derives its rows from the
 * signals of Setup, so a row changes when a setting or provider does. Each row carries the link to
 * the page where its matter is settled.
 */
import { Component, computed, inject } from '@angular/core';
import { RouterLink } from '@angular/router';

import { IconComponent } from '../../kit/icon/icon';
import { PageStateComponent } from '../../kit/page/page-state';
import { ENGINE, Setup } from './setup';

/** What is ready, what is missing, and what to begin with. */
@Component({
  selector: 'qx-workspace-step',
  imports: [IconComponent, PageStateComponent, RouterLink],
  templateUrl: './workspace-step.html',
  styleUrls: ['./step.css', './workspace-step.css'],
})
export class WorkspaceStepComponent {
  protected readonly setup = inject(Setup);
  protected readonly previous = ENGINE;

  protected readonly checks = computed(() => {
    const isProviderReady = this.setup.providerReady();
    // An empty root makes the row not ready and also brings up the hint, since the text falls back
    // on the same empty string.
    const root = this.setup.workspaceRoot();
    // Only the count is shown. The row is marked ready even at 0.
    const starters = this.setup.recommendedWorkflows().length;
    return [
      {
        name: 'AI provider',
        isReady: isProviderReady,
        text: isProviderReady
          ? 'An active provider is configured.'
          : 'Configure a provider before running AI steps.',
        link: '/agents',
        action: isProviderReady ? 'Review' : 'Configure',
      },
      {
        name: 'Local workspace',
        isReady: root !== '',
        text: root || 'Choose where local task workspaces are stored.',
        link: '/settings',
        action: 'Review',
      },
      {
        name: 'Professional starters',
        isReady: true,
        text: `${starters} recommended workflows are installed.`,
        link: '/workflows',
        action: 'Browse',
      },
    ];
  });
}
