/*
 * Runs taskSnapshots with real git in a temporary folder: shell commands build a workspace, a
 * snapshot is taken, more commands change files as an agent would, and the result is compared with
 * the earlier state. Before each test a fresh folder is tied to the task through workspaceRoot,
 * and the shell helpers work in that same folder. The id from take is the handle for restore,
 * compare and commitsSince, so it has to exist before the changes.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync } from 'node:fs';
import { devNull } from 'node:os';
import { join } from 'node:path';

import { beforeEach, expect, test, vi } from 'vitest';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { taskRepo } from '../../database/repos/task-repo';
import { taskSnapshots } from './task-snapshots';

const data = useTemporaryDatabase();
const TASK = 'TK1';
let folder: string;

beforeEach(() => {
  // Settings of the machine stay out, a user name included; COMMIT brings its own, since git
  // refuses to commit without one.
  vi.stubEnv('GIT_CONFIG_GLOBAL', devNull).stubEnv('GIT_CONFIG_SYSTEM', devNull);
  folder = mkdtempSync(join(data, 'workspace-'));
  taskRepo.create({
    id: TASK,
    name: 'Snapshots',
    workflowId: 'any',
    status: 'COMPLETED',
    workspaceRoot: folder,
  });
});

const inShell = (command: string) =>
  execFileSync('sh', ['-ec', command], { cwd: folder, encoding: 'utf8' });
/**
 * One character for each byte, so that line ends and bytes that are no UTF-8 count in a
 * comparison.
 */
const read = (path: string) => readFileSync(join(folder, path), 'latin1');

const COMMIT = 'git -c user.name=Me -c user.email=me@example.org commit -qm';

/** Every file with its contents, its rights and where it leads, but nothing of git. */
const everything = () =>
  inShell(
    `find . -name .git -prune -o -type f -printf '%p %m ' -exec md5sum {} \\; -o -type l -printf '%p %l\\n' | sort`,
  );
/**
 * With --branches the log leaves out the refs that snapshots write, which --all would list.
 */
const gitSees = () =>
  inShell(
    'for r in . api; do (cd $r; git status --porcelain; git log --format="%H %an" --branches); done',
  );

/** Unfinished work of the user in two repositories, one inside the other. */
function beginWork(): void {
  // The order matters: api is made after the outer commit, so that commit does not contain it, and
  // the hooks come last because their exit 1 would stop the commits. src/a.js ends up different in
  // HEAD, index and folder.
  inShell(`
    git init -q
    printf '*.txt text eol=crlf\\n' > .gitattributes
    printf 'local.db\\n' > .gitignore
    mkdir src; echo one > src/a.js; echo two > src/b.js; printf 'mixed\\r\\nends\\n' > notes.txt
    echo '#!/bin/sh' > run.sh; chmod +x run.sh; ln -s src/a.js link
    git add .; ${COMMIT} Start
    git init -q api; cd api; echo api > main.py; git add .; ${COMMIT} Start; cd ..
    printf '#!/bin/sh\\necho ran >> ../hooks-ran; exit 1\\n' > .git/hooks/pre-commit
    chmod +x .git/hooks/pre-commit; cp .git/hooks/pre-commit .git/hooks/reference-transaction
    echo mine >> src/a.js; git add src/a.js; echo more >> src/a.js; echo draft > new.md
    echo mine >> api/main.py; echo draft > api/new.py
    echo PASSWORD=hunter2 > .env; echo KEY=hunter2 > api/.env; echo rows > local.db
  `);
}

test('a snapshot takes nothing from the user and publishes no secret', async () => {
  beginWork();
  const before = [gitSees(), everything()];
  const files = ['src/a.js', 'api/new.py', '.env'];
  // api/new.py counts as kept because take puts "api/" before the inner repository's new.py; .env
  // is protected, so it is reported as missing.
  expect(await taskSnapshots.take(TASK, { files })).toEqual({
    success: true,
    commit: expect.stringMatching(/^[0-9a-f]{40}$/),
    missing: ['.env'],
  });
  expect([gitSees(), everything()]).toEqual(before);
  // Keeping a snapshot updates a ref, which would set off the reference-transaction hook.
  expect(existsSync(join(folder, '../hooks-ran'))).toBe(false);
  for (const repository of ['.', 'api']) {
    // The first command reads all objects, even those no ref reaches; the second adds the paths,
    // so a secret would show by content or by name.
    const kept = inShell(
      `cd ${repository}; git cat-file --batch-all-objects --batch | strings; git rev-list --all --objects`,
    );
    expect(kept).toContain('draft');
    expect(kept).not.toMatch(/hunter2| \.env/);
  }
});

