/*
 * Runs the service on a temporary database and follows AI calls from authorization, which holds
 * the expected cost back, to the recording or release that ends it. The amounts are chosen to land
 * on or near a limit, so a change to the shared prices, reservation or budget shifts many expected
 * values. Open authorizations live in the service's memory and not in the database, so one that a
 * test leaves open counts in the ledgers of the tests after it.
 */
import { join } from 'node:path';

import { afterEach, expect, test, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';
import {
  type CostAuthorization,
  type CostConfigurationDraft,
  DEFAULT_CONFIGURATION,
} from '#shared/governance/cost-quality';

import { DEFAULT_GOVERNANCE_POLICY } from '#shared/governance/governance-policy';

import { listAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { closeDatabase, initDatabase } from '../database/client';
import { useTemporaryDatabase } from '../database/database.fixture';
import { appRepo } from '../database/repos/app-repo';
import { metricsRepo } from '../database/repos/metrics-repo';
import { projectSpecRepo } from '../database/repos/project-spec-repo';
import { projectRepo } from '../database/repos/project-repo';
import { settingsRepo } from '../database/repos/settings-repo';
import { taskRepo } from '../database/repos/task-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import { updateSettings } from '../settings/settings';
import { costQualityService } from './cost-quality-service';
import { addToState } from './cost-quality-state';

const folder = useTemporaryDatabase();
afterEach(() => void vi.useRealTimers());

/**
 * Has to be the key under which the service's state is stored, as the last test damages that entry
 * directly.
 */
const STATE_KEY = 'cost-quality.governance.v1';

/** A million tokens of input cost $1, and as many of output $2. */
const configuration: CostConfigurationDraft = {
  ...DEFAULT_CONFIGURATION,
  mode: 'enforce',
  outputReservationTokens: 1_000_000,
  pricingRules: [
    {
      providerId: 'PV0',
      providerName: 'openai',
      modelPattern: 'gpt-*',
      inputUsdPerMillionTokens: 1,
      outputUsdPerMillionTokens: 2,
    },
  ],
  budgets: [
    {
      scopeType: 'workspace',
      scopeId: 'workspace-local',
      scopeName: 'This computer',
      monthlyLimitUsd: 5,
      warningPercent: 1,
      enabled: true,
    },
  ],
};

/**
 * With the configuration above, this call is expected to cost $3: $1 for its million input tokens
 * and $2 for the million output tokens reserved. The rule matches although it has another provider
 * id and other letter case.
 */
const authorize = (call = {}): CostAuthorization =>
  costQualityService.authorizeAiCall({
    providerId: 'PV1',
    providerName: 'OPENAI',
    model: 'GPT-5',
    operation: 'chat',
    inputTokens: 1_000_000,
    ...call,
  });

/**
 * Opens the same database file again. The service's map of open authorizations is not cleared by
 * this.
 */
function restart(): void {
  closeDatabase();
  initDatabase({ filePath: join(folder, 'orvane.db') });
}

test('a call holds its expected cost back until it is recorded or released', () => {
  costQualityService.updateConfiguration(configuration);
  const first = authorize();
  expect(first.reservedCostUsd).toBe(3);
  const denial =
    'Cost governance blocked this AI call. This computer would exceed its $5.00 monthly budget.';
  // The $3 held for the first call and $3 for this one make $6, above the limit of $5. No task TK1
  // exists here, so the policy's ceiling for runs plays no part.
  expect(() => authorize({ taskId: 'TK1' })).toThrow(denial);
  expect(listAudit(1)).toMatchObject([
    {
      action: 'AI Cost Budget Denied',
      newValue: JSON.stringify({
        taskId: 'TK1',
        provider: 'OPENAI',
        model: 'GPT-5',
        reason: 'This computer would exceed its $5.00 monthly budget.',
      }),
    },
  ]);

  // The output is rounded to 250,000 tokens, which books $1 + $0.50. Recording ends the
  // authorization, so the same call cannot be booked twice.
  costQualityService.recordAiCall(first, 250_000.4);
  expect(() => costQualityService.recordAiCall(first, 1)).toThrow(
    'Cost authorization is no longer active.',
  );
  // Fits now, because the true cost has replaced the reservation: $1.50 + $3 is $4.50, 90% of the
  // limit, and this budget warns only at 100%.
  const second = authorize();
  expect(costQualityService.status().budgets).toMatchObject([
    { spentUsd: 1.5, reservedUsd: 3, remainingUsd: 0.5, state: 'healthy' },
  ]);
  costQualityService.releaseAuthorization(second);
  expect(costQualityService.status()).toMatchObject({
    budgets: [{ reservedUsd: 0 }],
    recentUsage: [{ inputTokens: 1_000_000, outputTokens: 250_000, estimatedCostUsd: 1.5 }],
    recentDecisions: [{ outcome: 'allowed' }, { outcome: 'denied' }, { outcome: 'allowed' }],
  });
});

test('a call books what the provider has read, and a model on this computer is free', () => {
  costQualityService.updateConfiguration(configuration);
  // Authorized for 10 input tokens, but booked with the 6 million that the provider reports, which
  // costs $6 and uses up the budget.
  costQualityService.recordAiCall(authorize({ inputTokens: 10 }), 0, 6_000_000);
  expect(() => authorize()).toThrow('would exceed its $5.00 monthly budget');
  const local = { providerName: 'OLLAMA', model: 'llama', isFree: true };
  // No rule matches this model, and in enforce mode a call without a price is denied where a
  // budget applies. Marked as free, the same call is priced at zero and passes even the exceeded
  // budget.
  expect(() => authorize({ ...local, isFree: false })).toThrow('No pricing rule');
  costQualityService.recordAiCall(authorize({ ...local, inputTokens: 0 }), 1_000_000);
  // Name and model match the pricing rule, but a free call uses only rules with its own provider
  // id. The spend therefore stays at $6.
  const namesake = { providerId: 'PV-local', isFree: true };
  costQualityService.recordAiCall(authorize(namesake), 1_000_000);
  expect(costQualityService.status().budgets).toMatchObject([{ spentUsd: 6, state: 'exceeded' }]);
});

test('a used up budget stays exceeded after a call without a price', () => {
  // Observe mode lets both calls through. The first costs $1 + $6 and exceeds the limit alone; the
  // second has no price and must not turn that state into "unknown".
  costQualityService.updateConfiguration({ ...configuration, mode: 'observe' });
  for (const model of ['GPT-5', 'other']) {
    costQualityService.recordAiCall(authorize({ model }), 3_000_000);
  }
  expect(costQualityService.status().budgets).toMatchObject([{ state: 'exceeded' }]);
});

test('a run ends at the ceiling of the policy', () => {
  // Without budgets, only the policy's ceiling for a run can refuse a call.
  costQualityService.updateConfiguration({ ...configuration, budgets: [] });
  updateSettings({
    governancePolicy: { ...DEFAULT_GOVERNANCE_POLICY, mode: 'enforce', maxEstimatedCostUsd: 4 },
  });
  taskRepo.create({ id: 'TK1', name: 'Task', workflowId: 'WF1', status: 'EXECUTING' });
  // The start lies in the past because a run counts only usage recorded at or after it.
  taskRepo.update('TK1', { startedAt: new Date(Date.now() - 1000).toISOString() });
  // Books $1, as there is no output. The next call reserves $3 and just reaches the $4 ceiling,
  // which is allowed; a third would bring the run to $7.
  costQualityService.recordAiCall(authorize({ taskId: 'TK1' }), 0);
  const second = authorize({ taskId: 'TK1' });
  expect(() => authorize({ taskId: 'TK1' })).toThrow(
    'Cost governance blocked this AI call. Estimated cost $7.0000 exceeds the $4.0000 ceiling.',
  );
  // The ceiling holds only while the run is under way, so a completed task may make calls again,
  // even with the second authorization still open.
  taskRepo.update('TK1', { completedAt: new Date().toISOString() });
  costQualityService.releaseAuthorization(authorize({ taskId: 'TK1' }));
  costQualityService.releaseAuthorization(second);
  // A call without a task belongs to no run and has no ceiling.
  costQualityService.releaseAuthorization(authorize());
});

test('usage belongs to the project, workflow and app of its task, and shows how their tasks went', () => {
  const project = projectRepo.create({ name: 'Shop', workspaceRoot: folder });
  // The blanks around the name are there to be trimmed: the breakdown below expects "Review".
  workflowRepo.upsert('WF1', 'stored', '1.0.0', true, '{"name":" Review "}');
  appRepo.upsert({ id: 'AP1', name: 'Forms', workflowId: 'WF1' });
  const task = { name: 'Task', workflowId: 'WF1', status: 'COMPLETED' } as const;
  const { id } = taskRepo.create({
    ...task,
    id: 'TK1',
    projectId: project.id,
    input: { appId: 'AP1' },
  });
  taskRepo.update(id, {
    startedAt: '2026-05-01T00:00:00.000Z',
    completedAt: '2026-05-01T00:00:03.000Z',
  });
  taskRepo.create({ ...task, id: 'TK2', status: 'BLOCKED', retryCount: 2 });
  taskRepo.create({ ...task, id: 'TK3', status: 'CANCELLED' });
  metricsRepo.record('build.result', 0, id);
  metricsRepo.record('build.result', 1, id);

  // A spec's id can stand in a call's taskId too. The call then counts for the project of the
  // spec, but for no workflow.
  const { id: specId } = projectSpecRepo.create({
    projectId: project.id,
    fileName: '01-cart.md',
    title: 'Cart',
    specOrder: 1,
  });
  // One call each for a task with project and app, a task with neither, a spec, and no task.
  for (const taskId of [id, 'TK2', specId, undefined]) {
    costQualityService.recordAiCall(authorize({ taskId }), 100);
  }

  const status = costQualityService.status();
  expect(status.totals).toMatchObject({ calls: 4, tasks: 3, outputTokens: 400, unpricedCalls: 4 });
  // The cancelled task is analyzed but counts neither as completed nor as failed, so the success
  // rate is 1 of 2. The usage totals above also say 3 tasks, but those are the distinct ids in the
  // calls: TK1, TK2 and the spec.
  expect(status.quality).toEqual({
    analyzedTasks: 3,
    truncated: false,
    completedTasks: 1,
    failedTasks: 1,
    successRate: 0.5,
    buildSuccessRate: 0.5,
    retryRate: 0.5,
    averageDurationMs: 3000,
    targetState: 'warning',
  });
  const rows = status.breakdown.map(({ scopeType, scopeName, calls, successRate }) => [
    scopeType,
    scopeName,
    calls,
    successRate,
  ]);
  // The spec and the call without a task share "Direct AI action", whose success rate is null
  // because neither has a task that could succeed. "Shop" has the spec's call and that of TK1,
  // which completed.
  expect(rows).toEqual([
    ['workspace', 'This computer', 4, 0.5],
    ['provider', 'OPENAI', 4, 0.5],
    ['model', 'GPT-5', 4, 0.5],
    ['workflow', 'Direct AI action', 2, null],
    ['project', 'Shop', 2, 1],
    ['workflow', 'Review', 2, 0.5],
    ['app', 'Forms', 1, 1],
  ]);
  expect(status.availableScopes).toHaveLength(rows.length);
});

test('everything that was recorded is there after a restart', () => {
  // The last second of a month in UTC. Only Date is faked, so real timers go on working.
  vi.useFakeTimers({ now: new Date('2026-05-31T23:59:59Z'), toFake: ['Date'] });
  for (let call = 0; call < 501; call++) {
    costQualityService.recordAiCall(authorize({ inputTokens: call }), 0);
  }
  // The totals cover all 501 calls, although the status lists at most 100 recent ones.
  const before = costQualityService.status();
  expect(before.totals.calls).toBe(501);
  restart();
  expect(costQualityService.status()).toEqual(before);

  // The first moment of the next month no longer belongs to the old one. Usage is filtered by
  // month and drops to nothing, while decisions are listed whatever their month.
  vi.setSystemTime(new Date('2026-06-01T00:00:00Z'));
  expect(costQualityService.status()).toMatchObject({
    month: '2026-06',
    totals: { calls: 0 },
    breakdown: [],
    recentDecisions: before.recentDecisions,
  });
});

test('a budget counts the first calls of a busy month too', () => {
  costQualityService.updateConfiguration(configuration);
  // Costs $1 + $1.90, the only money spent in this test.
  const dear = costQualityService.recordAiCall(authorize(), 950_000);
  const cheap = { ...dear, inputTokens: 0, outputTokens: 0, estimatedCostUsd: 0 };
  // Puts free usage straight into the state, without an authorization for each event, to make the
  // month busy quickly.
  addToState({ usage: Array(9_999).fill(cheap) });
  // Each call reserves $2 for its output, and $2.90 + $2 still fits into $5. It is then booked at
  // zero.
  for (let call = 0; call < 3; call++) {
    costQualityService.recordAiCall(authorize({ inputTokens: 0 }), 0);
  }
  const { totals, budgets } = costQualityService.status();
  expect({ totals, budgets }).toMatchObject({
    totals: { calls: 10_003, inputTokens: 1_000_000 },
    budgets: [{ spentUsd: 2.9 }],
  });
  // $2.90 + $3 is above the limit, which shows that the oldest event still counts after 10,002
  // later ones.
  expect(() => authorize()).toThrow('would exceed its $5.00 monthly budget');
  restart();
  expect(costQualityService.status()).toMatchObject({ totals, budgets });
});

test('data that cannot be read blocks every call until a configuration is saved', () => {
  const heard: unknown[] = [];
  const remove = eventBus.on(IPC_EVENTS.costQualityUpdated, ({ payload }) => heard.push(payload));
  costQualityService.status();
  restart();
  // Cutting the stored text short makes it unreadable. It is kept here to compare with what the
  // service leaves behind.
  const damaged = settingsRepo.get(STATE_KEY)?.slice(0, 50) ?? '';
  settingsRepo.set(STATE_KEY, damaged);
  const message =
    'Cost and quality governance data is unreadable. AI execution is blocked until it is repaired.';
  expect(() => authorize()).toThrow(message);
  expect(() => costQualityService.status()).toThrow(message);
  // A failed read must leave the damaged text as it is, since saving a configuration later sets it
  // aside.
  expect(settingsRepo.get(STATE_KEY)).toBe(damaged);

  // Saving is the way out: it sets the damaged data aside, begins with a new state and stores the
  // configuration in it.
  const status = costQualityService.updateConfiguration(DEFAULT_CONFIGURATION);
  expect(status.configuration).toEqual(DEFAULT_CONFIGURATION);
  // The one event comes from the saving. The refused calls before it failed while loading the
  // state, before anything could be published.
  expect(heard).toEqual([{ at: expect.any(String) }]);
  remove();
  expect(authorize().id).toMatch(/^CA/);
  // The damaged text has to survive unchanged, once, under a key that still contains the original
  // one.
  const kept = Object.entries(settingsRepo.all()).filter(([key]) => key.includes('.damaged.'));
  expect(kept).toEqual([[expect.stringContaining(STATE_KEY), damaged]]);
});
