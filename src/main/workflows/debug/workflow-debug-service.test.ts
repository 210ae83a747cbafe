/*
 * Tries out single workflow steps through `workflowDebugService` on top of a temporary database.
 * Fixtures saved under the id `sample` are what `preview` picks up for the shared `workflow`, so
 * the two ids have to agree. `setScript` puts a function in place of a step's real work, keyed by
 * step id, which shows whether the step ran and with what context. Recorded runs are written
 * straight into the task tables and read back through `history` and `capture`.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { expect, it, vi } from 'vitest';

import type { JsonRecord } from '#shared/workflow/json-value';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';
import type { StepContext } from '#shared/workflow/step-context';

import { getAppPaths } from '../../core/paths';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { secretsRepo } from '../../database/repos/secrets-repo';
import { settingsRepo } from '../../database/repos/settings-repo';
import { taskRepo } from '../../database/repos/task-repo';
import { taskStepRepo } from '../../database/repos/task-step-repo';
import { setScript } from '../../engine/executor/scripted-handlers.fixture';
import { workflowDebugService } from './workflow-debug-service';

const folder = useTemporaryDatabase();

const set = (id: string) => sampleStep(id, 'VARIABLE_SET', { key: id, value: '1' });
/**
 * One step of each sort that the tests need: `inner` sits in a loop body and so does not come
 * before `last`, `fetch` reaches outside, and `last` has a limit of one second for the test of
 * time.
 */
const workflow = sampleWorkflow([
  set('first'),
  sampleStep('each', 'LOOP_STEPS', { source: 'input.params.cities' }, { loopBody: [set('inner')] }),
  sampleStep('fetch', 'HTTP_REQUEST', { url: 'https://a.test' }),
  { ...set('last'), timeoutSeconds: 1 },
]);
const { list, save, clear, preview, history, capture } = workflowDebugService;

/** An object with so many levels below it. */
const nested = (levels: number): JsonRecord =>
  levels === 1 ? { end: 1 } : { next: nested(levels - 1) };

it('keeps fixtures encrypted until the last one is cleared', () => {
  save('sample', 'first', { input: nested(16), pinnedOutput: { first: 2 } });
  const second = save('sample', 'last', { results: { first: 'private' } });
  expect(list('sample')).toMatchObject({ first: { input: nested(16), results: {} }, last: second });
  expect(settingsRepo.get('workflow.debug.v1.sample')).not.toContain('private');
  // The calls run from left to right and build on each other: nothing is kept for `fetch`, then
  // `first` goes, and the call without a step id finds only `last`.
  expect([clear('sample', 'fetch'), clear('sample', 'first'), clear('sample')]).toEqual([
    { cleared: 0 },
    { cleared: 1 },
    { cleared: 1 },
  ]);
  expect(settingsRepo.get('workflow.debug.v1.sample')).toBeUndefined();
});

// `JSON.parse` makes `__proto__` an own key, which an object literal would not do. The last case
// has 131,072 letters of two bytes each in UTF-8, which is 262,144 bytes before quotes and key are
// added, so a limit that counted characters would let it pass.
it.each<[refusal: string, input: unknown]>([
  ['Debug input must be a JSON object.', []],
  ['Debug input exceeds the maximum nesting depth of 16.', nested(17)],
  ['Debug input contains a non-finite number.', { a: [Infinity] }],
  ['Debug input contains the unsafe key "__proto__".', JSON.parse('{"a":{"__proto__":1}}')],
  ['the encrypted local limit is 262144 bytes.', { a: 'é'.repeat(131_072) }],
])('refuses a fixture with "%s" and keeps the others', (refusal, input) => {
  const kept = save('sample', 'first', {});
  expect(() => save('sample', 'last', { input })).toThrow(refusal);
  expect(list('sample')).toEqual({ first: kept });
});

