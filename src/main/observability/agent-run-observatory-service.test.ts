/*
 * Runs the agent run observatory against a temporary database and checks what comes back after
 * storing. The tests go through the service's public methods, so clean-up of values, redaction,
 * event limits, pruning and the model statistics are exercised together with the SQL behind them.
 * Most runs come from one helper that gives them the same task scope.
 */
import { expect, it } from 'vitest';

import { useTemporaryDatabase } from '../database/database.fixture';
import { secretsRepo } from '../database/repos/secrets-repo';
import { agentRunObservatoryService as observatory } from './agent-run-observatory-service';

useTemporaryDatabase();

const start = (more: object = {}) =>
  observatory.startRun({ scopeType: 'task', scopeId: 'TK1', ...more });

it('keeps what happened, in order, with its cost', () => {
  const runId = start({ metadata: { workflowId: 'WF1' } });
  observatory.updateRunContext(runId, { provider: 'OPENAI', model: 'm' });
  observatory.event({ runId, category: 'model', name: 'Turn\n1', inputTokens: 7, outputTokens: 2 });
  // Each value here needs repair: the blank name becomes "Unnamed event", -5 tokens count as 0,
  // and 1.9 ms is cut to 1. The run's total therefore stays at 7 input tokens.
  observatory.event({ runId, category: 'tool', name: ' ', inputTokens: -5, durationMs: 1.9 });
  observatory.finishRun(runId, 'completed');
  // The run has already ended, so neither this second end nor the context update after it may
  // change anything.
  observatory.finishRun(runId, 'failed', { category: 'unknown', message: 'too late' });
  observatory.updateRunContext(runId, { model: 'too late' });

  expect(observatory.detail(runId)).toMatchObject({
    status: 'completed',
    model: 'm',
    inputTokens: 7,
    outputTokens: 2,
    eventCount: 2,
    failureMessage: null,
    events: [{ name: 'Turn 1' }, { name: 'Unnamed event', durationMs: 1, attributes: {} }],
  });
  // A limit of 0 is raised to 1, so the run is still listed.
  expect(observatory.listScope('task', 'TK1', 0)).toHaveLength(1);
  expect(observatory.detail('gone')).toBeNull();
});

it('stores no secret', () => {
  secretsRepo.set('DEPLOY_KEY', 'hunter22');
  const runId = start();
  // Covers each way a value is handled. Sensitive key names lose their value, and a known secret
  // is found both by its value and by its name in an assignment, whatever the case. '42' becomes a
  // number, but '007' stays text because converting it would lose the zeros. Content is passed
  // too, yet is missing from the result, since capturing is off by default.
  const { attributes } = observatory.event({
    runId,
    category: 'tool',
    name: 'call',
    attributes: {
      'x-api-key': 'a',
      refresh_token: 'b',
      note: 'deploy_key: other, Authorization: Bearer a.b-c and hunter22',
      nested: { list: [1] },
      count: '42',
      build: '007',
      done: 'true',
      none: '',
    },
    content: 'hunter22',
  });
  expect(attributes).toEqual({
    'x-api-key': '[redacted]',
    refresh_token: '[redacted]',
    note: 'DEPLOY_KEY=[redacted], Authorization: Bearer [redacted] and [redacted]',
    nested: '{"list":[1]}',
    count: 42,
    build: '007',
    done: true,
    none: null,
  });
  observatory.finishRun(runId, 'failed', { category: 'unknown', message: 'no hunter22' });
  expect(observatory.detail(runId)?.failureMessage).toBe('no [redacted]');
});

it('shows captured content to its owner, and to nobody who helps', () => {
  observatory.updateSettings({ captureContent: true });
  const runId = start({ projectId: 'PJ1' });
  const { attributes } = observatory.event({
    runId,
    category: 'file',
    name: 'read',
    content: 'text',
  });
  expect(attributes).toEqual({ capturedContent: 'text' });
  // The same event that showed its content above must come out of the bundle without it.
  const bundle = JSON.parse(observatory.supportBundle('PJ1'));
  expect(bundle.runs[0].events[0].attributes).toEqual({});
});

it('says once that a run has no more room', () => {
  // One spec would give 1000 + 160 = 1160 events, which is below the base, so the limit is 5000.
  const runId = start({ metadata: { specCount: 1 } });
  const event = (name: string) => observatory.event({ runId, category: 'tool', name });
  for (let index = 0; index < 5000; index++) event('x');
  // The 5000 events before it fill the run. This one is replaced by the notice, and the next one
  // gets the same stored notice back, which leaves 5001 rows.
  const last = event('one too many');
  expect(last).toMatchObject({ name: 'Trace event limit reached', attributes: { limit: 5000 } });
  expect(event('and another')).toEqual(last);
  expect(observatory.detail(runId)?.eventCount).toBe(5001);
});

it('makes room for new runs', () => {
  // 10 is the lowest value the settings accept for maxRuns.
  observatory.updateSettings({ maxRuns: 10 });
  const first = start();
  observatory.event({ runId: first, category: 'tool', name: 'x' });
  // Makes eleven runs in all. They may share a millisecond, so it takes the row order to tell that
  // the first is the oldest.
  for (let index = 0; index < 10; index++) start();
  expect(observatory.detail(first)).toBeNull();
  expect(observatory.listScope('task', 'TK1')).toHaveLength(10);
});

it('blames a model only for its own failures', () => {
  const end = (status: 'completed' | 'failed', category?: 'step_limit' | 'policy_denial') =>
    observatory.finishRun(
      start({ model: 'm' }),
      status,
      category && { category, message: `for ${category}` },
    );
  end('completed');
  end('failed', 'step_limit');
  end('failed', 'policy_denial');
  start({ model: 'still running' });
  // Both failures count as failed, but only the step limit is held against the model. Its message
  // is reported although the policy denial came later, and the model still running has no entry.
  expect(observatory.modelBuildHistory()).toEqual([
    {
      model: 'm',
      completed: 1,
      failed: 2,
      modelFailures: 1,
      lastFailureMessage: 'for step_limit',
      lastRunAt: expect.any(String),
    },
  ]);
});
