/*
 * Checks the edits of a dashboard's layout as pure functions, without any component. Each edit
 * runs inside immer's `produce` on one shared dashboard, which stays unchanged, so the cases don't
 * depend on each other. Results are compared as a short text of sections and widget ids. The pixel
 * arithmetic of `draggedSize` is checked with plain numbers.
 */
import { produce } from 'immer';

import { normalizeDashboard } from '#shared/dashboards/normalize-dashboard';

import { type DashboardDraft, moveSection, moveWidget, removeSection } from './layout-edits';
import { draggedSize } from './tile-resize';

/** Sections with their widgets: "a: 1 2 3 | b: 4". The first of them also has "lost". */
const dashboard: DashboardDraft = Object(
  normalizeDashboard({
    sections: ['a', 'b', 'c'].map((id) => ({ id })),
    widgets: [
      ...['1', '2', '3'].map((id) => ({ id, sectionId: 'a' })),
      { id: '4', sectionId: 'b' },
      { id: 'lost', sectionId: 'gone' },
    ],
  }),
);
/**
 * Goes by the stored `sectionId`, so "lost" is left out until a move gives it a section that
 * exists.
 */
const orderOf = ({ sections, widgets }: DashboardDraft) =>
  sections
    .map(({ id }) =>
      [`${id}:`, ...widgets.filter((each) => each.sectionId === id).map((each) => each.id)].join(
        ' ',
      ),
    )
    .join(' | ');

describe('moveWidget', () => {
  it.each([
    ['1', 'a', 1, 'a: 2 1 3 | b: 4 | c:'],
    ['3', 'a', 0, 'a: 3 1 2 | b: 4 | c:'],
    ['1', 'a', undefined, 'a: 2 3 1 | b: 4 | c:'],
    ['4', 'a', 1, 'a: 1 4 2 3 | b: | c:'],
    ['2', 'c', 0, 'a: 1 3 | b: 4 | c: 2'],
    ['lost', 'b', 5, 'a: 1 2 3 | b: 4 lost | c:'],
  ])('puts %s into %s at %s', (id, section, position, order) => {
    const after = produce(dashboard, (draft) => moveWidget(draft, id, section, position));
    expect(orderOf(after)).toBe(order);
    expect(after.widgets).toHaveLength(5);
  });

  it('changes nothing where the widget stands already', () => {
    // A position past the end means the last place, which "4" already has in "b". An unknown
    // section is ignored. As nothing is written, immer hands back the same object.
    const after = produce(dashboard, (draft) => {
      moveWidget(draft, '2', 'a', 1);
      moveWidget(draft, '4', 'b', 9);
      moveWidget(draft, '4', 'gone', 0);
    });
    expect(after).toBe(dashboard);
  });
});

it('removes a section with all that shows in it, but never the last one', () => {
  // "lost" goes with "a", the section that shows it, so only "4" is left.
  const after = produce(dashboard, (draft) => {
    removeSection(draft, 'a');
    removeSection(draft, 'c');
    removeSection(draft, 'b');
  });
  expect([orderOf(after), after.widgets.length]).toEqual(['b: 4', 1]);
});

it('numbers the sections anew when one moves', () => {
  const after = produce(dashboard, (draft) => {
    moveSection(draft, 'a', -1);
    moveSection(draft, 'c', -1);
  });
  expect(after.sections.map(({ id, order }) => `${id}${order}`)).toEqual(['a0', 'c1', 'b2']);
});

describe('draggedSize', () => {
  const layout = { x: 0, y: 0, w: 6, h: 3, minW: 3, maxW: 12, minH: 2, maxH: 5 };

  // A row takes 75 + 16 = 91 pixels: 45 round to no row, 46 to one.
  it.each([
    ['right', [170, 500], 1000, { w: 8, h: 3 }],
    ['bottom', [500, 45], 1000, { w: 6, h: 3 }],
    ['bottom', [0, 46], 1000, { w: 6, h: 4 }],
    ['corner', [-900, 900], 1000, { w: 3, h: 5 }],
    // A column is never narrower than 30 pixels.
    ['right', [46, 0], 100, { w: 7, h: 3 }],
  ] as const)('takes %s by %s', (handle, distance, gridWidth, size) => {
    expect(draggedSize(layout, handle, distance, gridWidth)).toEqual(size);
  });
});
