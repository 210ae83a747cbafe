/*
 * Runs the handler of the coding step against a model server that answers from a script, with
 * worker programs and a temporary database. The helper `code` queues the actions of the model,
 * runs the step once and returns results, log lines and failure together. The tests then compare
 * what the step published, how it failed, and which turns and permissions it announced. Server and
 * folder are shared by the whole file, so the script is emptied before each test.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';

import { messageOf, NonRetryableError } from '#shared/errors';
import { sampleStep } from '#shared/workflow/samples';

import {
  startModelServer,
  type ModelServer,
} from '../../../../tests/peers/model-server/model-server';
import { providerAt } from '../../../../tests/peers/model-server/provider';
import { setAgenticPolicyForProvider } from '../../policy/stored-policies';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { handler } from './agentic-coding';

const folder = useTemporaryDatabase();
useWorkerPrograms(folder, { ai: './ai/entry.ts', scan: './scan/entry.ts' });

let server: ModelServer;
beforeAll(async () => void (server = await startModelServer()));
afterAll(() => server.stop());
// Replies that a test did not use up would otherwise answer the first requests of the next one.
beforeEach(() => void (server.script.length = 0));

/** Runs the step in a workspace with a repository, while the model writes one file and finishes. */
async function code(
  inputs: Record<string, unknown>,
  input: unknown = {},
  more: readonly object[] = [],
) {
  const workspaceDir = join(folder, 'workspace');
  mkdirSync(join(workspaceDir, 'repo/.git'), { recursive: true });
  // Random contents make sure that a second call in the same folder still changes the file.
  const write = { action: 'write_file', path: 'a.txt', contents: `${Math.random()}` };
  const finish = { action: 'finish', summary: 'Wrote a.txt' };
  server.script.push(...[write, ...more, finish, finish].map((action) => JSON.stringify(action)));
  // The count starts at 2, so a total of 3 proves that the step adds its edits and does not
  // overwrite the count.
  const sample = sampleContext({ totalEdits: 2 }, { prompt: 'The prompt' });
  const context = {
    ...sample,
    workspaceDir,
    providers: [providerAt(server, 'OPENAI_COMPATIBLE')],
    task: { ...sample.task, input },
  };
  const step = sampleStep('Code', 'AGENTIC_CODING', inputs, { outputs: { resultKey: 'review' } });
  // The error becomes a value, so a test can look at the log lines of a failed run too.
  const failure: unknown = await Promise.resolve(handler.execute(step, context)).catch(
    (error: unknown) => error,
  );
  return { results: context.bag.results, lines: sample.lines, failure };
}

test('works in the repository, and publishes what was done', async () => {
  // With an empty goal the step falls back to the prompt of the run, which the request below must
  // contain.
  const { results, lines } = await code({ goal: '', model: 'other' });
  expect(results).toMatchObject({
    review: 'Wrote a.txt\n\nThe agent ran no check.',
    totalEdits: 3,
  });
  const request = server.calls.at(-1)?.chat;
  expect(request?.model).toBe('other');
  expect(request?.messages[1]?.text).toContain('# Current Request (authoritative)\nThe prompt\n');
  expect(lines).toContain('info: Using model override: other');
  expect(lines.join('\n')).toMatch(/resolved to repository: .*repo\n/);
  expect(lines.at(-1)).toBe('info: Agentic coding complete — 1 file change(s) over 2 step(s).');
});

test('tells what was done when a check stays red', async () => {
  // Permits the command `exit 3`, which has to run so that its exit code can be reported.
  setAgenticPolicyForProvider('PV-OPENAI_COMPATIBLE', { commandPolicy: 'any' });
  const check = { action: 'run_command', command: 'exit 3' };
  // Three turns are just enough for the write, the check and one finish. This failure is not
  // final, so the step may be tried again.
  const { failure, lines } = await code({ goal: 'Write', maxIterations: 3 }, {}, [check]);
  expect(messageOf(failure)).toContain('its most recent command exited with code 3: exit 3');
  expect(failure).not.toBeInstanceOf(NonRetryableError);
  expect(lines.join('\n')).toContain('What the agent says it has done -- Wrote a.txt');
  const finish = { action: 'finish', summary: 'Done' };
  // Here the model has turns left and keeps finishing over the red check, which makes the failure
  // final.
  const insisting = await code({ goal: 'Write' }, {}, [check, finish, finish, finish]);
  expect(insisting.failure).toBeInstanceOf(NonRetryableError);
});

// 100 is cut to the maximum of 60, while 0 and a text that is no number fall back to the default
// of 20.
test.each([
  ['100', 60],
  ['0', 20],
  ['abc', 20],
  ['3', 3],
])('takes %j as its number of turns', async (maxIterations, turns) => {
  const { lines } = await code({ goal: 'Write', maxIterations });
  expect(lines.join('\n')).toContain(`Turn 1/${turns}:`);
});

test('never lets the agent do more than the step, its agent and the task allow', async () => {
  const permissions = async (inputs: Record<string, unknown>, input?: unknown) => {
    const { lines } = await code({ goal: 'Write', ...inputs }, input);
    return lines.find((line) => line.includes('Permissions:'))?.replace(/.*Permissions: /, '');
  };
  // The step asks for `readOnly` and the task for `review`, and the stricter of the two holds.
  expect(await permissions({ approvalMode: 'readOnly' }, { approvalMode: 'review' })).toBe(
    'readOnly, tools: all, commands: safe',
  );
  // The stored policy of the provider allows no commands, so the wish of the step for `any` has no
  // effect. Its narrower choice of tools does count.
  setAgenticPolicyForProvider('PV-OPENAI_COMPATIBLE', { commandPolicy: 'none' });
  expect(await permissions({ commandPolicy: 'any', allowedTools: 'readOnly' })).toBe(
    'auto, tools: readOnly, commands: none',
  );
});
