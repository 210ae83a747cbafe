/*
 * Checks the geometry of the lines between cards, with layouts from calculateLayout rather than
 * hand-made ones wherever several cards matter. One large layout with forks, a loop, a switch and
 * a dependency serves the tests on overlaps and on joins, while small ones give exact coordinates.
 * Lines and buttons are reduced to boxes, so that a single overlap check finds both covered
 * buttons and lines that run behind a card.
 */
import { describe, expect, it } from 'vitest';

import type { WorkflowStep } from '#shared/workflow/definition';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { across, boxOf, drawEdges, overlaps } from './edge-drawing';
import { type LayoutNode, calculateLayout } from './layout';

const node = (id: string, x: number, y: number): LayoutNode => ({
  id,
  type: 'step',
  x,
  y,
  width: 320,
  height: 112,
});

// The source's right side is at 320 and the target's left at 370, so both control points lie
// halfway, at 345. The line leaves 40 below the card's top, but 70 below the trigger's.
it('curves over to a card on the right, from the middle of the trigger too', () => {
  const to = node('b', 370, 200);
  expect(across({ source: node('a', 0, 0), target: to })).toEqual({
    d: 'M 320 40 C 345 40, 345 240, 370 240',
    places: [{ x: 345, y: 140 }],
  });
  expect(across({ source: node('trigger', 0, 0), target: to }).d).toMatch(/^M 320 70 /);
});

describe('drawEdges', () => {
  // The id doubles as the label. With an empty id, the lane is just a short way to get a list of
  // steps.
  const lane = (id: string, steps: string[] = []) => ({
    id,
    label: id,
    kind: 'when' as const,
    steps: steps.map((name) => sampleStep(name, 'LOG_OUTPUT')),
  });
  const layOut = (...steps: WorkflowStep[]) =>
    calculateLayout(sampleWorkflow(steps), {
      viewportWidth: 960,
      viewportHeight: 800,
      expandedId: null,
      activeDryRunId: null,
    });
  const around = ({ x, y }: { x: number; y: number }, size: number) => ({
    left: x - size,
    right: x + size,
    top: y - size,
    bottom: y + size,
  });
  // The last step depends on the first, so that line has to get round all the cards in between.
  const layout = layOut(
    sampleStep('if', 'CONDITION', {}, { branches: [lane('a', ['x', 'y', 'z']), lane('b')] }),
    sampleStep('each', 'LOOP_STEPS', {}, { loopBody: lane('', ['in']).steps }),
    sampleStep('or', 'CONDITION', {}, { branches: [lane('g', ['l']), lane('h', ['m', 'n'])] }),
    sampleStep('switch', 'SWITCH', {}, { branches: ['c', 'd', 'e', 'f'].map((id) => lane(id)) }),
    sampleStep('last', 'LOG_OUTPUT', {}, { dependsOn: ['if'] }),
  );

  it('keeps every insert button free of cards and of the others', () => {
    // A square of 20 pixels stands for the button alone, without the label beside it.
    const buttons = drawEdges(layout).map(({ controls }) => around(controls, 10));
    const cards = layout.nodes.map(boxOf);
    // Comparing with earlier buttons finds each pair once and keeps a button from being compared
    // with itself.
    const covered = buttons.filter((button, index) =>
      [...cards, ...buttons.slice(0, index)].some((other) => overlaps(button, other)),
    );
    expect(covered).toEqual([]);
  });

  it('leads straight down to the next card, and never behind one', () => {
    // The first line comes from the trigger and is skipped. Card a ends at 120 + 112 = 232 and b
    // starts 60 lower; b ends at 404, and the closing card stands 60 + 40 below it.
    const [, first, last] = drawEdges(layOut(...lane('', ['a', 'b']).steps));
    expect([first?.d, last?.d]).toEqual(['M 680 232 L 680 292', 'M 680 404 L 680 504']);

    const cards = layout.nodes.map((card) => ({ id: card.id, box: boxOf(card) }));
    const hidden = drawEdges(layout).flatMap(({ id, d }) => {
      // Takes every pair of coordinates in the path, control points included, so a curve is
      // checked along the straight lines between its control points.
      const corners = [...d.matchAll(/(-?[\d.]+) (-?[\d.]+)/g)].map(([, x, y]) => ({
        x: Number(x),
        y: Number(y),
      }));
      const points = corners.slice(1).flatMap((to, index) => {
        const from = corners[index] ?? to;
        return Array.from({ length: 50 }, (_, part) => {
          // Samples lie in the middle of each fiftieth, so the ends of a line, which touch their
          // own cards, do not count as hidden.
          const at = (part + 0.5) / 50;
          return around(
            { x: from.x + at * (to.x - from.x), y: from.y + at * (to.y - from.y) },
            0.1,
          );
        });
      });
      return cards
        .filter(({ box }) => points.some((point) => overlaps(point, box)))
        .map((card) => `${id} behind ${card.id}`);
    });
    expect(hidden).toEqual([]);
  });

  it('has room for the controls of two empty lanes in a narrow view', () => {
    const fork = sampleStep('if', 'CONDITION', {}, { branches: [lane('a'), lane('b')] });
    const workflow = sampleWorkflow([fork, ...lane('', ['next']).steps]);
    const narrow = {
      viewportWidth: 600,
      viewportHeight: 800,
      expandedId: null,
      activeDryRunId: null,
    };
    const places = drawEdges(calculateLayout(workflow, narrow))
      .filter(({ edge }) => edge.sourceId === 'if')
      .map(({ controls }) => controls);
    // The card is 300 wide from x 640, so its middle is 790. The second lane and the join move 116
    // to either side (half the width less 34), which just fits controls that are 112 wide.
    expect(places).toEqual([
      { x: 790, y: 262 },
      { x: 906, y: 262 },
      { x: 674, y: 262 },
    ]);
  });

  it('offers to go on after the steps inside another one', () => {
    // Joins are the drawings without a path. The plain steps in the lanes have none, so one
    // remains for each container.
    const after = drawEdges(layout).filter(({ d }) => !d);
    expect(after.map(({ edge }) => [edge.sourceId, edge.targetId])).toEqual([
      ['if', 'each'],
      ['each', 'or'],
      ['or', 'switch'],
      ['switch', 'last'],
    ]);
  });
});
