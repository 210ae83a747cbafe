import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import type { ProviderConfig } from '#shared/records/provider';
import type { WorkflowStep } from '#shared/workflow/definition';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { agent } from '../../../kit/agent/agent.fixture';
import { ProviderStore } from '../../../services/provider-store';
import { WorkflowEditing } from '../editing/workflow-editing';
import { editedWorkflow } from '../editing/workflow-editing.fixture';
import { checkAgentReadiness } from './agent-readiness';
import { WorkflowAgents } from './workflow-agents';

/**
 * The one model takes its name from the id, as `one` gives `one-m`. What is passed in `more` is
 * spread last and wins.
 */
const ready = (id: string, more: Partial<ProviderConfig> = {}) =>
  agent({
    id,
    models: [`${id}-m`],
    modelClassifications: { [`${id}-m`]: ['general'] },
    ...more,
  }) as ProviderConfig;
/**
 * The active provider stands second on purpose of the order tests: a result that starts with `two`
 * cannot come from the list order alone.
 */
const providers = [
  ready('one'),
  ready('two', { active: true, providerName: 'GROQ', hasApiKey: true }),
];
/**
 * It has the model `raw-m`, but no classification for it, which is enough to make it count as not
 * ready.
 */
const unclassified = ready('raw', { modelClassifications: {} });

const ai = (metadata = {}, more: Partial<WorkflowStep> = {}) =>
  sampleStep('ai', 'AI_TRANSFORM', {}, { metadata, ...more });
/**
 * Puts the step into the only lane of a condition, to reach it through its container.
 */
const around = (step: WorkflowStep, enabled = true) =>
  sampleStep(
    'if',
    'CONDITION',
    {},
    {
      enabled,
      branches: [{ id: 'b', label: '', kind: 'when', steps: [step] }],
    },
  );

const NO_DEFAULT = 'No usable default AI agent is configured.';

// A model without an agent is held against the default one: `one-m` belongs to `one`, but the
// active `two` has only `two-m`, hence the warning that names GROQ.
it.each([
  ['no agent at all', ai(), [], [['error', NO_DEFAULT]]],
  [
    'an agent without a classified model',
    ai({ providerId: 'raw' }),
    [unclassified, ...providers],
    [['error', 'Selected agent "raw" is unavailable or has no usable credentials/model.']],
  ],
  [
    'a model of another than the default agent',
    ai({ model: 'one-m' }),
    providers,
    [['warning', 'Model "one-m" is saved but is not currently verified for GROQ.']],
  ],
  ['the model of the default agent', ai({ model: 'two-m' }), providers, []],
  ['a model that a template names', ai({ model: '{{ variables.model }}' }), providers, []],
  ['a disabled step', ai({}, { enabled: false }), [], []],
  ['a step in a disabled one', around(ai(), false), [], []],
  ['a step in a lane', around(ai()), [], [['error', NO_DEFAULT]]],
])('judges %s', (_, step, agents, issues) => {
  const found = checkAgentReadiness(sampleWorkflow([step]), agents);
  expect(found.map(({ level, message }) => [level, message])).toEqual(issues);
});

describe('the agents of an edited workflow', () => {
  function agentsFor(step: WorkflowStep, list: readonly ProviderConfig[]) {
    TestBed.configureTestingModule({
      providers: [
        WorkflowAgents,
        WorkflowEditing,
        { provide: ProviderStore, useValue: { providers: signal(list) } },
      ],
    });
    // The service looks up disabled steps among the places of the connected workflow, by step id,
    // so the step asked about has to be in there.
    TestBed.inject(WorkflowEditing).connect(editedWorkflow([step]));
    return TestBed.inject(WorkflowAgents);
  }

  it.each([
    [ai(), providers, undefined, 'Step runs on default agent'],
    [
      ai({ providerId: 'two', model: 'two-m' }),
      providers,
      undefined,
      'Step runs on GROQ · model: two-m',
    ],
    [
      ai({ providerId: 'gone' }),
      providers,
      'error',
      'gone is unavailable or has no usable credentials/model. Choose another agent before running this step.',
    ],
    [
      ai(),
      [],
      'error',
      'default agent has no verified working model. Test or refresh the provider first.',
    ],
    [
      ai({ model: 'old' }),
      providers,
      'warning',
      'Step is configured for default agent · model: old, but that model is not currently verified.',
    ],
  ] as const)('say whether a step can run (%#)', (step, list, status, hint) => {
    const agents = agentsFor(step, list);
    expect([agents.agentAssignmentStatus(step), agents.agentHint(step)]).toEqual([status, hint]);
  });

  // The step itself is enabled and there is no provider, so only its disabled container keeps the
  // status from being an error.
  it('leave steps in peace that never run', () => {
    const step = ai();
    expect(agentsFor(around(step, false), []).agentAssignmentStatus(step)).toBeUndefined();
  });

  // `raw` drops out, and `two` moves ahead of `one` because it is active. Each label joins the
  // provider name and the first model.
  it('come with the default one first', () => {
    expect(agentsFor(ai(), [unclassified, ...providers]).swarmConfiguredAgents()).toEqual([
      { id: 'two', label: 'GROQ - two-m', model: 'two-m' },
      { id: 'one', label: 'OLLAMA - one-m', model: 'one-m' },
    ]);
  });
});
