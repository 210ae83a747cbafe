/*
 * Pins down the coordinates, sizes and arrows that calculateLayout gives, and what makes layoutKey
 * change. Small builders turn ids into steps, lanes and control steps; layOut runs the layout over
 * them and boils the result down to maps by id and short edge strings. The expected numbers follow
 * from the measures in layout.ts, such as wide columns at 80, 520 and 960, collapsed cards 112
 * high and gaps of 60, so a change there means working them out afresh.
 */
import { describe, expect, it } from 'vitest';

import type { WorkflowBranch, WorkflowStep } from '#shared/workflow/definition';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { type LayoutView, calculateLayout, layoutKey } from './layout';

const wide: LayoutView = {
  viewportWidth: 960,
  viewportHeight: 800,
  expandedId: null,
  activeDryRunId: null,
};

const log = (id: string, more: Partial<WorkflowStep> = {}) =>
  sampleStep(id, 'LOG_OUTPUT', {}, more);
/**
 * The id decides the rest: "else" makes an else lane, and "unnamed" leaves the label empty so that
 * the fallback label shows.
 */
const lane = (id: string, steps: WorkflowStep[] = []): WorkflowBranch => ({
  id,
  label: id === 'unnamed' ? '' : id,
  kind: id === 'else' ? 'else' : 'when',
  steps,
});
/**
 * The id is fixed as "fork", so a test that nests two of these has to rename one.
 */
const control = (type: WorkflowStep['type'], ...branches: WorkflowBranch[]) =>
  sampleStep('fork', type, {}, { branches });

const layOut = (steps: WorkflowStep[], view: Partial<LayoutView> = {}) => {
  const { nodes, edges } = calculateLayout(sampleWorkflow(steps), { ...wide, ...view });
  // An edge becomes its two ids and then its lane label or, without one, its kind: "fork after
  // When", "a last dependency", or just "a b".
  return {
    at: Object.fromEntries(nodes.map(({ id, x, y }) => [id, [x, y]])),
    size: Object.fromEntries(nodes.map(({ id, width, height }) => [id, [width, height]])),
    edges: edges.map(({ sourceId, targetId, branchLabel, kind }) =>
      [sourceId, targetId, branchLabel ?? kind].filter(Boolean).join(' '),
    ),
  };
};

