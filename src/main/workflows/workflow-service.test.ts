/*
 * Drives the workflow service against a temporary database, from saving and versioning to calls
 * between workflows, deletion and runs. Most cases store a few small workflows through the service
 * and then check what a further save, call or removal is allowed to do. Where a state is needed
 * that the service itself would refuse, the repository is written to directly. The helpers below
 * use the id as the name, which lets the expected messages be read as ids.
 */
import { expect, it, vi } from 'vitest';

import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';
import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { useTemporaryDatabase } from '../database/database.fixture';
import { appRepo } from '../database/repos/app-repo';
import { appTemplateRepo } from '../database/repos/app-template-repo';
import { scheduleRepo } from '../database/repos/schedule-repo';
import { taskRepo } from '../database/repos/task-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import * as receipts from '../records/installation-receipts';
import { nextWorkflowCopyName } from './copy-name';
import { workflowService } from './workflow-service';

useTemporaryDatabase();

const delay = sampleStep('wait', 'DELAY', { seconds: 1 });

const create = (id: string, steps: WorkflowStep[] = [delay], more?: Partial<WorkflowDefinition>) =>
  workflowService.create(sampleWorkflow(steps, { id, name: id, ...more }));

/**
 * The version is pinned to 1.0.0 unless given, and extra inputs such as the mappings are spread in
 * last.
 */
const call = (workflowId: string, inputs = {}, workflowVersion = '1.0.0') =>
  sampleStep(`call ${workflowId}`, 'SUB_WORKFLOW', { workflowId, workflowVersion, ...inputs });

it('raises the version of a save once, and never that of a restore', () => {
  // An id of blanks counts as none, so a generated one takes its place.
  const { id } = workflowService.create({ ...sampleWorkflow([delay]), id: '   ' });
  expect(id).toMatch(/^WF\d{12}$/);
  // Sends back what is stored, version included, so an unchanged version number is what a plain
  // save looks like.
  const save = (change: Partial<WorkflowDefinition> = {}) =>
    workflowService.update(id, { ...workflowService.get(id), ...change }).workflowVersion;
  // The saves run from left to right. The third brings a version that differs from the stored
  // 1.0.2, so 2.0.0 is kept as given; the fourth repeats the stored number and is raised to 2.0.1.
  expect([save(), save(), save({ workflowVersion: '2.0.0' }), save()]).toEqual([
    '1.0.1',
    '1.0.2',
    '2.0.0',
    '2.0.1',
  ]);
  const first = workflowService.history(id).findLast(({ version }) => version === '1.0.1');
  const restored = workflowService.restoreVersion(id, first?.id ?? '');
  // The workflow now stands at 1.0.1 again, while 1.0.2 and 2.0.1 remain in its history. The next
  // save would reach 1.0.2, finds it taken and moves on to 1.0.3.
  expect(restored.workflowVersion).toBe('1.0.1');
  expect(workflowService.semanticVersion(id, '1.0.1')).toEqual(restored);
  expect(workflowService.semanticVersion(id, '2.0.1')?.workflowVersion).toBe('2.0.1');
  expect(workflowService.semanticVersion(id, '3.0.0')).toBeNull();
  // Who has pinned 1.0.2 goes on with what it was.
  expect(save()).toBe('1.0.3');
});

it('opens a stored workflow that is too large to be checked, and stores it only once it is smaller', () => {
  const steps = Array.from({ length: 5001 }, (_, index) => ({ ...delay, id: `wait${index}` }));
  const large = sampleWorkflow(steps, { id: 'WF1' });
  // Written past the service, which would refuse this many steps, as the first save below shows.
  workflowRepo.upsert('WF1', 'Large', '1.0.0', true, JSON.stringify(large));
  const opened = workflowService.get('WF1');
  expect(opened).toEqual(large);
  const save = (count: number) =>
    workflowService.update('WF1', { ...large, steps: large.steps.slice(0, count) }).steps.length;
  expect(() => save(5001)).toThrow('Workflow validation failed');
  // The same definition cut to two steps passes, so an oversized workflow can still be repaired by
  // editing it.
  expect(save(2)).toBe(2);
});

