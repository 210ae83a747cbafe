/*
 * Drives the quality gate service from detection to stored evidence, against real folders and a
 * temporary database. Each test writes a small project to disk, registers it and calls the service
 * through the helpers bound to that project. The detection cases compare the gates found with an
 * exact list, and the others follow one project while its files, its review or its abort signal
 * change. The two tests that run gates start real npm scripts, so they need Node and npm on the
 * machine.
 */
import { renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { toPermissionPolicy } from '#shared/agent/permissions';
import { IPC_EVENTS } from '#shared/channels';
import type { StepContext } from '#shared/workflow/step-context';

import { isCommandPermitted } from '../../agents/tools/commands/policy-checked-command';
import { eventBus } from '../../core/event-bus';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { projectRepo } from '../../database/repos/project-repo';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { ProjectQualityGateError } from '../build-errors';
import { projectQualityGateService } from './project-quality-gate-service';
import { projectFolder, sampleGate } from './quality.fixture';

/**
 * All tests put their projects under this one folder; `projectFolder` gives each a subfolder of
 * its own, so their files do not mix.
 */
const folder = useTemporaryDatabase();
useWorkerPrograms(folder, { scan: './scan/entry.ts' });

/**
 * Writes the files first, as the project record needs the path of their folder. The returned
 * functions look at the disk anew on each call, so a test may change files in between.
 */
function createProject(files: Readonly<Record<string, string>>) {
  const workspaceRoot = projectFolder(folder, files);
  const { id: projectId } = projectRepo.create({ name: 'Shop', workspaceRoot });
  return {
    projectId,
    workspaceRoot,
    resolve: () => projectQualityGateService.resolve(projectId, workspaceRoot),
    // One string for each gate, such as `. pnpm test (spec)`: module folder, command, stage.
    commands: async () =>
      (await projectQualityGateService.resolve(projectId, workspaceRoot)).gates.map(
        ({ moduleRoot, command, stage }) => `${moduleRoot} ${command} (${stage})`,
      ),
    // `more` comes last and so overrides the sample context; the tests use it to pass an abort
    // signal.
    run: (more: Partial<StepContext> = {}) =>
      projectQualityGateService.run({
        projectId,
        workspaceRoot,
        stage: 'project',
        ctx: sampleContext({}, {}, { workspaceDir: workspaceRoot, ...more }),
        policy: toPermissionPolicy(),
      }),
  };
}

/**
 * `more` is spread last, so it can add fields such as `dependencies` or replace the ones before
 * it.
 */
const packageJson = (scripts: Readonly<Record<string, string>>, more: object = {}): string =>
  JSON.stringify({ name: 'shop', version: '1.0.0', scripts, ...more });

// Each row holds a name, the files to write and the gates expected, in order. Many files are empty
// because their names alone are enough to be found. A "!" after a path makes the file executable:
// `mvnw!` leads to `./mvnw`, while the plain `mvnw` in the wrapper row is passed over for `mvn`.
// In the depth row a module five folders down is found and one six down is not. `web/test_data.py`
// is named like a test but defines none, so `web` gets no pytest gate.
test.each([
  [
    'React with pnpm',
    {
      'package.json': packageJson(
        { test: 'vitest', build: 'vite build', dev: 'vite' },
        { dependencies: { react: '19' } },
      ),
      'pnpm-lock.yaml': '',
      'tsconfig.json': '{}',
      'node_modules/x/package.json': '{}',
    },
    ['. pnpm test (spec)', '. pnpm build (integration)', '. npx --no-install tsc --noEmit (spec)'],
  ],
  [
    'scripts that Bun would take for its own commands',
    { 'package.json': packageJson({ build: 'node build.js' }), 'bun.lock': '' },
    ['. bun run build (integration)'],
  ],
  [
    'the test that npm init leaves to be written',
    { 'package.json': packageJson({ test: 'echo "Error: no test specified" && exit 1' }) },
    [],
  ],
  [
    'a Maven parent that builds its modules',
    {
      'pom.xml': '',
      'a/pom.xml': '',
      'b/pom.xml': '',
      'mvnw!': '',
      '.mvn/wrapper/maven-wrapper.properties': '',
    },
    ['. ./mvnw -B -q test-compile (spec)', '. ./mvnw -B test (integration)'],
  ],
  [
    'a wrapper around the module; another that cannot run',
    {
      'server/build.gradle': '',
      'gradlew!': '',
      'gradle/wrapper/gradle-wrapper.properties': '',
      'tools/pom.xml': '',
      mvnw: '',
    },
    [
      'server ../gradlew --console=plain -q testClasses (spec)',
      'server ../gradlew --console=plain test (integration)',
      'tools mvn -B -q test-compile (spec)',
      'tools mvn -B test (integration)',
    ],
  ],
  [
    'what is not too deep',
    { 'a/b/c/d/e/go.mod': '', 'a/b/c/d/e/f/go.mod': '' },
    ['a/b/c/d/e go vet ./... (spec)', 'a/b/c/d/e go test ./... (integration)'],
  ],
  [
    'Python with its tests beside the code',
    {
      'requirements.txt': '',
      'test_app.py': 'def test_total():',
      'lib/requirements.txt': '',
      'lib/test/cart_test.py': 'def test',
      'web/requirements.txt': '',
      'web/test_data.py': 'A = 1',
    },
    [
      expect.stringMatching(/^lib python3 -m compileall/),
      'lib python3 -m pytest (integration)',
      expect.stringMatching(/^\. python3 -m compileall/),
      '. python3 -m pytest (integration)',
      expect.stringMatching(/^web python3 -m compileall/),
    ],
  ],
  [
    'everything else',
    {
      'App.sln': '',
      'Cargo.toml': '',
      'OpenAPI.yaml': '',
      'alembic.ini': '',
      'compose.yml': '',
      'drizzle.config.ts': '',
      'prisma/schema.prisma': '',
      'pyproject.toml': '',
      'requirements.txt': '',
      'tests/test_a.py': '',
      'other/docker-compose.test.yml': '',
    },
    [
      '. dotnet build --nologo -v q (spec)',
      '. dotnet test --nologo (integration)',
      '. cargo check --all-targets --quiet (spec)',
      '. cargo test (integration)',
      '. npx --no-install @stoplight/spectral-cli lint OpenAPI.yaml (spec)',
      '. alembic check (spec)',
      '. docker compose config -q (project)',
      '. npx --no-install drizzle-kit check (spec)',
      'prisma npx --no-install prisma validate (spec)',
      expect.stringMatching(/^\. python3 -m compileall .* \(spec\)$/),
      '. python3 -m pytest (integration)',
    ],
  ],
])('finds the gates of %s', async (_name, files, expected) => {
  const project = createProject(files);
  expect(await project.commands()).toEqual(expected);
  const { gates } = await project.resolve();
  // Detection must not propose a command that the default policy would refuse, since such a gate
  // could never pass. Comparing the refused gates with an empty list shows the offending ones when
  // the test fails.
  const refused = gates.filter(({ command }) => !isCommandPermitted(toPermissionPolicy(), command));
  expect(refused).toEqual([]);
});

test('a review holds until the files ask for other gates', async () => {
  const project = createProject({ 'pyproject.toml': '' });
  const { projectId, workspaceRoot, resolve } = project;
  const first = await resolve();
  // Resolving twice without touching the files must give the same fingerprint, as a changed one
  // would discard a review.
  expect(first).toMatchObject({ reviewedAt: null, fingerprint: (await resolve()).fingerprint });
  const unsafe = { gates: [sampleGate({ command: 'npm test; rm x' })] };
  await expect(projectQualityGateService.review(projectId, workspaceRoot, unsafe)).rejects.toThrow(
    'Unsafe quality gate command: npm test; rm x',
  );
  // Only the overrides are patched here, yet the review also marks the detected gate as
  // `configured`.
  const specOverrides = { s: [sampleGate({ command: 'npm test' })] };
  await projectQualityGateService.review(projectId, workspaceRoot, { specOverrides });
  const reviewed = await resolve();
  expect(reviewed).toMatchObject({
    reviewedAt: expect.any(String),
    gates: [{ source: 'configured' }],
  });
  // With the folder gone, detection has nothing to look at; the stored profile has to come back
  // unchanged instead of being replaced by an empty one.
  renameSync(workspaceRoot, `${workspaceRoot}.away`);
  expect(await resolve()).toEqual(reviewed);
  renameSync(`${workspaceRoot}.away`, workspaceRoot);
  // A Go module changes the fingerprint, so the review lapses and the gates are detected afresh.
  // The overrides for single specs are carried over from the stored profile.
  writeFileSync(join(workspaceRoot, 'go.mod'), '');
  expect(await resolve()).toMatchObject({
    reviewedAt: null,
    stacks: ['go', 'python'],
    specOverrides: { s: [{ command: 'npm test', source: 'spec_override' }] },
  });
});

test('runs every gate of a project, and forgets the failures of gates that are gone', async () => {
  const project = createProject({
    'package.json': packageJson({
      lint: 'node -e "process.exit(3)"',
      // It looks like a server, but only one that is told about CI comes to an end.
      test: 'node test.js',
    }),
    'test.js': `console.log('Listening on http://localhost:5173/'); if (!process.env.CI) setInterval(() => {}, 1000);`,
  });
  const { projectId, workspaceRoot } = project;
  // Turns the rejection into a value to examine. Should the run succeed, its result lands here and
  // fails the `instanceof` check.
  const error: unknown = await project.run().catch((failure: unknown) => failure);
  expect(error).toBeInstanceOf(ProjectQualityGateError);
  // The lint gate fails first and the test gate still runs, so one failure does not end the run.
  expect(error).toMatchObject({
    message: expect.stringContaining('• Node lint (`npm run lint`, exit 3)'),
    result: {
      status: 'failed',
      evidence: [
        { status: 'failed', failureClass: 'implementation', exitCode: 3 },
        { status: 'passed', failureClass: 'none', exitCode: 0 },
      ],
    },
  });
  expect(projectQualityGateService.hasBlockingProjectFailure(projectId)).toBe(true);
  // With a limit of 1 only the newest row returns, which is that of the gate run last.
  expect(projectQualityGateService.listEvidence(projectId, 1)).toMatchObject([
    { gate: { label: 'Node test' } },
  ]);
  // Without the lint script the next run resolves and stores a profile that lacks this gate. The
  // old failure stays in the evidence but no longer blocks, because only gates of the stored
  // profile count.
  writeFileSync(join(workspaceRoot, 'package.json'), packageJson({ test: 'node test.js' }));
  expect(await project.run()).toMatchObject({ status: 'passed', mandatoryPassed: true });
  expect(projectQualityGateService.hasBlockingProjectFailure(projectId)).toBe(false);
});

test('a build that is stopped starts no more gates, and passes none', async () => {
  const stop = new AbortController();
  // The first script sleeps long enough to be stopped midway; the second must never start.
  const project = createProject({
    'package.json': packageJson({ lint: 'sleep 60', test: 'touch started' }),
  });
  // Aborts as soon as the lint command reports its start, so the signal arrives while a gate is
  // running.
  const forget = eventBus.on(IPC_EVENTS.agentActivity, ({ payload }) => {
    if (payload.type === 'command_start' && payload.command.includes('lint')) stop.abort();
  });
  // One piece of evidence, for the gate that was cut off, shows that the second gate was not
  // begun.
  await expect(project.run({ signal: stop.signal })).rejects.toMatchObject({
    result: { status: 'cancelled', evidence: [{ status: 'cancelled' }] },
  });
  // Removes the listener, so that it does not outlive this test on the shared bus.
  forget();
  // The signal is already aborted, so no gate starts. An empty list of evidence must count as
  // cancelled here, not as passed.
  await expect(project.run({ signal: stop.signal })).rejects.toMatchObject({
    result: { status: 'cancelled', evidence: [] },
  });
});
