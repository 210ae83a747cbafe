/*
 * Checks how a model's answer becomes a spec, mostly through finalize, which joins an answer to an
 * author's draft. The cases cover what is added, what is kept from the draft, and which answers
 * are refused with null.
 */
import { expect, test } from 'vitest';

import { specTemplate } from '../specs/spec-templates';
import { authoredLines, finalizeSpecDraft, specDraftPrompt, summarizeSpec } from './spec-draft';

const context = (draft: string) => ({
  project: { name: 'Shop', description: null, aiRules: [] },
  spec: { title: 'Cart', fileName: 'specs/01-cart.md' },
  draft,
  siblings: [],
  existingFiles: [],
});
const finalize = (answer: string, draft = '') => finalizeSpecDraft(answer, context(draft), {});

/**
 * Has no acceptance criteria on purpose, so that the tests can see them added.
 */
const SPEC =
  '# Cart\n\n## Requirements\n\n- Customers collect products before payment\n\n## Implementation Files\n\n- `src/cart.js`\n';

test('starter text is nothing that an author wrote', () => {
  // A numbered line takes the place of an empty bullet. Its number has to go, while the double
  // space inside it stays.
  const draft = specTemplate('Cart', 'spec').replace('- \n', '1. Holds  products\n');
  expect(authoredLines(`${draft}<!-- later -->\n> Quick`)).toEqual(['Holds  products', 'Quick']);
  expect(specDraftPrompt(context(draft))).toContain('---\nHolds  products\n---');
  expect(specDraftPrompt(context(''))).toContain('gave only the title');
});

test('an answer becomes a whole spec', () => {
  const text = finalize(`\`\`\`markdown\n${SPEC}\`\`\``);
  expect(text).toMatch(
    /^# Cart\n[^]*## Acceptance Criteria\n\n- \[ \] Customers[^]*exercised\.\n$/,
  );
  // Without a heading of its own, the answer gets the title of the spec.
  expect(finalize(SPEC.replace('# Cart\n\n', ''))).toMatch(/^# Cart\n\n## Requirements/);
});

test('what has to be built first stays at the top', () => {
  const draft = '---\ndepends-on: [Products]\n---\n# Cart\n';
  expect(finalize(SPEC, draft)).toMatch(/^---\ndepends-on: \[Products\]\n---\n\n# Cart\n/);
});

// The share of kept words decides. "Customers collect wishes" has two of three in the answer,
// 0.67, and passes; "Customers write wishes" has one of three. "UI" has no word long enough to be
// checked, so nothing can be missing.
test.each([
  ['- Customers collect wishes', true],
  ['- Customers write wishes', false],
  ['- UI', true],
])('a model may not drop what stood there: %s', (line, isKept) => {
  expect(finalize(SPEC, line) !== null).toBe(isKept);
});

// The words end differently in draft and answer, so they match only because withoutEnding cuts
// them: "собирают" becomes "собира", which "собирает" contains.
test.each([
  ['- Покупатели собирают товары до оплаты', true],
  ['- Администратор блокирует пользователей', false],
])('nor in another language: %s', (line, isKept) => {
  const spec = SPEC.replace(
    'Customers collect products before payment',
    'Покупатель собирает товары перед оплатой',
  );
  expect(finalize(spec, line) !== null).toBe(isKept);
});

test('an answer that says nothing is of no use', () => {
  // With 24 characters this is below SHORTEST_SPEC.
  expect(finalize('I cannot help with that.')).toBeNull();
  // Long enough, but starter text in the answer makes it useless.
  expect(finalize(`${SPEC}\n${specTemplate('Cart', 'spec')}`)).toBeNull();
  // "Cart" and "Short**" have no more than 20 characters, so the summary comes from the third line
  // with text.
  expect(summarizeSpec('# Cart\n> **Short**\n\n- Holds all that customers collect.')).toBe(
    'Holds all that customers collect.',
  );
});
