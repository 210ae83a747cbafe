import { remote } from '#shared/steps/git/remote';
import { option, rules } from '#shared/steps/input-rules';
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { AGENT_AUTHOR } from '#shared/workflow/agent-author';
import { gitIdentityIssues } from '#shared/workflow/step-inputs';

export const gitPullStep: StepFacts = {
  contract: {
    type: 'GIT_PULL',
    title: 'Git Pull',
    category: 'git',
    description: 'Pulls latest commits from remote.',
    inputs: { remote: 'origin', authorName: AGENT_AUTHOR.name, authorEmail: AGENT_AUTHOR.email },
    requiredInputs: [],
    outputs: [{ key: 'gitPull', type: 'object', description: 'Git pull output and summary' }],
  },
  destructive: true,
  taskStatus: 'EXECUTING',
  resultKeys: byResultKey('gitPull'),
  validate: rules('Git pull', remote, gitIdentityIssues, option('rebase', 'true', 'false')),
};