it('keeps the stored workflow when a save is refused', () => {
  const stored = create('WF1');
  expect(() => workflowService.update('WF1', { ...stored, steps: [] })).toThrow(
    'Workflow validation failed',
  );
  const disabled = appTemplateRepo.upsert({ id: 'AT1', name: 'Letter', enabled: false });
  // The template id sits in the variables and not in a step, and the reference is found there as
  // well.
  const rendering = (templateId: string) => ({ ...stored, variables: { templateId } });
  expect(() => workflowService.update('WF1', rendering('AT9'))).toThrow(
    'Workflow references missing template(s): AT9.',
  );
  expect(() => workflowService.update('WF1', rendering(disabled.id))).toThrow(
    'Workflow references disabled template(s): AT1.',
  );
  // The receipt is replaced for one call only, so the lookups after that save see the real one
  // again.
  vi.spyOn(receipts, 'installationReceiptForResource').mockReturnValueOnce({
    allowFork: false,
    updateBlocked: false,
  });
  expect(() => workflowService.update('WF1', stored)).toThrow('editing disabled by its publisher');
  expect(workflowService.get('WF1')).toEqual(stored);
  // The single entry comes from the creation: none of the refused saves left a version behind.
  expect(workflowService.history('WF1')).toHaveLength(1);
  // An update does not create: an unknown id fails even with a valid definition.
  expect(() => workflowService.update('WF9', stored)).toThrow('Workflow not found: WF9');
});

// An existing suffix is continued, not repeated: "Invoices Copy 2" goes back to "Invoices", and
// with Copy and Copy 2 taken the result is Copy 3. A lower-case "copy" is recognised too and comes
// back capitalised.
it.each<[source: string, existing: string[], copy: string]>([
  ['Report', ['Report'], 'Report Copy'],
  ['report copy', ['report copy'], 'report Copy 2'],
  ['Invoices Copy 2', ['Invoices Copy', 'Invoices Copy 2'], 'Invoices Copy 3'],
  [' ', [], 'Untitled Workflow Copy'],
])('names a copy of "%s" beside %j "%s"', (source, existing, copy) => {
  expect(nextWorkflowCopyName(source, existing)).toBe(copy);
});

/**
 * One required input and one optional output are enough for the mapping faults below: "town" and
 * "sum" are not declared, and leaving out "city" breaks the requirement.
 */
const contract = {
  inputs: [{ key: 'city', type: 'any' as const, required: true, description: '' }],
  outputs: [{ key: 'report', type: 'any' as const, required: false, description: '' }],
};

// Each call has one fault only. The last gives its input mapping as JSON text, which is
// understood, so that just the output is left to complain about.
it.each<[fault: string, step: WorkflowStep]>([
  ['references missing workflow "WF9".', call('WF9')],
  ['references disabled workflow "off".', call('off')],
  ['pins unavailable version 4.0.0 of "callee".', call('callee', {}, '4.0.0')],
  ['maps unknown input(s): town.', call('callee', { inputMapping: { city: 1, town: 2 } })],
  ['is missing required input mapping(s): city.', call('callee')],
  [
    'maps unknown output(s): sum.',
    call('callee', { inputMapping: '{"city":1}', outputMapping: { a: 'results.sum' } }),
  ],
])('refuses a call that %s', (fault, step) => {
  create('off', [delay], { enabled: false });
  create('callee', [delay], { contract });
  expect(() => create('caller', [step])).toThrow(`Sub-workflow step "${step.name}" ${fault}`);
  // The same call inside a loop body has to be refused as well, which shows that nested steps are
  // searched.
  const inLoop = sampleStep(
    'each',
    'LOOP_STEPS',
    { source: 'input.params.cities' },
    { loopBody: [step] },
  );
  expect(() => create('caller', [inLoop])).toThrow(fault);
});

it('refuses calls in a circle and more than eight workflows in a row, however many meet', () => {
  create('WF1');
  // Each level calls the one below twenty times, so WF8 reaches WF1 by 20 to the power of 7, or
  // 1.28 billion, paths. A check that walked every path would not finish in reasonable time.
  for (let level = 2; level <= 8; level++) {
    const calls = Array.from({ length: 20 }, (_, index) => ({
      ...call(`WF${level - 1}`, { outputKey: `out${index}` }),
      id: `call${index}`,
    }));
    create(`WF${level}`, calls);
  }
  // WF8 already heads a row of eight, so one more caller makes nine.
  expect(() => create('WF9', [call('WF8')])).toThrow('exceeds the maximum depth of 8.');
  // WF3 calls WF2 and WF2 calls WF1, so this new version of WF1 would close the circle.
  expect(() => create('WF1', [call('WF3')])).toThrow(
    'Sub-workflow cycle detected: WF1 -> WF3 -> WF2 -> WF1.',
  );
  // Nothing named "self" is stored yet, so the circle has to be seen in the definition that is
  // being saved.
  expect(() => create('self', [call('self')])).toThrow('self -> self.');
});

