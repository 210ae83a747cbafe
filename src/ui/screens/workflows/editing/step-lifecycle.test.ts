/*
 * Checks how adding, retyping, copying, moving and deleting steps reshape a workflow, and how
 * result names are kept apart meanwhile. Small definitions are built from partial steps, changed
 * through Immer's produce, and compared with what comes out. Since produce hands back the very
 * same object when nothing was written, toBe(before) or toBe(after) proves that an edit was
 * refused or had nothing left to do. The definition that goes in stays as it was, so one can serve
 * several edits.
 */
import { produce } from 'immer';
import { describe, expect, it } from 'vitest';

import type { StepType } from '#shared/step-types';
import type { WorkflowBranch, WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';
import { allSteps } from '#shared/workflow/step-tree';
import { validateWorkflow } from '#shared/workflow/workflow-schema';

import { ADDABLE_STEP_TYPES, stepMeta } from '../step-catalog/step-catalog';
import { ensureUniqueOutputContracts, resultKeyPlace } from './result-keys';
import {
  addStep,
  applyPreset,
  canPlaceStepAt,
  deleteStep,
  duplicateStep,
  moveStep,
  setStepType,
  stepImpactWarnings,
} from './step-lifecycle';
import type { StepListAddress } from './step-lists';

/**
 * The one kind of address for which canPlaceStepAt compares dependencies; within lanes and loops
 * it allows any index.
 */
const TOP: StepListAddress = { of: 'workflow' };

type Given = Partial<WorkflowStep> & { readonly type: StepType };

/** Steps are called after their ids. */
const workflow = (...steps: readonly Given[]): WorkflowDefinition =>
  sampleWorkflow(steps.map((step, index) => sampleStep(`s${index + 1}`, step.type, {}, step)));

/**
 * One entry for each step, with nested steps included, and undefined for a type that has no single
 * place for a result name, such as CONDITION.
 */
const keysOf = (definition: WorkflowDefinition) =>
  allSteps(definition.steps).map(({ type, ...step }) => {
    const place = resultKeyPlace(type);
    return place && step[place.in][place.key];
  });

/** What an edit makes of a definition that nobody may write into. */
const edited = (before: WorkflowDefinition, change: (draft: WorkflowDefinition) => unknown) =>
  produce(before, (draft) => void change(draft));

/**
 * All steps are added within one edit, each at the end, so a later one already sees the names and
 * keys of those before it.
 */
const added = (...types: readonly StepType[]) =>
  edited(workflow(), (draft) => {
    for (const [index, type] of types.entries()) addStep(draft, type, index, TOP);
  });

describe('a new step', () => {
  it('lacks nothing but what its editor marks as required', () => {
    const isFaulty = (type: StepType) => !validateWorkflow(added(type)).valid;
    const asksForMore = (type: StepType) =>
      stepMeta(type).inputs?.some(
        ({ key, required }) => required && !added(type).steps[0]?.inputs[key],
      );
    // Types that fail validation as soon as they are added. Those with an empty required input are
    // then filtered out, which leaves the ones whose editor does not mark what is missing.
    const faulty = ADDABLE_STEP_TYPES.map(({ type }) => type).filter(isFaulty);
    // The first wants any one of several fields; the second has an editor of its own.
    expect(faulty.filter((type) => !asksForMore(type))).toEqual([
      'KNOWLEDGE_CLEANUP',
      'HTTP_REQUEST',
    ]);
  });

  it('takes a name and result keys that nobody has', () => {
    // The second step finds its label and its key taken. Names are counted on with a space and
    // keys without, hence "Analyse Requirement 2" but "analysis2".
    const { steps } = added('AI_PROMPT_ANALYSIS', 'AI_PROMPT_ANALYSIS', 'DATABASE_FETCH');
    expect(steps.map(({ name, order }) => [name, order])).toEqual([
      ['Analyse Requirement', 1],
      ['Analyse Requirement 2', 2],
      ['Fetch Database Rows', 3],
    ]);
    expect(keysOf({ ...workflow(), steps })).toEqual(['analysis', 'analysis2', 'databaseFetch']);
  });

  it('leaves the names of later results alone', () => {
    const before = added('HTTP_REQUEST');
    // The new step goes in front, yet it is named before it is inserted, against all that is
    // published already. The pass over the whole workflow then meets no clash, and the older step
    // keeps httpResponse.
    const after = edited(before, (draft) => addStep(draft, 'HTTP_REQUEST', 0, TOP));
    expect(keysOf(after)).toEqual(['httpResponse2', 'httpResponse']);
  });

  it('goes into a loop that has no body yet, and into a lane', () => {
    const before = workflow({ type: 'LOOP_STEPS' }, { type: 'CONDITION', branches: [lane('yes')] });
    const after = edited(before, (draft) => {
      addStep(draft, 'DELAY', 0, { of: 'loop', stepId: 's1' });
      addStep(draft, 'SWITCH', 0, { of: 'lane', branchId: 'yes' });
    });
    expect(allSteps(after.steps).map(({ type }) => type)).toEqual([
      'LOOP_STEPS',
      'DELAY',
      'CONDITION',
      'SWITCH',
    ]);
    // No step has this id, so there is neither a list to find nor a loop to give a body to, and
    // addStep returns before it writes.
    expect(edited(after, (draft) => addStep(draft, 'DELAY', 0, { of: 'loop', stepId: '?' }))).toBe(
      after,
    );
  });
});

/**
 * Each lane numbers its steps from s1 again, so the prefix keeps their ids apart from those at the
 * top: the first step of lane a is a-s1. Its name stays s1 unless one is given.
 */
const lane = (id: string, ...steps: readonly Given[]): WorkflowBranch => ({
  id,
  label: id,
  kind: 'when',
  steps: workflow(...steps).steps.map((step) => ({ ...step, id: `${id}-${step.id}` })),
});

describe('result keys', () => {
  const sets = (key: string): Given => ({ type: 'VARIABLE_SET', inputs: { key } });

  // Each row holds a title, the steps and the expected keys in the order of keysOf. In the row
  // with two lanes, both publish reply but only lane a publishes note. So only reply counts as
  // taken after the condition: the later reply becomes reply2, and the later note stays.
  it.each<[string, Given[], unknown[]]>([
    [
      'differ in more than their letter case',
      [
        { type: 'AI_PROMPT_ANALYSIS', outputs: { resultKey: 'Analysis' } },
        { type: 'AI_PROMPT_ANALYSIS', outputs: { resultKey: 'analysis' } },
      ],
      ['Analysis', 'analysis2'],
    ],
    [
      'are claimed where the step publishes them',
      [{ type: 'DATABASE_SQL' }, { type: 'DATABASE_SQL', outputs: { resultKey: 'other' } }],
      ['databaseCustom', 'databaseCustom2'],
    ],
    [
      'that steps add to stay shared',
      [{ type: 'TASK_EXECUTION' }, { type: 'TASK_EXECUTION' }],
      ['totalEdits', 'totalEdits'],
    ],
    [
      'may be the same in two lanes, as later steps read whichever ran',
      [
        {
          type: 'CONDITION',
          branches: [lane('a', sets('reply'), sets('note')), lane('b', sets('reply'))],
        },
        sets('reply'),
        sets('note'),
      ],
      [undefined, 'reply', 'note', 'reply', 'reply2', 'note'],
    ],
    [
      'keep out of the way of what a step publishes besides',
      [{ type: 'KNOWLEDGE_QUERY' }, sets('knowledgeContext')],
      ['knowledge', 'knowledgeContext2'],
    ],
  ])('%s', (_, steps, keys) => {
    const after = edited(workflow(...steps), ensureUniqueOutputContracts);
    expect(keysOf(after)).toEqual(keys);
    // A second pass must write nothing, or else every later edit would rename results again.
    expect(edited(after, ensureUniqueOutputContracts)).toBe(after);
  });

  it('of template tabs are told apart too', () => {
    // The third tab names no result, so the name that it publishes by default is written into it.
    const templates = [{ id: 'a', outputKey: 'page' }, { id: 'b', outputKey: 'page' }, { id: 'c' }];
    const after = edited(
      workflow({ type: 'TEMPLATE_RENDER', inputs: { templates } }),
      ensureUniqueOutputContracts,
    );
    expect(after.steps[0]?.inputs['templates']).toMatchObject([
      { outputKey: 'page' },
      { outputKey: 'page2' },
      { outputKey: 'renderedTemplate3' },
    ]);
  });
});

it('keeps the branch of an older repository step', () => {
  const inputs = { repositoryUrl: 'https://example.com/a.git', branch: 'next' };
  const before = workflow({ type: 'REPOSITORY_CLONE', name: 'Clone Repository', inputs });
  // The pass over the result names also completes inputs, and that is what turns the single
  // address and its branch into a list of repositories. The old name is replaced only when it is
  // exactly "Clone Repository".
  const [step] = edited(before, ensureUniqueOutputContracts).steps;
  expect(step).toMatchObject({
    name: 'Prepare Repositories',
    inputs: {
      sourceMode: 'configured',
      repositories: [{ url: 'https://example.com/a.git', branch: 'next', primary: true }],
    },
  });
});

describe('another type', () => {
  const agent = { providerId: 'p1', model: 'm1' };

  it.each<[StepType, StepType, object]>([
    ['AI_TRANSFORM', 'RAG_GENERATE', agent],
    ['AI_TRANSFORM', 'HTTP_REQUEST', {}],
  ])('from %s to %s', (from, to, metadata) => {
    // "AI Step" counts as a catalog label and not as the user's own name, so the new type may
    // replace it.
    const before = workflow({ type: from, name: 'AI Step', metadata: agent });
    const [step] = edited(before, (draft) => setStepType(draft, 's1', to)).steps;
    expect(step).toMatchObject({ id: 's1', type: to, metadata });
    expect(step?.name).not.toBe('AI Step');
    // An empty object in toMatchObject accepts any metadata, so the agent's absence after a change
    // to HTTP_REQUEST has to be checked by itself.
    expect('providerId' in (step?.metadata ?? {})).toBe('providerId' in metadata);
  });

  // A count that equals the usual one of the old type gives way to that of the new type: 3 becomes
  // none for DATABASE_INSERT, and 0 becomes 3 for AI_TRANSFORM. The 5 is not the usual count, so
  // it stays.
  it.each<[StepType, number, StepType, number | undefined]>([
    ['AI_TRANSFORM', 3, 'DATABASE_INSERT', undefined],
    ['AI_TRANSFORM', 5, 'DATABASE_INSERT', 5],
    ['SWARM_ORCHESTRATION', 0, 'AI_TRANSFORM', 3],
  ])('from %s with %i retries to %s has %s', (from, retryCount, to, expected) => {
    const before = workflow({ type: from, retryCount });
    const [step] = edited(before, (draft) => setStepType(draft, 's1', to)).steps;
    expect(step?.retryCount).toBe(expected);
  });

  it('takes lanes away, and keeps a name of the user', () => {
    const before = workflow({ type: 'CONDITION', branches: [lane('a', { type: 'DELAY' })] });
    const [step] = edited(before, (draft) => setStepType(draft, 's1', 'LOG_OUTPUT')).steps;
    expect(step).not.toHaveProperty('branches');
    expect(step?.name).toBe('s1');
  });
});

it('every preset can run as it is, but for documents that the user has to choose', () => {
  const faulty = ADDABLE_STEP_TYPES.flatMap(({ type, presets = [] }) => {
    const before = added(type);
    const id = before.steps[0]?.id ?? '';
    return presets
      .map((preset) => preset.id)
      .filter((preset) => {
        // Starts from the same untouched definition each time, so no preset builds on what another
        // left behind.
        const after = edited(before, (draft) => applyPreset(draft, id, preset));
        return !validateWorkflow(after).valid;
      });
  });
  expect(faulty).toEqual(['answer-from-documents']);
});

it('a preset changes the work, and not the name of the result', () => {
  const before = added('AI_TRANSFORM');
  const [{ id, inputs }] = before.steps as [WorkflowDefinition['steps'][0]];
  const [step] = edited(before, (draft) => applyPreset(draft, id, 'translate')).steps;
  // applyPreset lays the old result name over the preset's inputs last; otherwise steps that read
  // this name would lose it.
  expect(step?.inputs['outputKey']).toBe(inputs['outputKey']);
  expect(step?.inputs['prompt']).not.toBe(inputs['prompt']);
  // Nobody has written a description since the step was added, so the preset may put its own in
  // place.
  expect(step?.description).toBe('Translates the message into English.');
});

describe('a copy', () => {
  it('runs beside its source, with names of its own', () => {
    const before = workflow(
      { type: 'DELAY' },
      {
        type: 'CONDITION',
        name: 'Check',
        dependsOn: ['s1', 'a-s1'],
        branches: [lane('a', { type: 'DELAY', name: 'Notify', dependsOn: ['s1'] })],
      },
    );
    // Both copies are made from the same source and go directly after it, so the second one,
    // "Check copy 2", stands before the first.
    const after = edited(before, (draft) => {
      duplicateStep(draft, 's2');
      duplicateStep(draft, 's2');
    });
    expect(allSteps(after.steps).map(({ name }) => name)).toEqual([
      's1',
      'Check',
      'Notify',
      'Check copy 2',
      'Notify copy 2',
      'Check copy',
      'Notify copy',
    ]);
    const copy = after.steps[2];
    // Of s1 and a-s1 only s1 is a step of the top level, so the copy waits for that one alone.
    // Steps inside a copy lose what they waited for altogether.
    expect(copy?.dependsOn).toEqual(['s1']);
    expect(copy?.branches?.[0]?.steps[0]).not.toHaveProperty('dependsOn');
    const all = allSteps(after.steps);
    expect(new Set(all.map(({ id }) => id)).size).toBe(all.length);
  });
});

describe('the order of steps', () => {
  const before = workflow(
    { type: 'DELAY' },
    { type: 'DELAY' },
    { type: 'DELAY', dependsOn: ['s1'] },
  );

  // An index counts the list before the step is taken out. Moving s1 to 3 gives s2, s3, s1, which
  // puts s3 before the step it needs; moving it to 2 gives s2, s1, s3, which is allowed.
  it.each([
    ['s3', 0, false],
    ['s3', 1, true],
    ['s1', 3, false],
    ['s1', 2, true],
    ['s2', 3, true],
    ['gone', 0, false],
  ])('%s may go to %i: %s', (id, index, allowed) => {
    expect(canPlaceStepAt(before, id, TOP, index)).toBe(allowed);
    const after = edited(before, (draft) => moveStep(draft, id, TOP, index));
    // Holds because each allowed row really changes the order; a move to the step's own place
    // would not fit this table.
    expect(after === before).toBe(!allowed);
    expect(after.steps.map(({ order }) => order)).toEqual([1, 2, 3]);
  });

  it('warns of what hangs together, and forgets a deleted step', () => {
    const [first, , third] = before.steps;
    expect(
      [first, third].flatMap((step) => (step ? stepImpactWarnings(before, step) : [])),
    ).toEqual([
      'Changing, disabling, moving, or deleting this step affects downstream step: s3.',
      'Moving this step before its dependency s1 will be blocked.',
    ]);
    // The dependency of s3 on s1 goes with the deleted step. As nothing else is left in it,
    // dependsOn is removed and not kept as an empty list.
    const after = edited(before, (draft) => deleteStep(draft, 's1'));
    expect(after.steps.map(({ order, dependsOn }) => [order, dependsOn])).toEqual([
      [1, undefined],
      [2, undefined],
    ]);
  });
});
