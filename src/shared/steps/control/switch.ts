/*
 * Declares the multi-case step as plain data, with no logic of its own.
 */
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * As validate is null and the contract lists no inputs, the rules of the cases are not checked
 * here. The editor describes the first matching case as the one taken, so the order of cases
 * matters.
 */
export const facts: StepFacts = {
  contract: {
    type: 'SWITCH',
    title: 'Switch (Multi-Case)',
    category: 'control',
    description: 'Multi-branch routing based on matched rules.',
    inputs: {},
    requiredInputs: [],
    outputs: [],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  validate: null,
  hasLanes: true,
  draftName: 'Switch',
  forModels: { does: 'multiple cases', inputs: null },
  editor: {
    group: 'flow',
    description: 'Chooses between several ways: the first case whose rules are met.',
    icon: 'shuffle',
    alsoFoundAs: 'case, choose, if, several ways',
    ownForm: 'settings',
    furtherReads: { 'input, task, results': 'Rules evaluate workflow variables' },
  },
};
