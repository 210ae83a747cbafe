import { remote } from '#shared/steps/git/remote';
import { fault, option, rules } from '#shared/steps/input-rules';
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { AGENT_AUTHOR } from '#shared/workflow/agent-author';
import { plainText } from '#shared/workflow/json-value';
import { gitIdentityIssues, stringInput } from '#shared/workflow/step-inputs';

export const githubPagesDeployStep: StepFacts = {
  contract: {
    type: 'GITHUB_PAGES_DEPLOY',
    title: 'GitHub Pages Deploy',
    category: 'git',
    description: 'Publishes build output to gh-pages branch.',
    inputs: {
      remote: 'origin',
      targetBranch: 'gh-pages',
      authorName: AGENT_AUTHOR.name,
      authorEmail: AGENT_AUTHOR.email,
    },
    requiredInputs: [],
    outputs: [{ key: 'githubPages', type: 'object', description: 'Deployment status' }],
  },
  destructive: true,
  taskStatus: 'EXECUTING',
  draftName: 'Publish GitHub Pages',
  spellings: [
    'GITHUBPAGES',
    'GITHUBPAGESDEPLOY',
    'PUBLISHGITHUBPAGES',
    'DEPLOYGITHUBPAGES',
    'PUBLISHSTATIC',
  ],
  namesItsResult: true,
  resultKeys: byResultKey('githubPages'),
  validate: rules(
    'GitHub Pages',
    remote,
    fault((step) =>
      /[\s~^:?*[\]\\]/.test(stringInput(step, 'targetBranch'))
        ? `has an invalid targetBranch "${plainText(step.inputs.targetBranch)}".`
        : undefined,
    ),
    gitIdentityIssues,
    option('clean', 'true', 'false'),
    option('noJekyll', 'true', 'false'),
  ),
  defaultInputs: {
    remote: 'origin',
    targetBranch: 'gh-pages',
    buildCommand: 'auto',
    publishDir: '',
    clean: 'true',
    noJekyll: 'true',
    commitMessage: 'deploy: publish GitHub Pages for {{ task.id }}',
  },
  forModels: {
    does: 'publish static site output to GitHub Pages',
    inputs: {
      remote: 'origin',
      targetBranch: 'gh-pages',
      buildCommand: 'auto',
      publishDir: '',
      customDomain: '',
      clean: 'true',
      noJekyll: 'true',
      commitMessage: 'deploy: publish GitHub Pages for {{ task.id }}',
    },
  },
};
