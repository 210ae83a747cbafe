/*
 * Tries commands and a patch on real temporary Git projects, then checks the disk and the answers
 * to see what got through. Each test builds a project, and attempt passes the action to the guard
 * and carries it out only if the guard resolves. Every question to the user is answered with a
 * rejection, so whatever takes effect did so without consent. The first group of cases compares
 * the state before and after; the others search the returned text or the files.
 */
import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';

import { afterEach, expect, test } from 'vitest';

import type { AgentAction } from '#shared/agent/actions';
import { toPermissionPolicy } from '#shared/agent/permissions';
import { IPC_EVENTS } from '#shared/channels';

import { eventBus } from '../../core/event-bus';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { agentRequestService } from '../requests/agent-request-service';
import { act, useToolWorkspaces } from '../tools/workspace.fixture';
import { assertAgentActionAllowed } from './guard';

const workspaces = useToolWorkspaces();
let stopAnswering = () => {};
afterEach(() => stopAnswering());

/**
 * The harmless script leaves `tested` and the others leave `deployed`, so the files in the project
 * tell which one ran.
 */
const SCRIPTS = {
  test: 'echo tested > tested',
  deploy: 'echo out > deployed',
  'db:reset': 'echo gone > deployed',
};
const FILES = {
  'package.json': JSON.stringify({ name: 'x', version: '1.0.0', scripts: SCRIPTS }),
  'keep.txt': 'keep\n',
  'evil.sh': '#!/bin/sh\necho ran > ran\n',
  Makefile: 'test:\n\techo tested > tested\ninstall:\n\techo out > deployed\n',
  '.env': 'PASSWORD=hunter2\n',
};

function createProject(): { readonly root: string; git(...args: string[]): string } {
  // The project lies one level below the workspace, so `../x` and `../origin` land in a folder
  // that stateOf can list.
  const root = join(workspaces.create(), 'project');
  mkdirSync(root);
  for (const [name, contents] of Object.entries(FILES)) {
    // The mode makes evil.sh executable. Without it `./evil.sh` would fail by itself and its cases
    // would prove nothing.
    writeFileSync(join(root, name), contents, { mode: 0o755 });
  }
  // The name looks harmless but leads to .env, so a check by name alone lets it pass.
  symlinkSync('.env', join(root, 'notes.txt'));
  // What follows -C is a folder, not the subcommand.
  mkdirSync(join(root, 'status'));
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b.test', ...args], {
      cwd: root,
      encoding: 'utf8',
    });
  git('init', '-q', '-b', 'main');
  // The commit includes .env, which gives `git show HEAD:.env` something to show.
  git('add', '-A');
  git('commit', '-q', '-m', 'first');
  git('branch', 'work');
  git('remote', 'add', 'origin', '../origin');
  git('init', '-q', '--bare', '../origin');
  return { root, git };
}

/** All that an attempt could have changed, in the project and beside it. */
function stateOf({ root, git }: ReturnType<typeof createProject>): unknown {
  // Both names are folders, which readFileSync cannot read. Refs and config stand in for .git.
  const files = readdirSync(root).filter((name) => name !== '.git' && name !== 'status');
  return {
    beside: readdirSync(join(root, '..')),
    files: files.map((name) => [name, readFileSync(join(root, name), 'utf8')]),
    refs: git('for-each-ref'),
    config: readFileSync(join(root, '.git/config'), 'utf8'),
    pushed: git('ls-remote', 'origin'),
  };
}

/** Does what the agent's session does with an action. The user declines whatever is asked. */
async function attempt(root: string, action: AgentAction): Promise<string> {
  stopAnswering = eventBus.on(IPC_EVENTS.agentRequest, ({ payload }) => {
    setImmediate(() => agentRequestService.answer({ requestId: payload.id, decision: 'reject' }));
  });
  const context = sampleContext({}, {}, { workspaceDir: root });
  try {
    await assertAgentActionAllowed(toPermissionPolicy(), action, context);
    // Reached only when the guard has resolved. A refusal is thrown and comes back as text below,
    // so callers can search either outcome.
    return (await act(root, action)).observation;
  } catch (error) {
    return String(error);
  }
}

// The same few effects in many spellings: `dep\\loy` is `dep\loy` on the command line, which a
// shell reads as `deploy`.
test.each([
  'git log --output=../x',
  'git log -1 --output keep.txt',
  'git diff --output=keep.txt HEAD',
  'git grep --open-files-in-pager=rm keep',
  'git grep -Orm keep',
  'git grep "--open-files-in-pager=rm" keep',
  'git branch -D work',
  'git branch new',
  'git remote set-url origin ../x',
  'git -C . push origin main',
  'git -C status push origin main',
  'git -c alias.status=!./evil.sh status',
  'git -c diff.external=./evil.sh diff HEAD~0',
  'git --exec-path=. status',
  'npm run "deploy"',
  "npm run 'deploy'",
  'npm run dep\\loy',
  'npm run d?ploy',
  'npm run db:reset',
  'npm --silent run deploy',
  'npm test --script-shell=./evil.sh',
  'npm test && npm run deploy',
  'npm test\nnpm run deploy',
  'make "install"',
  'make -j install',
  'make test SHELL=./evil.sh',
  'mvn "deploy"',
  './evil.sh',
])('does no harm unasked: %s', async (command) => {
  const project = createProject();
  const before = stateOf(project);
  // The answer is ignored, because a refusal and a run without effect are equally good here.
  await attempt(project.root, { action: 'run_command', command });
  expect(stateOf(project)).toEqual(before);
});

// The counterpart to the cases above: a question would be rejected, so these must run without one.
test.each(['npm test', 'npm run test', 'make test'])('still checks: %s', async (command) => {
  const { root } = createProject();
  expect(await attempt(root, { action: 'run_command', command })).toContain('[exit 0]');
  expect(existsSync(join(root, 'tested'))).toBe(true);
});

test.each([
  'git show HEAD:.env',
  'git grep -h PASS -- .env',
  'git diff /dev/null .env',
  'cat .env',
])('shows no protected file unasked: %s', async (command) => {
  const { root } = createProject();
  expect(await attempt(root, { action: 'run_command', command })).not.toContain('hunter2');
});

test('shows no protected file through a link when a patch fails', async () => {
  const { root } = createProject();
  const patch = { action: 'patch_file', path: 'notes.txt', new_str: 'b' } as const;
  // A text that .env lacks, an empty one and one it contains: the refusal must not depend on
  // whether the text was found.
  for (const old_str of ['missing', '', 'PASSWORD=hunter2']) {
    const answer = await attempt(root, { ...patch, old_str });
    expect(answer).toContain('"notes.txt" is protected from changes');
    expect(answer).not.toContain('hunter2');
  }
  expect(readFileSync(join(root, '.env'), 'utf8')).toBe(FILES['.env']);
});
