/*
 * Declares, purely as data, the tools that work on the folder of a run, and looks one up by its
 * name. Each entry joins what a caller reads (a name, a description and a schema of text
 * arguments) with `runs`, which names the file operation or the step type that does the work.
 * Nothing is carried out here. The connector in workspace-connectors.ts lists this same array and
 * refuses to run its tools, since they need the workspace that a workflow step has.
 */
import {
  type TextArgumentsSchema,
  type TextArgumentsTool,
  textArgumentsSchema,
} from '#shared/connectors/text-arguments';
import type { ToolDescription } from '#shared/records/connector';
import type { StepType } from '#shared/step-types';

/**
 * The connector in workspace-connectors.ts is listed under this id. The file tools belong to it as
 * much as the Git ones, although the id speaks of Git alone.
 */
export const WORKSPACE_CONNECTOR_ID = 'orvane.git';
export const WORKSPACE_CONNECTOR_NAME = 'Workspace Files & Git';

/**
 * Each of the first four tools below takes one of these. As this is a closed union, a misspelt
 * operation in the table fails to compile.
 */
export type WorkspaceFileOperation = 'list' | 'read' | 'write' | 'search';

/** A tool that works on the folder of a run: on its files, or as a step of some other type. */
export interface WorkspaceConnectorTool extends ToolDescription, TextArgumentsTool {
  /**
   * What the tool does to its surroundings. Listing, reading, searching and inspecting are 'read'.
   * Cloning and pulling are 'write' although they only fetch from the remote, because they change
   * the folder.
   */
  readonly permission: 'read' | 'write';
  /**
   * Arguments arrive as texts, so other kinds are put into words: a flag is "true" or "false", a
   * number is written out, and several paths or URLs stand one per line.
   */
  readonly inputSchema: TextArgumentsSchema;
  /**
   * The two shapes share no tag, so code tells them apart by the key that is present: `'stepType'
   * in tool.runs` narrows to a step. For example, read-workspace-file has {
   * workspaceFileOperation: 'read' }, while pull has { stepType: 'GIT_PULL' }. Both values are
   * typed, so renaming a step type shows up here when compiling.
   */
  readonly runs:
    { readonly workspaceFileOperation: WorkspaceFileOperation } | { readonly stepType: StepType };
}

/** How a yes or no is given, where all arguments are texts. */
const YES_OR_NO = '("true" or "false")';

/**
 * Shared by the list and search tools, where the path may be left out. The default is only told
 * here, not filled in.
 */
const FOLDER = 'Workspace-relative folder. Defaults to the workspace root.';
/**
 * Shared by the read and write tools. It mentions no default, because neither can do anything
 * without a path.
 */
const FILE = 'Workspace-relative file path.';

/**
 * Names must be unique: the lookup below stops at the first match, so a second tool of the same
 * name would be listed and never found. Ranges such as 1-1000 and defaults such as origin are only
 * words in a description, so when an operation changes its limits, the wording here has to follow.
 * The texts are put together while the module loads, which is why the constants they use must
 * stand above this table.
 */
