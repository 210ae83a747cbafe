/*
 * Draws the agent, model and approval pickers side by side in the states worth seeing: nothing
 * chosen, a fixed choice with build history, incomplete agents, and no fitting agent among
 * several. All data is made up here and handed in through inputs.
 */
import { Component, signal } from '@angular/core';

import { agent } from './agent.fixture';
import { ApprovalModeSelectComponent } from './approval-mode-select';
import type { ApprovalMode } from './approval-modes';
import { ProviderModelSelectComponent } from './provider-model-select';

/** The pickers of agent, model and approval mode, for the page that shows the kit. */
@Component({
  selector: 'qx-agent-section',
  imports: [ApprovalModeSelectComponent, ProviderModelSelectComponent],
  template: `
    <qx-provider-model-select [providers]="agents" />
    <qx-provider-model-select
      providerId="PV1"
      model="llama3.2:3b"
      [providers]="agents"
      [buildHistory]="history"
    />
    @for (some of incomplete; track $index) {
      <qx-provider-model-select [providers]="some" />
    }
    <qx-provider-model-select [providers]="[]" [allProviders]="agents" />
    <div class="qx-quiet">
      <qx-provider-model-select [providers]="agents" />
      <qx-approval-mode-select [value]="mode()" (valueChange)="mode.set($event)" />
      <qx-approval-mode-select agentMode="review" direction="down" />
      <qx-approval-mode-select value="readOnly" />
      <qx-approval-mode-select disabled />
    </div>
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(17rem, 100%), 1fr));
      gap: var(--qx-space-4);
    }

    .qx-quiet {
      display: flex;
      flex-wrap: wrap;
      grid-column: 1 / -1;
      min-width: 0;
      gap: var(--qx-space-1);
    }
  `,
})
export class AgentSectionComponent {
  /**
   * Only the first approval picker writes to this and reads it back, so its choice stays visible.
   * The others show fixed inputs.
   */
  protected readonly mode = signal<ApprovalMode | null>(null);
  /**
   * The order matters, because the incomplete examples are cut out by position: index 2 has a
   * model but no key, index 3 a key but no model. The first agent keeps the fixture's id PV1,
   * which the second picker in the template selects.
   */
  protected readonly agents = [
    agent({ models: ['qwen2.5-coder:32b', 'llama3.2:3b'], active: true }),
    agent({ id: 'PV2', providerName: 'ANTHROPIC', hasApiKey: true, models: ['claude-next'] }),
    agent({ id: 'PV3', providerName: 'OPENAI', models: ['gpt-next'] }),
    agent({ id: 'PV4', providerName: 'MISTRAL', hasApiKey: true }),
  ];
  /** None, one without its key, one without a model. */
  protected readonly incomplete = [[], this.agents.slice(2, 3), this.agents.slice(3)];
  /**
   * Matched by model name: one model with four completed builds and one failure, and one that
   * never completed any and has a failure message.
   */
  protected readonly history = [
    { model: 'qwen2.5-coder:32b', completed: 4, modelFailures: 1 },
    {
      model: 'claude-next',
      completed: 0,
      modelFailures: 2,
      lastFailureMessage: 'Ran out of steps.',
    },
  ];
}
