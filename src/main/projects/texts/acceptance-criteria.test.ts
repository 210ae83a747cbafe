/*
 * Pins down which lines of a spec count as acceptance criteria and how a spec without them gets
 * some. The second group feeds the completed text back into the reading function, so the two are
 * also tested against each other.
 */
import { describe, expect, it } from 'vitest';

import { ensureAcceptanceCriteria, extractAcceptanceCriteria } from './acceptance-criteria';

describe('extractAcceptanceCriteria', () => {
  // A dash without a space makes no item, and a deeper heading ends the section. Closed code
  // blocks are skipped, but a fence that is never closed hides neither the item nor the heading
  // after it. Sentences count where there is no list.
  it.each([
    ['## Definition of Done\n- [ ] One\n2) Two\n-Three\ntext', ['[ ] One', 'Two']],
    ['### testing requirements\r\n* One\r\n#### Later\r\n- Two', ['One']],
    ['## Acceptance\n```sh\n# run this\n- no item\n```\n- One', ['One']],
    ['## Acceptance\n```sh\nnever closed\n- One\n## Notes\n- Two', ['One']],
    ['## Requirements\n- One', []],
    ['## Acceptance\n- \n-  ', []],
    [
      '## Acceptance Criteria\nThe total is **right**. It prints.',
      ['The total is **right**.', 'It prints.'],
    ],
  ])('%j: %j', (content, criteria) => {
    expect(extractAcceptanceCriteria(content)).toEqual(criteria);
  });
});

describe('ensureAcceptanceCriteria', () => {
  // The second call finds the section that the first one added and returns the text unchanged.
  it('words the requirements as criteria, once', () => {
    const spec = '# A\n\n## Requirements\n- store users in SQLite.\n- Hash passwords;';
    const complete = ensureAcceptanceCriteria(spec);
    expect(complete).toBe(
      `${spec}\n\n## Acceptance Criteria\n\n- [ ] Store users in SQLite — implemented, and demonstrably working when exercised.\n- [ ] Hash passwords — implemented, and demonstrably working when exercised.\n`,
    );
    expect(ensureAcceptanceCriteria(complete)).toBe(complete);
  });

  // No row has a requirements heading, so each falls back further: to sentences, to check boxes in
  // their own words, and to the title.
  it.each([
    [
      '# Cart\n\nHolds what people want\nto buy. Empties itself.',
      ['Holds what people want to buy —', 'Empties itself —'],
    ],
    ['# Korb\n## Abnahmekriterien\n- [ ] Er ist leer', ['Er ist leer']],
    ['---\ndepends-on: x\n---\n# Cart', ['Cart —']],
  ])('takes criteria from what %j says', (spec, criteria) => {
    expect(extractAcceptanceCriteria(ensureAcceptanceCriteria(spec))).toEqual(
      criteria.map((text) => expect.stringContaining(`[ ] ${text}`)),
    );
  });
});