export const WORKSPACE_CONNECTOR_TOOLS: readonly WorkspaceConnectorTool[] = [
  {
    name: 'list-workspace-files',
    permission: 'read',
    runs: { workspaceFileOperation: 'list' },
    description:
      'List files and folders inside the current workflow workspace without granting access outside it.',
    inputSchema: textArgumentsSchema({
      path: FOLDER,
      recursive: `Include nested files and folders. ${YES_OR_NO}`,
      maxEntries: 'Maximum number of entries to return (1-1000).',
    }),
  },
  {
    name: 'read-workspace-file',
    permission: 'read',
    runs: { workspaceFileOperation: 'read' },
    description: 'Read a UTF-8 text file inside the current workflow workspace.',
    inputSchema: textArgumentsSchema({ path: FILE }, ['path']),
  },
  {
    name: 'write-workspace-file',
    permission: 'write',
    runs: { workspaceFileOperation: 'write' },
    description: 'Create or replace a UTF-8 text file inside the current workflow workspace.',
    inputSchema: textArgumentsSchema({ path: FILE, content: 'Complete UTF-8 file content.' }, [
      'path',
      'content',
    ]),
  },
  {
    name: 'search-workspace-files',
    permission: 'read',
    runs: { workspaceFileOperation: 'search' },
    description:
      'Search UTF-8 text files inside the current workflow workspace and return matching lines.',
    inputSchema: textArgumentsSchema(
      {
        query: 'Literal text to find.',
        path: FOLDER,
        caseSensitive: `Use case-sensitive matching. ${YES_OR_NO}`,
        maxMatches: 'Maximum number of matching lines (1-500).',
      },
      ['query'],
    ),
  },
  {
    name: 'clone-repositories',
    permission: 'write',
    runs: { stepType: 'REPOSITORY_CLONE' },
    description:
      'Clone one or more Git repositories into the workflow workspace and publish their paths for later steps.',
    inputSchema: textArgumentsSchema({
      sourceMode: 'Where the repository list comes from: trigger, configured, or variable.',
      repositoryUrl: 'A single repository URL, when sourceMode is "configured".',
      repositories: 'Several repository URLs, one per line.',
      branch: 'Branch to check out after cloning.',
      repositoryListPath:
        'Workflow path holding the repository list, for example input.params.repositories, variables.repositories, or results.repositories.',
      variableName:
        'Legacy alias for repositoryListPath. Prefer repositoryListPath for new workflows.',
      outputKey: 'Result key the cloned repository summary is published under.',
      cloneIntoWorkspaceRoot: `Clone into the workspace root instead of a subfolder. ${YES_OR_NO}`,
      indexAll: `Index every cloned repository for later code search. ${YES_OR_NO}`,
    }),
  },
  {
    name: 'pull',
    permission: 'write',
    runs: { stepType: 'GIT_PULL' },
    description: 'Fetch and integrate the latest remote changes into the workspace repository.',
    inputSchema: textArgumentsSchema({
      remote: 'Remote name. Defaults to origin.',
      branch: 'Branch to pull. Defaults to the current branch.',
      rebase: `Rebase local commits instead of merging. ${YES_OR_NO}`,
    }),
  },
  {
    name: 'inspect-repository',
    permission: 'read',
    runs: { stepType: 'GIT_INSPECT' },
    description:
      'Read repository status, history, diffs, or blame information without modifying the worktree.',
    inputSchema: textArgumentsSchema({
      operation: 'Inspection to perform: status, log, diff, or blame.',
      revision: 'Revision or base revision. Defaults to HEAD/the working tree.',
      compareTo: 'Optional second revision for a three-dot diff.',
      path: 'Optional repository-relative path; required for blame.',
      maxEntries: 'Maximum commits or blame lines (1-200).',
      maxCharacters: 'Maximum diff patch characters (1000-100000).',
    }),
  },
  {
    name: 'create-branch',
    permission: 'write',
    runs: { stepType: 'GIT_BRANCH' },
    description:
      'Create a Git branch, optionally from a base branch, check it out, and push it with upstream tracking.',
    inputSchema: textArgumentsSchema(
      {
        branch: 'Name of the branch to create.',
        baseBranch: 'Branch to create it from.',
        checkout: `Switch to the branch after creating it. ${YES_OR_NO}`,
        push: `Push the branch and set its upstream. ${YES_OR_NO}`,
        remote: 'Remote to push to. Defaults to origin.',
      },
      ['branch'],
    ),
  },
  {
    name: 'commit-and-push',
    permission: 'write',
    runs: { stepType: 'GIT_PUSH' },
    description:
      'Stage workspace changes, commit them with the configured Git author, and push to the selected remote branch.',
    inputSchema: textArgumentsSchema({
      remote: 'Remote to push to. Defaults to origin.',
      branch: 'Branch to push. Defaults to the current branch.',
      stageAll: `Stage every change rather than the listed paths. ${YES_OR_NO}`,
      commitMessage: 'Commit message.',
      paths: 'Specific paths to stage, one per line.',
    }),
  },
  {
    name: 'create-pull-request',
    permission: 'write',
    runs: { stepType: 'GIT_PULL_REQUEST' },
    description:
      'Open a pull request (GitHub) or merge request (GitLab) from the source branch into the target branch.',
    inputSchema: textArgumentsSchema(
      {
        title: 'Pull-request title.',
        body: 'Pull-request description.',
        sourceBranch: 'Source branch. Defaults to the current branch.',
        targetBranch: 'Target branch.',
        draft: `Open it as a draft. ${YES_OR_NO}`,
        remote: 'Remote used to detect the hosting provider and repository. Defaults to origin.',
        token: 'Access token. Falls back to GITHUB_TOKEN / GITLAB_TOKEN.',
      },
      ['title'],
    ),
  },
  {
    name: 'publish-github-pages',
    permission: 'write',
    runs: { stepType: 'GITHUB_PAGES_DEPLOY' },
    description:
      'Build a static site, detect its publish folder, and publish the generated files to a GitHub Pages branch.',
    inputSchema: textArgumentsSchema({
      remote: 'Remote to publish to. Defaults to origin.',
      targetBranch: 'Branch GitHub Pages serves from. Defaults to gh-pages.',
      buildCommand: 'Build command. Detected from the project when blank.',
      publishDir: 'Folder to publish. Detected from the build output when blank.',
      customDomain: 'Custom domain to write into a CNAME file.',
      clean: `Remove old files from the Pages branch before copying the new build. ${YES_OR_NO}`,
      noJekyll: `Add a .nojekyll marker to the published site. ${YES_OR_NO}`,
      commitMessage: 'Deployment commit message.',
    }),
  },
];

/**
 * Compares the whole name, case included: 'pull' gives the tool whose step type is GIT_PULL, while
 * 'Pull' gives undefined, which a caller has to handle. The result is the entry of the table
 * itself and not a copy.
 */
export const findWorkspaceConnectorTool = (name: string): WorkspaceConnectorTool | undefined =>
  WORKSPACE_CONNECTOR_TOOLS.find((tool) => tool.name === name);
