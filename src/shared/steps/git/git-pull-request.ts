import { option, required, rules } from '#shared/steps/input-rules';
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

export const gitPullRequestStep: StepFacts = {
  contract: {
    type: 'GIT_PULL_REQUEST',
    title: 'Git Pull Request',
    category: 'git',
    description: 'Creates a Pull Request on GitHub / GitLab.',
    inputs: { title: 'Feature update' },
    requiredInputs: ['title'],
    outputs: [{ key: 'pullRequest', type: 'object', description: 'Created PR URL and metadata' }],
  },
  destructive: true,
  taskStatus: 'EXECUTING',
  resultKeys: byResultKey('pullRequest'),
  validate: rules(
    'Create Pull Request',
    required('title', 'requires a title.'),
    option('draft', 'true', 'false'),
  ),
};
