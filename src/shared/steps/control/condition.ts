/*
 * Declares the if/else step as plain data, with no logic of its own.
 */
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * The contract names no inputs and validate is null, so the rules of a condition are not checked
 * here. The editor part has no inputs list either, but points to an own form.
 */
export const facts: StepFacts = {
  contract: {
    type: 'CONDITION',
    title: 'Condition (If/Else)',
    category: 'control',
    description: 'Conditional branching based on variable rules.',
    inputs: {},
    requiredInputs: [],
    outputs: [],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  validate: null,
  hasLanes: true,
  draftName: 'Condition',
  forModels: { does: 'if/else', inputs: null },
  editor: {
    group: 'flow',
    description: 'Goes one way when your rules are met, and another way when not.',
    icon: 'git',
    alsoFoundAs: 'if, else, when, decide, check, compare',
    ownForm: 'settings',
    furtherReads: { 'input, task, results': 'Rules evaluate workflow variables' },
  },
};