it('keeps a workflow that something still runs', () => {
  create('WF1');
  create('caller', [call('WF1')]);
  // The blank names leave the message nothing to list, which is why it says "3 apps" without
  // brackets.
  for (const id of ['AP1', 'AP2', 'AP3']) appRepo.upsert({ id, name: ' ', workflowId: 'WF1' });
  for (const name of ['A', 'B', 'C', 'D']) {
    scheduleRepo.create({
      id: name,
      name,
      workflowId: 'WF1',
      scheduleType: 'DAILY',
      cronExpression: '0 9 * * *',
      timezone: 'UTC',
      enabled: true,
    });
  }
  // Three apps, four schedules and one calling workflow make eight.
  expect(workflowService.usage('WF1')).toMatchObject({
    total: 8,
    workflows: [{ id: 'caller', kind: 'workflow', detail: 'Reusable call pinned by v1.0.0' }],
  });
  // Up to three names are written out, here D, C and B, and the fourth schedule becomes "1 more".
  expect(() => workflowService.remove('WF1')).toThrow(
    'This workflow is used by 3 apps and 4 schedules (D, C, B and 1 more) and 1 calling workflow (caller). Remove or reassign those references before deleting it.',
  );
  // Nobody calls the caller, so it can go.
  workflowService.remove('caller');
  expect(workflowService.get('caller')).toBeNull();
});

it('keeps a workflow that is called from a loop alone, and says how the call stands', () => {
  create('callee', [delay], { contract: { inputs: [], outputs: [] } });
  const source = 'input.params.cities';
  const each = sampleStep('each', 'LOOP_STEPS', { source }, { loopBody: [call('callee')] });
  const caller = create('caller', [each]);
  // Asks again with the same caller, so a change in the answer comes from the callee alone.
  const upgrades = () => workflowService.componentUpgrades(caller);
  expect(upgrades()).toMatchObject([{ stepId: 'call callee', status: 'current' }]);
  expect(() => workflowService.remove('callee')).toThrow('1 calling workflow (caller)');

  // The new contract requires "city", which the pinned call does not map. The save also raises the
  // callee to 1.0.1, while the call stays at 1.0.0.
  workflowService.update('callee', { ...workflowService.get('callee'), contract });
  expect(upgrades()).toMatchObject([
    { status: 'breaking', pinnedVersion: '1.0.0', latestVersion: '1.0.1' },
  ]);
  // Removed through the repository, because the service refuses as long as the loop calls it.
  workflowRepo.remove('callee');
  expect(upgrades()).toMatchObject([
    { status: 'missing', workflowName: 'callee', latestVersion: '' },
  ]);
});

it('has a default workflow from the first call on, as the user left it until it is reset', () => {
  expect(workflowService.list()).toEqual([]);
  const installed = workflowService.ensureDefault();
  // The edit is an ordinary save and raises the version to 1.0.1, which the lookup after the reset
  // relies on.
  const edited = workflowService.update(DEFAULT_WORKFLOW_ID, { ...installed, name: 'Mine' });
  expect(workflowService.ensureDefault()).toEqual(edited);
  // A reset replaces the current definition and its number, but the user's edit can still be found
  // as 1.0.1.
  expect(workflowService.resetDefault()).toMatchObject({ workflowVersion: '1.0.0' });
  expect(workflowService.ensureDefault().name).toBe(installed.name);
  expect(workflowService.semanticVersion(DEFAULT_WORKFLOW_ID, '1.0.1')).toEqual(edited);
  expect(() => workflowService.remove(DEFAULT_WORKFLOW_ID)).toThrow('cannot be deleted');
});

it('lists the runs of a workflow within limits', () => {
  create('WF1');
  for (const id of ['TK1', 'TK2']) {
    taskRepo.create({ id, name: id, workflowId: 'WF1', status: 'COMPLETED' });
  }
  // A limit of 0 is raised to one run, and the newer TK2 comes first. The statistics below still
  // count both.
  expect(workflowService.runs('WF1', 0).map(({ id }) => id)).toEqual(['TK2']);
  expect(workflowService.runStats()).toMatchObject([{ workflowId: 'WF1', runCount: 2 }]);
});
