/*
 * Keeps a retired type known, so that workflows that still hold such a step can be shown, while
 * its one input rule reports the step whatever it contains.
 */
import { fault, rules } from '#shared/steps/input-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * There is no `forModels`, so no model is offered the type.
 */
export const facts: StepFacts = {
  contract: {
    type: 'DESKTOP_ACTION',
    title: 'Legacy Desktop Action',
    category: 'core',
    description: 'Deprecated legacy action.',
    inputs: {},
    requiredInputs: [],
    outputs: [],
  },
  destructive: false,
  taskStatus: null,
  capability: 'unsupported retired desktop-control capability',
  validate: rules(
    'Legacy Desktop Action',
    fault(
      () =>
        'is no longer supported. Delete it and use a Connector, HTTP, MCP, Email Send, or another supported step.',
    ),
  ),
  editor: {
    group: 'flow',
    label: 'Desktop Action',
    description: 'No longer runs. Use a connector tool or an HTTP request instead.',
    icon: 'monitor',
    supersededBy: 'MCP_TOOL',
  },
};
