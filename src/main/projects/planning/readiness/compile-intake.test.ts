/*
 * Checks which findings the intake compiler reports for given specs, rules and graphs, without a
 * database or files. Small builders make specs that are either complete or consist of exactly the
 * given text, and each test hands over just the sources it is about. Most assertions compare
 * categories and severities, the others the wording of a detail or the glossary.
 */
import { expect, test } from 'vitest';

import { specTemplate } from '../../specs/spec-templates';
import { ensureAcceptanceCriteria } from '../../texts/acceptance-criteria';
import { ensureImplementationFiles } from '../../texts/implementation-files';
import { compileProjectIntake } from './compile-intake';
import type { IntakeSources } from './intake-sources';

const NO_GRAPH = { edges: [], cycles: [], conflicts: [] };

/**
 * Has a named file and a criterion, the two things whose absence is a blocker, so a finding in a
 * test comes from the `text` that it adds.
 */
const complete = (id: string, text = '') => ({
  spec: { id, title: id.toUpperCase(), fileName: `specs/${id}.md` },
  content: `# ${id}\n\n## Implementation Files\n\n- \`src/${id}.ts\`\n\n${text}\n\n## Acceptance Criteria\n\n- It works with ${id}.\n`,
});
/**
 * The end is not included: `words(0, 3)` gives "word0 word1 word2".
 */
const words = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, place) => `word${from + place}`).join(' ');
/** Nothing but these words, so that their number is exact. */
const plain = (id: string, content: string) => ({ ...complete(id), content });

const compile = (sources: Partial<IntakeSources>) =>
  compileProjectIntake({
    projectId: 'P',
    specs: [],
    skillCount: 0,
    rules: [],
    graph: NO_GRAPH,
    ...sources,
  });
/**
 * Shortens findings to strings such as "acceptance_criteria blocker". They are compared as a list,
 * so their order counts too.
 */
const found = async (sources: Partial<IntakeSources>) =>
  (await compile(sources)).findings.map(({ category, severity }) => `${category} ${severity}`);

test('an empty project and a complete spec are ready', async () => {
  expect(await compile({})).toMatchObject({ ready: true, findings: [], blockerCount: 0 });
  expect(await compile({ specs: [complete('a')] })).toMatchObject({ ready: true, findings: [] });
});

test('a spec without a text lacks criteria and files', async () => {
  expect(await found({ specs: [plain('a', '')] })).toEqual([
    'acceptance_criteria blocker',
    'deliverable_ownership blocker',
  ]);
});

test('open wording is told once, and paths and other words are none', async () => {
  const text = 'TODO: cars, bikes, etc. Also todo and todos. Edit `/etc/hosts`, decide later.';
  const [finding] = (await compile({ specs: [complete('a', text)] })).findings;
  expect(finding?.detail).toBe('Potentially non-testable terms: todo, etc, decide later.');
});

// The percentage is the shared words divided by all different words of both: 41 of 50 is 82% and a
// warning, 47 of 50 is 94% and a blocker, 40 of 50 is 80% and not reported. Two equal texts of
// nothing but "the and for" are not reported either.
test.each([
  [words(0, 41), words(0, 50), 'warning', '82%'],
  [words(0, 47), words(0, 50), 'blocker', '94%'],
  [words(0, 40), words(0, 50), undefined, undefined],
  ['the and for', 'the and for', undefined, undefined],
])('specs that say the same overlap', async (one, other, severity, percent) => {
  const { findings } = await compile({ specs: [plain('a', one), plain('b', other)] });
  // These bare texts also lack criteria and files, so the overlap is picked out by its category.
  const overlap = findings.find(({ category }) => category === 'duplicate_specification');
  expect(overlap?.severity).toBe(severity);
  if (percent) expect(overlap?.detail).toContain(`similarity is ${percent}.`);
});

// Titles and wishes that differ in a number alone, or are written in Cyrillic or Chinese, must
// still count as different. The third row is a true copy and shows that such scripts are compared
// at all.
test.each([
  ['Level 1', 'It has 10 enemies', 'Level 2', 'It has 20 enemies', false],
  ['Заказы', 'Клиент оплачивает товары', 'Отчёты', 'Директор видит продажи по дням', false],
  ['Заказы', 'Клиент оплачивает товары', 'Заказы', 'Клиент оплачивает товары', true],
  ['订单', '客户支付商品', '报表', '经理查看每日销售', false],
])('"%s: %s" and "%s: %s"', async (one, first, other, second, isCopy) => {
  const written = [
    [one, first],
    [other, second],
  ].map(([title = '', wish = ''], place) => {
    const spec = `# ${title}\n\n## Requirements\n\n- ${wish}\n`;
    // The added sections have much the same wording in both specs, which must not make them look
    // like copies. The empty result expected for different specs also shows that these sections
    // satisfy the checks for files and criteria.
    const content = ensureAcceptanceCriteria(ensureImplementationFiles(spec, title));
    return plain(`s${place}`, content);
  });
  expect(await found({ specs: written })).toEqual(
    isCopy ? ['duplicate_specification blocker'] : [],
  );
});

// A conflict needs opposite directions on the same subject. "Don't" works like "Never" and in
// either order, small modules and global state are different subjects, and "it" alone is too
// little to count as one.
test.each([
  ['Use tabs for indentation', 'Never use tabs for indentation', true],
  ["Don't use semicolons", 'Use semicolons', true],
  ['Prefer small modules', 'Avoid global state', false],
  ['Use it', 'Never use it', false],
])('%s / %s', async (one, other, isConflict) => {
  const rules = [one, other].map((text) => ({ text, source: 'Project guardrail' }));
  expect(await found({ rules })).toEqual(isConflict ? ['guidance_conflict blocker'] : []);
});

test('a circle names its files', async () => {
  // The graph gives the circle as ids with the first repeated at the end. The detail has to show
  // file names instead.
  const graph = { ...NO_GRAPH, cycles: [['a', 'b', 'a']] };
  // The nine extra words set the text of a apart from that of b. The circle is expected as the
  // first finding.
  const { findings } = await compile({ specs: [complete('a', words(0, 9)), complete('b')], graph });
  expect(findings[0]?.detail).toContain('specs/a.md -> specs/b.md -> specs/a.md');
});

test('the glossary lists names, those of most specs first', async () => {
  // The line break inside "Shopping\nCart" must not split the name. The full list is compared, so
  // capitalised headings such as "Acceptance Criteria" must not appear as terms.
  const specs = [complete('a', 'a Shopping\nCart and an Invoice.'), complete('b', 'the Invoice')];
  expect((await compile({ specs })).glossary).toEqual([
    { term: 'Invoice', occurrences: 2, specIds: ['a', 'b'] },
    { term: 'Shopping Cart', occurrences: 1, specIds: ['a'] },
  ]);
});

test('blank specs are no copies of each other', async () => {
  // Untouched templates share nearly all their text. Other findings may well remain, so the test
  // rules out just the blocker for duplicates.
  const specs = ['a', 'b'].map((id) => plain(id, specTemplate(id, 'spec')));
  expect(await found({ specs })).not.toContain('duplicate_specification blocker');
});