test('undo brings everything back, also what was made, and can be undone itself', async () => {
  beginWork();
  const before = everything();
  const { commit = '' } = await taskSnapshots.take(TASK);
  inShell(`
    echo agent > src/a.js; rm src/b.js new.md link; chmod -x run.sh; printf 'unix\\n' > notes.txt
    mkdir -p lib/deep; echo made > lib/deep/x.js; rm .gitignore; echo 'new.md' > lib/.gitignore
    echo agent > api/main.py; rm api/new.py; echo made > api/made.py
    rm -r .git/hooks; git add -A 2>&-; ${COMMIT} 'By the agent'
    echo later >> src/a.js
  `);
  const [after, history] = [everything(), inShell('git log --format=%H')];
  const restored = await taskSnapshots.restore(TASK, commit);
  expect(restored).toMatchObject({ success: true, left: [] });
  expect(everything()).toBe(before);
  // everything() lists files and links only, so an empty folder left behind needs its own check.
  expect(existsSync(join(folder, 'lib'))).toBe(false);
  expect(inShell('git log --format=%H')).toBe(history);

  await taskSnapshots.restore(TASK, restored.before ?? '');
  expect(everything()).toBe(after);
});

test('one file can be compared and go back alone, and later commits are counted', async () => {
  beginWork();
  const { commit = '' } = await taskSnapshots.take(TASK);
  const mine = read('api/main.py');
  inShell('echo agent >> api/main.py; echo agent > src/a.js');
  // Both places, the empty one and "api/", fit this path; the longer wins, so main.py is compared
  // inside api.
  expect(await taskSnapshots.compare(TASK, commit, 'api/main.py')).toMatchObject({
    originalContent: mine,
    modifiedContent: `${mine}agent\n`,
  });
  const { changed } = await taskSnapshots.restore(TASK, commit, undefined, 'api/main.py');
  expect([changed, read('api/main.py'), read('src/a.js')]).toEqual([
    ['api/main.py'],
    mine,
    'agent\n',
  ]);

  expect(await taskSnapshots.commitsSince(TASK, commit)).toBe(0);
  // Snapshot times have whole seconds, and HEAD@{time} includes a commit of that same second. A
  // minute ahead, the commit surely counts: 1 here plus 0 in api.
  const later = new Date(Date.now() + 60_000).toISOString();
  inShell(`rm -r .git/hooks; GIT_COMMITTER_DATE=${later} ${COMMIT} Pulled --allow-empty`);
  expect(await taskSnapshots.commitsSince(TASK, commit)).toBe(1);
});

test('a folder that only holds repositories has a way back for its own files too', async () => {
  inShell(`
    git init -q web; echo web > web/a.js; echo root > compose.yml
    mkdir node_modules; echo tool > node_modules/x.js
  `);
  const { commit = '' } = await taskSnapshots.take(TASK);
  inShell('echo agent > web/a.js; echo agent > compose.yml; echo made > made.yml');
  inShell('mkdir -p src/build; echo made > src/build/rules.js');
  expect(await taskSnapshots.restore(TASK, commit)).toMatchObject({ success: true, left: [] });
  expect([read('web/a.js'), read('compose.yml')]).toEqual(['web\n', 'root\n']);
  // No .git appears: the folder's own files are kept in the data folder, as web already counts as
  // a repository.
  expect(inShell('ls -A')).toBe('compose.yml\nnode_modules\nweb\n');
});

test('a plain folder becomes a repository without commits', async () => {
  inShell('echo one > a.txt; echo PASSWORD=1 > .env');
  const { commit = '' } = await taskSnapshots.take(TASK);
  expect(inShell('git status --porcelain')).toBe('?? .gitignore\n?? a.txt\n');
  inShell('echo two > a.txt; git init -q made; echo x > made/x');
  await taskSnapshots.restore(TASK, commit);
  expect(read('a.txt')).toBe('one\n');
});

// Fifty refs dated 2099 put the new one last by date. Keeping it sets it aside first and drops the
// others from the 50th on, so 49 of them and the new one remain.
test('the latest snapshot is kept, also after the clock was set back', async () => {
  inShell(`
    git init -q; echo one > a; git add a
    export GIT_COMMITTER_DATE='2099-01-01T00:00:00Z'; ${COMMIT} Later
    for i in $(seq 50); do git update-ref refs/orvane/snapshots/$i HEAD; done
  `);
  const { commit = '' } = await taskSnapshots.take(TASK);
  inShell('echo two > a');
  expect(await taskSnapshots.restore(TASK, commit)).toMatchObject({ success: true });
  expect(read('a')).toBe('one\n');
});

test('says why there is no way back', async () => {
  inShell('mkdir .git; echo broken > .git/HEAD');
  expect(await taskSnapshots.take(TASK)).toMatchObject({
    success: false,
    error: expect.stringContaining('not a git repository'),
  });
  // This id passes the check for 40 to 64 hex digits, so the refusal does not come from its form.
  expect(await taskSnapshots.restore(TASK, 'a'.repeat(40))).toMatchObject({ success: false });
});
