import type { StepType } from '#shared/step-types';
import type { ConditionRule, WorkflowBranch, WorkflowStep } from '#shared/workflow/definition';

import { wf } from '../../workflows/workflow-builder';
import { appStep } from '../app-step';
import { REPOSITORY_DELIVERY } from '../built-in-ids';

/** What the branch field holds when the run makes a branch of its own. */
export const CREATE_NEW_BRANCH = '__new_branch__';

/** As the branch step recorded it. */
const WORKING_BRANCH = '{{ results.gitBranch.branch }}';

export const sdlcDeliveryWorkflow = () =>
  wf(
    REPOSITORY_DELIVERY.workflowId,
    'Repository Delivery',
    'Clones the chosen repository, switches to the requested branch (creating it when new), implements the brief with the coding agent, optionally publishes to GitHub Pages, pushes the result and writes a delivery report.',
    [
      appStep(1, 'Which branch?', 'CONDITION', {
        timeoutSeconds: 60,
        branches: [
          lane('new-branch', 'Create a new branch', { branch: CREATE_NEW_BRANCH }, [
            // Without a branch, the clone has the one that the new one starts from.
            cloneStep('step-1-clone-default', ''),
            branchStep('step-1-create', 'Create working branch', 'newBranchName'),
          ]),
          lane('existing-branch', 'Use the branch that was chosen', undefined, [
            cloneStep('step-1-clone-chosen', '{{ input.params.branch }}'),
            branchStep('step-1-existing', 'Switch to working branch', 'branch'),
          ]),
        ],
      }),
      appStep(2, 'Implement the brief', 'AGENTIC_CODING', {
        timeoutSeconds: 3600,
        inputs: {
          maxIterations: 40,
          goal: GOAL,
          approvalMode: 'auto',
          allowedTools: 'all',
          commandPolicy: 'safe',
          protectedPaths: '.env, .env.*, *.pem, *.key, secrets/**, .git/**',
        },
      }),
      appStep(3, 'Publish to GitHub Pages?', 'CONDITION', {
        timeoutSeconds: 60,
        branches: [
          lane('publish', 'Requested', { publishGithubPages: 'true' }, [publishStep()]),
          lane('skip', 'Not requested', undefined, []),
        ],
      }),
      appStep(4, 'Commit and push', 'GIT_PUSH', {
        timeoutSeconds: 900,
        inputs: {
          remote: 'origin',
          branch: WORKING_BRANCH,
          stageAll: 'true',
          commitMessage: 'feat: implement requested change via Orvane',
        },
      }),
      appStep(5, 'Delivery report', 'TEMPLATE_RENDER', {
        timeoutSeconds: 120,
        inputs: {
          templates: [
            { ...REPORT, outputKey: 'deliveryReport', outputPath: 'delivery-report.md' },
            // What the chat that started the run tells of it.
            { ...REPORT, outputKey: 'reply' },
          ],
        },
      }),
      appStep(6, 'Notify', 'NOTIFICATION', {
        timeoutSeconds: 60,
        continueOnFailure: true,
        inputs: {
          channels: ['desktop'],
          level: 'success',
          message: 'Repository delivery finished for {{ results.primaryRepository.name }}.',
        },
      }),
    ],
    { maxRetries: 1, timeoutMinutes: 180 },
  );

const REPORT = { templateId: REPOSITORY_DELIVERY.templateId, format: 'markdown' };

const GOAL = `Implement the following business requirement in this repository.

# Business requirement
{{ input.params.brd }}

# How to work
- Read the repository first, and follow its existing structure, style and conventions.
- Make the smallest set of changes that fully satisfies the requirement.
- Keep every change inside this repository, and touch no unrelated files.
- Run the project's own build or tests if it has them, and fix what breaks. When you finish, sum up for a reviewer what changed, what to look at first, and what you could not verify.
- Do not commit; the workflow commits and pushes after you finish.`;

/** A lane for runs whose form has these values, or for all others. */
const lane = (
  id: string,
  label: string,
  params: Readonly<Record<string, string>> | undefined,
  steps: WorkflowStep[],
): WorkflowBranch => ({
  id,
  label,
  ...(params
    ? { kind: 'when', condition: { match: 'all', rules: Object.entries(params).map(isEqual) } }
    : { kind: 'else' }),
  steps,
});

const isEqual = ([key, value]: [string, string]): ConditionRule => ({
  variable: `input.params.${key}`,
  operator: 'equals',
  value,
});

const laneStep = (
  id: string,
  order: number,
  name: string,
  type: StepType,
  overrides: Partial<WorkflowStep>,
): WorkflowStep => ({ ...appStep(order, name, type, overrides), id });

/**
 * The clone holds no other branch than this one. It lies in a folder of its own, so that the report
 * beside it gets into no later commit.
 */
const cloneStep = (id: string, branch: string): WorkflowStep =>
  laneStep(id, 1, 'Clone repository', 'REPOSITORY_CLONE', {
    timeoutSeconds: 900,
    inputs: {
      sourceMode: 'configured',
      repositories: [{ url: '{{ input.params.repositoryUrl }}', branch, primary: true }],
      outputKey: 'repositories',
      indexAll: false,
    },
  });

/** Also selects a branch that is there: later steps read which one it was. */
const branchStep = (id: string, name: string, key: string): WorkflowStep =>
  laneStep(id, 2, name, 'GIT_BRANCH', {
    inputs: {
      branch: `{{ input.params.${key} }}`,
      baseBranch: '',
      checkout: 'true',
      push: 'false',
      remote: 'origin',
    },
  });

/** The work is pushed whether or not its site could be published. */
const publishStep = (): WorkflowStep =>
  laneStep('step-3-publish', 1, 'Publish GitHub Pages', 'GITHUB_PAGES_DEPLOY', {
    timeoutSeconds: 1800,
    continueOnFailure: true,
    inputs: {
      remote: 'origin',
      targetBranch: 'gh-pages',
      buildCommand: 'auto',
      publishDir: '',
      customDomain: '',
      clean: 'true',
      noJekyll: 'true',
      commitMessage: 'deploy: publish GitHub Pages',
    },
  });
