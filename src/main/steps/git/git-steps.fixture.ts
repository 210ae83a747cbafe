/*
 * Gives git tests a server with a login, an empty workspace and helpers to run steps and shell
 * commands. Calling useGitRun registers hooks that fill one shared run object before each test and
 * stop its server afterwards. The helpers read that object when they are called, so they work on
 * the server and workspace of the current test.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { devNull } from 'node:os';
import { dirname, join } from 'node:path';

import { afterEach, beforeEach, vi } from 'vitest';

import type { StepType } from '#shared/step-types';
import type { JsonRecord } from '#shared/workflow/json-value';
import { sampleStep } from '#shared/workflow/samples';

import { type GitServer, startGitServer } from '../../../../tests/peers/git-server';
import { getAppPaths } from '../../core/paths';
import { getStepHandler } from '../handlers';
import { type SampleContext, sampleContext } from '../../step-kit/step-context.fixture';

export const LOGIN = { username: 'octo', token: 'correct-horse' };

/** A git server and a run with a workspace, new for every test of a file. */
export function useGitRun() {
  // Server and context stay undefined until beforeEach has run. Read them inside a test; a copy
  // taken while the file loads would hold undefined.
  const run = {
    server: undefined as unknown as GitServer,
    context: undefined as unknown as SampleContext,
    /** Runs a step of that run, and answers what it published. */
    async step(type: StepType, inputs: JsonRecord = {}): Promise<JsonRecord> {
      const handler = await getStepHandler(type);
      await handler.execute(sampleStep('step', type, inputs), run.context);
      return run.context.bag.results;
    },
    clone: (more: JsonRecord = {}) =>
      run.step('REPOSITORY_CLONE', { repositoryUrl: run.server.repository, ...LOGIN, ...more }),
    write(path: string, text: string): void {
      const file = join(run.context.workspaceDir, path);
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(file, text);
    },
    /** What a command says in a folder, such as that of the repository on the server. */
    shell: (folder: string, command: string) =>
      execFileSync('sh', ['-c', command], { cwd: folder, encoding: 'utf8' }),
    /** A commit of somebody else on the server. */
    commitThere(branch: string, file: string): void {
      // This second clone lies beside the workspace, so the steps don't see it, and later calls in
      // the same test use it again.
      const theirs = join(run.context.workspaceDir, '../theirs');
      if (!existsSync(theirs)) run.shell(run.server.folder, `git clone -q . ${theirs}`);
      // The branch is checked out, or created from whatever that clone has checked out. A pull
      // fails while the server lacks the branch, and "|| true" lets the commit go ahead anyway.
      run.shell(
        theirs,
        `git fetch -q && (git checkout -q ${branch} -- || git checkout -qb ${branch}) &&
         git pull -q origin ${branch} || true; echo theirs >"${file}" && git add . &&
         git -c user.name=T -c user.email=t@example.org commit -qm "${file}" &&
         git push -q origin ${branch}`,
      );
    },
  };
  beforeEach(async () => {
    run.server = await startGitServer(LOGIN);
    // Keeps the global git settings of whoever runs the tests, such as a name or a rebase default,
    // out of the results.
    vi.stubEnv('GIT_CONFIG_GLOBAL', devNull);
    const { workspaces } = getAppPaths();
    mkdirSync(workspaces, { recursive: true });
    const workspaceDir = join(mkdtempSync(join(workspaces, 'run-')), 'workspace');
    mkdirSync(workspaceDir);
    run.context = sampleContext({}, {}, { workspaceDir });
  });
  afterEach(() => run.server.stop());
  return run;
}
