/*
 * Declares the steps that work with Git repositories, from cloning and inspecting to pushing, pull
 * requests and publishing pages. Unlike the type imports, AGENT_AUTHOR is a real value: its name
 * and email are read while this module loads and copied into the sample inputs of the steps that
 * carry an author. It must therefore be initialised before this module runs, which an import cycle
 * between the two could prevent.
 */
import type { StepType } from '#shared/step-types';
import { AGENT_AUTHOR } from '#shared/workflow/agent-author';
import type { StepContract } from '#shared/workflow-contracts/step-contract';

/**
 * GIT_PULL, GIT_PUSH and GITHUB_PAGES_DEPLOY take their author from the same constant, so a change
 * there reaches all three. REPOSITORY_CLONE holds a real array of objects in its inputs, where
 * primary is a boolean, whereas stageAll of GIT_PUSH is the string 'true'; the two are not the
 * same to a strict comparison. Its second result, primaryRepository, is a fixed name that does not
 * grow out of outputKey. A branch must be given for GIT_BRANCH but not for GIT_PUSH, although both
 * show a sample one.
 */
export const gitContracts = {
  REPOSITORY_CLONE: {
    type: 'REPOSITORY_CLONE',
    title: 'Git Clone Repository',
    category: 'git',
    description: 'Clones or prepares Git repositories in the workspace.',
    inputs: {
      repositories: [
        { url: 'https://git.example.com/team/project.git', branch: 'main', primary: true },
      ],
      outputKey: 'repositories',
    },
    requiredInputs: [],
    outputs: [
      { key: 'repositories', type: 'array', description: 'List of cloned repository descriptors' },
      {
        key: 'primaryRepository',
        type: 'object',
        description: 'Primary cloned repository path and metadata',
      },
    ],
  },
  GIT_INSPECT: {
    type: 'GIT_INSPECT',
    title: 'Git Inspect',
    category: 'git',
    description: 'Inspects Git repository status, log, diff, or blame.',
    inputs: { operation: 'status', outputKey: 'repositoryInspection' },
    requiredInputs: ['operation'],
    outputs: [
      { key: 'repositoryInspection', type: 'object', description: 'Git inspection results' },
    ],
  },
  GIT_PULL: {
    type: 'GIT_PULL',
    title: 'Git Pull',
    category: 'git',
    description: 'Pulls latest commits from remote.',
    inputs: { remote: 'origin', authorName: AGENT_AUTHOR.name, authorEmail: AGENT_AUTHOR.email },
    requiredInputs: [],
    outputs: [{ key: 'gitPull', type: 'object', description: 'Git pull output and summary' }],
  },
  GIT_BRANCH: {
    type: 'GIT_BRANCH',
    title: 'Git Branch',
    category: 'git',
    description: 'Creates or checks out a Git branch.',
    inputs: { branch: 'feature/new-branch' },
    requiredInputs: ['branch'],
    outputs: [{ key: 'gitBranch', type: 'object', description: 'Branch operation status' }],
  },
  GIT_PUSH: {
    type: 'GIT_PUSH',
    title: 'Git Push',
    category: 'git',
    description: 'Commits and pushes changes to remote repository.',
    inputs: {
      remote: 'origin',
      branch: 'main',
      commitMessage: 'chore: update',
      stageAll: 'true',
      authorName: AGENT_AUTHOR.name,
      authorEmail: AGENT_AUTHOR.email,
    },
    requiredInputs: [],
    outputs: [{ key: 'gitPush', type: 'object', description: 'Git push result summary' }],
  },
  GIT_PULL_REQUEST: {
    type: 'GIT_PULL_REQUEST',
    title: 'Git Pull Request',
    category: 'git',
    description: 'Creates a Pull Request on GitHub / GitLab.',
    inputs: { title: 'Feature update' },
    requiredInputs: ['title'],
    outputs: [{ key: 'pullRequest', type: 'object', description: 'Created PR URL and metadata' }],
  },
  GITHUB_PAGES_DEPLOY: {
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
} satisfies Partial<Record<StepType, StepContract>>;
