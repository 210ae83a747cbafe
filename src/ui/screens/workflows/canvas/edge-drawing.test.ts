import { describe, expect, it } from 'vitest';

import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { boxOf, drawEdges, edgePath, overlaps } from './edge-drawing';
import { type LayoutNode, calculateLayout } from './layout';

const node = (id: string, x: number, y: number): LayoutNode => ({
  id,
  type: 'step',
  x,
  y,
  width: 320,
  height: 112,
});

describe('edgePath', () => {
  it.each([
    ['curves over to a card on the right', 370, 'M 320 40 C 345 40, 345 240, 370 240', [345, 140]],
    [
      'swings out to a card that is too near',
      369,
      'M 320 40 C 449 40, 449 90, 449 140 S 289 240, 369 240',
      [344.5, 140],
    ],
  ])('%s', (_, x, d, middle) => {
    const path = edgePath(node('a', 0, 0), node('b', x, 200));
    expect([path.d, [path.midX, path.midY]]).toEqual([d, middle]);
  });

  it('leaves the trigger at its middle', () => {
    expect(edgePath(node('trigger', 0, 0), node('a', 440, 0)).d).toMatch(/^M 320 70 /);
  });
});

describe('drawEdges', () => {
  it('keeps every insert button free of cards and of the others', () => {
    const lane = (id: string, steps: string[] = []) => ({
      id,
      label: id,
      kind: 'when' as const,
      steps: steps.map((name) => sampleStep(name, 'LOG_OUTPUT')),
    });
    const layout = calculateLayout(
      sampleWorkflow([
        sampleStep('if', 'CONDITION', {}, { branches: [lane('a', ['x', 'y', 'z']), lane('b')] }),
        sampleStep(
          'switch',
          'SWITCH',
          {},
          { branches: ['c', 'd', 'e', 'f'].map((id) => lane(id)) },
        ),
      ]),
      { viewportWidth: 960, expandedId: null, activeDryRunId: null },
    );
    const buttons = drawEdges(layout).map(({ controls: { x, y } }) => ({
      left: x - 10,
      right: x + 10,
      top: y - 10,
      bottom: y + 10,
    }));
    const cards = layout.nodes.map(boxOf);
    const covered = buttons.filter((button, index) =>
      [...cards, ...buttons.slice(0, index)].some((other) => overlaps(button, other)),
    );
    expect(covered).toEqual([]);
  });
});
