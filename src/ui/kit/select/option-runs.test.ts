/*
 * Checks the pure helpers behind the option list: text folding, grouping of options into runs,
 * cutting those runs to a window of rows, and the choice of side and height for the panel. The run
 * tests share one small list and its runs, so the row numbers below all refer to the same layout.
 */
import { cutRuns, normalise, rowOf, runsOf } from './option-runs';
import { panelPlacement } from './panel-placement';

// The two blanks inside stay, since trimming touches the ends alone.
it('folds case, accents and outer blanks away', () => {
  expect(normalise('  Café  NOIR ')).toBe('cafe  noir');
});

describe('runs of options', () => {
  const listed = ['a', 'a', undefined, 'b', 'a'].map((group, index) => ({
    option: { value: index, label: `${index}`, group },
    index,
  }));
  const runs = runsOf(listed);

  it('puts only neighbours under one heading', () => {
    expect(runs.map(({ group, options }) => [group, options.length])).toEqual([
      ['a', 2],
      [undefined, 1],
      ['b', 1],
      ['a', 1],
    ]);
    // Rows: a 0 1 · 2 · b 3 · a 4
    expect([0, 2, 3, 4, 5].map((index) => rowOf(runs, index))).toEqual([1, 3, 5, 7, -1]);
  });

  // The window from 1 to 5 ends right on the heading of b, so that run comes back with a heading
  // and no options.
  it.each([
    [0, 8, ['a', 0, 1, 2, 'b', 3, 'a', 4]],
    [1, 5, [0, 1, 2, 'b']],
    [2, 6, [1, 2, 'b', 3]],
    [8, 12, []],
  ])('draws the rows from %i up to %i', (start, end, rows) => {
    const drawn = cutRuns(runs, start, end);
    expect(
      drawn.flatMap(({ group, hasHeading, options }) => [
        ...(hasHeading ? [group] : []),
        ...options.map(({ index }) => index),
      ]),
    ).toEqual(rows);
    // The options are numbered on from those that are not drawn.
    for (const run of drawn) if (run.options[0]) expect(run.options[0].index).toBe(run.before);
  });
});

describe('panelPlacement', () => {
  // In a window 800 high, a bottom of 680 leaves 800 - 680 - 14 = 106 and opens downward, while
  // 691 leaves 95, just under the 96 that are needed.
  it.each([
    { top: 100, bottom: 130, opens: 'bottom', maxHeight: 336 },
    { top: 650, bottom: 680, opens: 'bottom', maxHeight: 106 },
    { top: 660, bottom: 691, opens: 'top', maxHeight: 240 },
  ])('opens to the $opens of a trigger at $top', ({ top, bottom, opens, maxHeight }) => {
    const place = panelPlacement({ top, bottom }, 800);
    expect(place.maxHeight).toBe(maxHeight);
    expect(place.positions[0]?.originY).toBe(opens);
  });

  it('sets no limit where there is no room', () => {
    expect(panelPlacement({ top: 2, bottom: 32 }, 40).maxHeight).toBeUndefined();
  });
});