it('lets go of fixtures that can no longer be read', () => {
  save('sample', 'first', {});
  settingsRepo.set('workflow.debug.v1.sample', 'of another key');
  expect(() => list('sample')).toThrow('can no longer be read');
  // The count is 0 although one fixture was saved. The entry goes all the same, or the next `list`
  // would throw again.
  expect(clear('sample')).toEqual({ cleared: 0 });
  expect(list('sample')).toEqual({});
});

it('runs a step that reaches outside only when the user allowed it, and then once', async () => {
  const sent = vi.fn<() => void>();
  setScript({ fetch: sent });
  save('sample', 'fetch', { pinnedOutput: { httpResponse: 1 } });
  // An HTTP request is neither safe to try nor a step with lanes, so `previewStep` stops before
  // `runStep` and shows the pinned output instead.
  expect(await preview(workflow, 'fetch')).toMatchObject({
    mode: 'pinned',
    status: 'blocked',
    outputs: { httpResponse: 1 },
  });
  expect(sent).not.toHaveBeenCalled();
  expect(await preview(workflow, 'fetch', {}, true)).toMatchObject({ status: 'succeeded' });
  expect(sent).toHaveBeenCalledOnce();
});

it('lets no data send a live step into a folder that the user never chose', async () => {
  const worked = vi.fn<(context: StepContext) => void>();
  setScript({ fetch: worked });
  const input = { workspaceDir: '/etc' };
  // Live execution is allowed here, so the refusal comes from the folder alone and not from the
  // block on steps that reach outside.
  expect(await preview(workflow, 'fetch', { input }, true)).toMatchObject({
    status: 'failed',
    error: expect.stringContaining('you never opened that folder'),
  });
  expect(worked).not.toHaveBeenCalled();
  const workspaceDir = join(getAppPaths().workspaces, 'mine');
  await preview(workflow, 'fetch', { input: { workspaceDir } }, true);
  expect(worked.mock.lastCall?.[0]).toMatchObject({ workspaceDir });
});

it('leaves nothing of an isolated step behind, wherever it is told to write', async () => {
  let file = '';
  setScript({
    last({ workspaceDir }) {
      file = join(workspaceDir, 'report.html');
      writeFileSync(file, 'x');
    },
  });
  const input = { workspaceDir: folder };
  expect(await preview(workflow, 'last', { input })).toMatchObject({ status: 'succeeded' });
  // Proves that the handler ran; otherwise the check on `folder` at the end would hold for
  // nothing.
  expect(file).toMatch(/report\.html$/);
  expect(existsSync(join(file, '..'))).toBe(false);
  expect(existsSync(join(folder, 'report.html'))).toBe(false);
});

it('gives the step what those before it are taken to give, and tells what it changed', async () => {
  secretsRepo.set('pin', 'hunter2', 'sample');
  // `previewStep` lays the pinned outputs of earlier steps over the results, so Rome replaces the
  // Oslo of the context below.
  save('sample', 'first', { pinnedOutput: { city: 'Rome' } });
  // A step in a loop body does not count as earlier than `last`, so this city must not win.
  save('sample', 'inner', { pinnedOutput: { city: 'of another round' } });
  setScript({
    last({ bag, log }) {
      const { results, input } = bag;
      results.greeting = `${input.params.word} ${results.city} hunter2`;
      log.info('Bearer abc123');
      throw new Error('hunter2 is wrong');
    },
  });
  const context = { input: { word: 'Hello' }, results: { city: 'Oslo', kept: [1] } };
  // The stored secret is masked in outputs, error and logs alike, while the bearer token, which is
  // not stored here, is masked by its form. What the step had set before it threw is still
  // reported.
  expect(await preview(workflow, 'last', context)).toMatchObject({
    mode: 'executed',
    status: 'failed',
    outputs: { greeting: 'Hello Rome [redacted]' },
    error: '[redacted] is wrong',
    logs: [
      'DEBUG isolated execution started for last (VARIABLE_SET).',
      'INFO Bearer [REDACTED]',
      'ERROR [redacted] is wrong',
    ],
  });
});

