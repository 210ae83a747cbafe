import { option, required, rules } from '#shared/steps/input-rules';
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

export const gitBranchStep: StepFacts = {
  contract: {
    type: 'GIT_BRANCH',
    title: 'Git Branch',
    category: 'git',
    description: 'Creates or checks out a Git branch.',
    inputs: { branch: 'feature/new-branch' },
    requiredInputs: ['branch'],
    outputs: [{ key: 'gitBranch', type: 'object', description: 'Branch operation status' }],
  },
  destructive: true,
  taskStatus: 'EXECUTING',
  resultKeys: byResultKey('gitBranch'),
  validate: rules(
    'Create Branch',
    required('branch', 'requires a branch name.'),
    option('checkout', 'true', 'false'),
    option('push', 'true', 'false'),
  ),
};
