/*
 * Checks the order of specs, the choice of what may run side by side, and the recorded state of a
 * build, against a temporary database. The helpers number specs from 1 and use that number as
 * title and order, so the expected lists read as places. The graphs are cut down to the fields
 * that the tested functions take.
 */
import { expect, test } from 'vitest';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { projectLargeScheduler as scheduler } from './project-large-scheduler';
import { orderProjectSpecsForExecution, planProjectSchedulerBatch } from './scheduler-plan';
import { markSpec, updateSpecAssurance } from './spec-status';

useTemporaryDatabase();

function makeProject(count: number) {
  const { id: projectId } = projectRepo.create({ name: 'Shop', workspaceRoot: '/shop' });
  for (let specOrder = 1; specOrder <= count; specOrder++) {
    const title = String(specOrder);
    projectSpecRepo.create({ projectId, fileName: `specs/${title}.md`, title, specOrder });
  }
  return { projectId, specs: projectSpecRepo.listByProject(projectId) };
}

/** `needs` has pairs of places: the second spec needs the first. */
function makeGraph(
  specs: readonly { id: string }[],
  needs: [number, number][],
  paths: string[][] = [],
) {
  // Places count from 1 and array indexes from 0. The pair [3, 1] therefore means that the first
  // spec needs the third.
  const idAt = (place: number) => String(specs[place - 1]?.id);
  return {
    revision: 1,
    fingerprint: 'f',
    nodes: specs.map(({ id }, index) => ({ specId: id, expectedPaths: paths[index] ?? [] })),
    edges: needs.map(([from, to]) => ({ fromSpecId: idAt(from), toSpecId: idAt(to) })),
  };
}

test('each spec comes as soon as all that it needs is built and accepted', () => {
  const { projectId, specs } = makeProject(4);
  const titles = (needs: [number, number][]) =>
    orderProjectSpecsForExecution(
      makeGraph(specs, needs),
      projectSpecRepo.listByProject(projectId),
      'p',
      'm',
    ).map(({ title }) => title);
  // Spec 1 waits for 3, and once 3 is placed it comes ahead of 4.
  expect(titles([[3, 1]])).toEqual(['2', '3', '1', '4']);
  const last = String(specs[3]?.id);
  markSpec(last, 'done', null);
  updateSpecAssurance(last, { assuranceStatus: 'partially_verified' });
  // Spec 4 is done but only partially verified, which does not release 1. Full verification below
  // moves 1 ahead of 2 and 3.
  expect(titles([[4, 1]])).toEqual(['4', '2', '3', '1']);
  updateSpecAssurance(last, { assuranceStatus: 'verified' });
  expect(titles([[4, 1]])).toEqual(['4', '1', '2', '3']);
});

test('a build keeps its attempts, and what a crash interrupted waits again', () => {
  const { projectId, specs } = makeProject(2);
  const begin = () =>
    scheduler.begin({
      projectId,
      specs,
      graph: makeGraph(specs, []),
      providerId: 'p',
      model: 'm',
      limits: scheduler.configure(projectId, { workspace: 2, global: 0, model: 99 }),
    });
  // Zero is raised to 1 and 99 lowered to 32. The provider limit was not given, so it keeps the
  // default of 4.
  expect(begin().limits).toMatchObject({ workspace: 2, global: 1, model: 32, provider: 4 });
  const id = String(specs[0]?.id);
  scheduler.mark(projectId, id, 'running');
  scheduler.recover(projectId);
  expect(scheduler.snapshot(projectId)).toMatchObject({
    status: 'paused',
    items: [{ specId: id, status: 'queued', startedAt: null }, { status: 'queued' }],
  });
  // The interrupted attempt still counts after recovery and a new beginning. The second spec never
  // ran and stays at 0.
  expect(begin()).toMatchObject({ status: 'running', items: [{ attempt: 1 }, { attempt: 0 }] });
});

test('specs run side by side while limits, files and providers let them', () => {
  const { projectId, specs } = makeProject(4);
  const graph = makeGraph(specs, [], [['a.ts'], ['a.ts', 'b.ts'], ['c.ts'], ['d.ts']]);
  const limits = { global: 4, provider: 4, model: 4, workspace: 4, repository: 4 };
  scheduler.begin({ projectId, specs, graph, providerId: 'p', model: 'm', limits });
  // Spec 4 is held back until five seconds after the epoch, which the made-up clock below passes
  // between 0 and 6000.
  scheduler.backpressure(projectId, String(specs[3]?.id), new Date(5000).toISOString());
  const choose = (now: number, provider = 4) =>
    planProjectSchedulerBatch({
      graph,
      specs,
      items: scheduler.snapshot(projectId)?.items ?? [],
      now: new Date(now),
      limits: { ...limits, provider },
    }).map(({ sequence }) => sequence);
  // Spec 2 shares a.ts with 1 and has to wait, and 4 is still held back.
  expect(choose(0)).toEqual([1, 3]);
  expect(choose(6000)).toEqual([4, 1, 3]);
  // With one place at the provider just 4 is chosen, the only item with a counted wait cycle.
  expect(choose(6000, 1)).toEqual([4]);
});