it('names the branch that a run would take, and why a step cannot run', async () => {
  const lane = (label: string, kind: 'when' | 'else', value = '') => ({
    id: label,
    label,
    kind,
    steps: [set(label)],
    ...(kind === 'when' && {
      condition: {
        match: 'all' as const,
        rules: [{ variable: 'input.params.city', operator: 'equals' as const, value }],
      },
    }),
  });
  const steps = [
    sampleStep(
      'choice',
      'SWITCH',
      {},
      { branches: [lane('south', 'when', 'Rome'), lane('north', 'else')] },
    ),
    sampleStep(
      'try',
      'ERROR_HANDLER',
      {},
      { branches: [lane('first', 'when'), lane('rescue', 'else')] },
    ),
    sampleStep('think', 'AI_TRANSFORM', { prompt: 'x' }),
  ];
  const current = sampleWorkflow(steps);
  const tried = async (id: string, city = '') =>
    (await preview(current, id, { input: { city } })).logs.join('\n');
  // Rome meets the rule of `south`; Oslo does not, which leaves the `else` lane.
  expect(await tried('choice', 'Rome')).toContain('A run takes the branch "south"');
  expect(await tried('choice', 'Oslo')).toContain('A run takes the branch "north"');
  expect(await tried('try')).toContain('goes on with "rescue" when a step in it fails');
  // Obstacles are looked for before the step is run, and `previewStep` returns them as an `ERROR`
  // line in the logs.
  expect(await tried('think')).toContain('It needs an AI agent');
});

it('ends a step when its own time is over', async () => {
  // The timer rejects as soon as the signal aborts, so the step ends after its one second and not
  // after sixty.
  setScript({ last: ({ signal }) => delay(60_000, null, { signal }) });
  expect(await preview(workflow, 'last')).toMatchObject({
    status: 'failed',
    error: 'Step "last" timed out after 1s',
  });
});

it('captures the last attempt of exactly this step, without credentials', () => {
  const run = (id: string, names: readonly string[]) => {
    const input = { city: 'Rome', apiKey: 'x', url: 'https://a.test/?key=abc&page=2' };
    taskRepo.create({
      id,
      name: id,
      workflowId: 'sample',
      status: 'COMPLETED',
      prompt: 'Go',
      input,
    });
    names.forEach((name, index) => {
      const record = taskStepRepo.create(id, name, 'VARIABLE_SET', index, 1);
      taskStepRepo.update(record.id, { status: 'SUCCEEDED', stepOutputs: `{"from":"${name}"}` });
    });
  };
  run('TK1', ['first', 'not the first']);
  run('TK2', ['not the first']);
  run('TK3', ['first', 'each [1/2] › first']);
  // The newest run comes first. TK2 is left out although the name of its record ends in the same
  // word.
  expect(history(workflow, 'first').map(({ taskId }) => taskId)).toEqual(['TK3', 'TK1']);
  // Two records of TK3 belong to `first`, and the later one, from the loop round, wins. In the URL
  // only the value of `key` is masked, and the task's prompt arrives as `message`.
  expect(capture(workflow, 'first', 'TK3')).toMatchObject({
    input: {
      city: 'Rome',
      apiKey: '[REDACTED]',
      url: 'https://a.test/?key=[REDACTED]&page=2',
      message: 'Go',
    },
    results: {},
    pinnedOutput: { from: 'each [1/2] › first' },
  });
  // What earlier steps had given comes along, so that the step can be run again.
  run('TK4', ['first', 'last']);
  expect(capture(workflow, 'last', 'TK4')).toMatchObject({
    results: { from: 'first' },
    pinnedOutput: { from: 'last' },
  });
  expect(() => capture(workflow, 'first', 'TK2')).toThrow('has no recorded data');
  // TK1 was recorded for `sample`, so a workflow with another id may not read it.
  expect(() => capture({ ...workflow, id: 'other' }, 'first', 'TK1')).toThrow('does not belong');
  expect(() => history(workflow, 'gone')).toThrow('Workflow step not found: gone');
});
