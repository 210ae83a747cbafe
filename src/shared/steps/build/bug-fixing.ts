/*
 * Describes the step that has an agent repair a failing project, with a form shared with build
 * verification.
 */
import { repairFields } from '#shared/steps/build/repair-fields';
import type { StepFacts } from '#shared/steps/step-facts';
import type { WorkflowStep } from '#shared/workflow/definition';
import { executionEnvironmentIssues } from '#shared/workflow/step-inputs';

/**
 * The contract declares no outputs and there are no resultKeys, so later steps have no named
 * result to read from here. The default of five attempts stands in the contract and in
 * defaultInputs.
 */
export const facts: StepFacts = {
  contract: {
    type: 'BUG_FIXING',
    title: 'Bug Fixing Loop',
    category: 'ai',
    description: 'Autonomous AI bug diagnosis and patch repair loop.',
    inputs: { maxRepairAttempts: '5', sandboxMode: 'auto', sandboxEngine: 'auto' },
    requiredInputs: [],
    outputs: [],
  },
  destructive: true,
  taskStatus: 'FIXING',
  capability: 'run repair commands and modify workspace files',
  draftName: 'Fix Bugs',
  // The check takes a label and a flag besides the step, hence the small wrapper.
  validate: (step: WorkflowStep) => executionEnvironmentIssues(step, 'Fix bugs', true),
  minimumSeconds: 600,
  agent: 'required',
  defaultInputs: { sandboxMode: 'auto', sandboxEngine: 'auto', maxRepairAttempts: '5', env: '' },
  forModels: { does: 'run an additional AI repair loop', inputs: {} },
  editor: {
    group: 'code-quality',
    description: 'Has an agent look for the cause of a failing build or test, and mend it.',
    icon: 'bug',
    alsoFoundAs: 'repair, mend, error, debug',
    inputs: repairFields('How often the agent may try.'),
  },
};