describe('calculateLayout', () => {
  it('makes an open card no higher than the view, so that its end is in sight', () => {
    // The inspector wants 580, but the view leaves 420 - 48 = 372, still above the minimum of 280.
    const { size } = layOut([log('a')], { viewportHeight: 420, expandedId: 'a' });
    expect(size['a']?.[1]).toBeLessThan(420);
  });

  it('places nothing, and a workflow without steps', () => {
    expect(calculateLayout(null, wide)).toEqual({ nodes: [], edges: [], joins: [] });
    const { at, edges } = layOut([]);
    // The trigger fills its column from 120 to 260 and the gap takes it to 320; the end card goes
    // 40 below that, at 360.
    expect(at).toEqual({ trigger: [80, 120], complete: [520, 360] });
    expect(edges).toEqual(['trigger complete']);
  });

  it('begins level with the trigger and ends below everything', () => {
    const { at, edges } = layOut([log('a'), log('b')]);
    // a ends at 232, so b starts after the gap at 292. The next free place is 464, and 40 more
    // gives 504.
    expect(at).toEqual({ trigger: [80, 120], a: [520, 120], b: [520, 292], complete: [520, 504] });
    expect(edges).toEqual(['trigger a', 'a b', 'b complete']);
  });

  // 860 is the first wide width. At 859 the open card is min(763, 660) = 660 wide and its column
  // starts at 56 + 740 = 796. At 400 the card is held at 360, which gives 56 + 440 = 496.
  it.each([
    [860, 'a', [620, 580], [520, 120]],
    [859, 'a', [660, 580], [796, 120]],
    [400, 'a', [360, 580], [496, 120]],
    [859, null, [300, 112], [796, 120]],
  ])('measures a card at a width of %i', (viewportWidth, expandedId, size, place) => {
    const layout = layOut([log('a')], { viewportWidth, expandedId });
    expect(layout.size['a']).toEqual(size);
    expect(layout.at['a']).toEqual(place);
  });

  it('makes room for a try-out, and for the inspector before it', () => {
    expect(layOut([log('a')], { activeDryRunId: 'a' }).size['a']).toEqual([620, 440]);
    const both = { activeDryRunId: 'a', expandedId: 'a' };
    // With both open on one step the inspector's height wins over the 440 of the try-out.
    expect(layOut([log('a')], both).size['a']).toEqual([620, 580]);
  });

  it('sends the lanes of a switch left, right, and then straight on', () => {
    const lanes = ['one', 'two', 'three'].map((id) => lane(id, [log(`in ${id}`)]));
    const { at, edges } = layOut([control('SWITCH', ...lanes), log('after')]);
    // The left lane starts at 320 because the trigger already fills that column; the third stands
    // under the fork itself.
    expect([at['in one'], at['in two'], at['in three']]).toEqual([
      [80, 320],
      [960, 120],
      [520, 292],
    ]);
    expect(edges).toContain('in two after');
    // The way from the fork past its lanes goes into joins, not edges.
    expect(edges).not.toContain('fork after');
  });

  it('keeps the lanes of a condition within the columns', () => {
    const inner = {
      ...control('CONDITION', lane('then', [log('d')]), lane('else', [log('e')])),
      id: 'inner',
    };
    const { at } = layOut([control('CONDITION', lane('yes'), lane('else', [inner]))]);
    // The inner else lane would land in a fourth column. It is held in the last one and so queues
    // below d, at 292 + 172 = 464.
    expect(at).toMatchObject({ inner: [960, 120], d: [960, 292], e: [960, 464] });
  });

  it('leads empty lanes and loops straight to what follows', () => {
    expect(
      layOut([control('CONDITION', lane('unnamed'), lane('else')), log('after')]).edges,
    ).toEqual(['trigger fork', 'fork after When', 'fork after else', 'after complete']);
    const loop = (loopBody: WorkflowStep[]) => sampleStep('each', 'LOOP_STEPS', {}, { loopBody });
    expect(layOut([loop([])]).edges).toContain('each complete Loop body (empty)');
    expect(layOut([loop([log('a')])]).edges).toEqual([
      'trigger each',
      'each a Loop body',
      'a complete',
    ]);
  });

  it('draws no arrows between steps that run side by side', () => {
    const workflow = sampleWorkflow([log('a'), log('b')], { executionMode: 'PARALLEL' });
    const { edges } = calculateLayout(workflow, wide);
    // Only the link between the neighbours is marked; the way in and the way out stay plain.
    expect(edges.map(({ targetId, kind }) => [targetId, kind])).toEqual([
      ['a', undefined],
      ['b', 'beside'],
      ['complete', undefined],
    ]);
    expect(layoutKey(workflow, wide)).not.toBe(layoutKey(sampleWorkflow(workflow.steps), wide));
  });

  it('draws dependencies between the steps of the workflow itself', () => {
    const fork = control('CONDITION', lane('yes', [log('nested')]), lane('else'));
    const last = log('last', { dependsOn: ['a', 'nested', 'gone'] });
    const { edges } = layOut([log('a'), fork, last]);
    // "nested" lies inside a lane and "gone" names no step, so neither gets an arrow.
    expect(edges.filter((edge) => edge.endsWith('dependency'))).toEqual(['a last dependency']);
  });
});

describe('layoutKey', () => {
  const fork = control('CONDITION', lane('yes', [log('a')]), lane('else'));
  const key = (steps: WorkflowStep[], view: Partial<LayoutView> = {}) =>
    layoutKey(sampleWorkflow(steps), { ...wide, ...view });

  it('stays while the user types in a step', () => {
    expect(key([{ ...fork, name: 'x', inputs: { message: 'y' } }])).toBe(key([fork]));
  });

  // The keys in this table are computed while the tests are collected, so fork and key must be
  // defined above it.
  it.each([
    ['a lane is renamed', key([control('CONDITION', lane('no', [log('a')]), lane('else'))])],
    ['a dependency appears', key([{ ...fork, dependsOn: ['b'] }])],
    ['a card opens', key([fork], { expandedId: 'a' })],
    ['the width changes', key([fork], { viewportWidth: 700 })],
  ])('changes when %s', (_, changed) => {
    expect(changed).not.toBe(key([fork]));
  });
});
