/*
 * Checks how loosely written model answers become workable: names of step types, clarifying
 * questions, whole workflows and the size of an answer. Most of the tests run
 * repairWorkflowDeterministically on small sample workflows and compare either the mended steps or
 * the sentences about the repairs. Those sentences are compared word for word and in order, so a
 * change of their wording or of the order of repairs shows here.
 */
import { expect, it } from 'vitest';

import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';
import { validateWorkflow } from '#shared/workflow/workflow-schema';

import { assertWorkableSize } from './answer-size';
import { normalizeClarifyQuestions } from './clarify-questions';
import { repairWorkflowDeterministically } from './repair-workflow';
import { normalizeStepType } from './step-type-names';

// A name is trimmed and put in capitals first, which is enough for ' human_approval '. Otherwise
// all but letters, digits and slashes is removed and the rest is looked up among the spellings:
// 'For Each' becomes FOREACH, and 'data/mapping' keeps its slash. 'constructor' must not find an
// inherited property, and values that are no text count as empty; both end as DATA_MAPPING.
it.each([
  ['ai_transform', 'AI_TRANSFORM'],
  ['ai-step', 'AI_TRANSFORM'],
  ['REST call', 'HTTP_REQUEST'],
  ['data/mapping', 'DATA_MAPPING'],
  ['For Each', 'FOREACH'],
  [' human_approval ', 'HUMAN_APPROVAL'],
  ['Analys PDF', 'PDF_ANALYSIS'],
  ['Template Render', 'DATA_MAPPING'],
  ['constructor', 'DATA_MAPPING'],
  [7, 'DATA_MAPPING'],
  [undefined, 'DATA_MAPPING'],
])('takes the type %j for %s', (written, type) => {
  expect(normalizeStepType(written)).toBe(type);
});

// Ten entries go in. The null is dropped without using up a number, which is why '???', the fifth
// entry, is expected as q4.
it('reads questions from whatever a model answered', () => {
  const questions = normalizeClarifyQuestions([
    { id: 'Repo URL', hint: ' Where? ', placeholder: ' ' },
    {
      label: 'Branch',
      id: 'branch',
      kind: 'Select',
      options: ['main', 5, '', { value: 'dev', label: 'Dev' }],
      required: false,
    },
    { question: 'Branch?', kind: 'number', options: ['x'] },
    null,
    { label: '???' },
    ...Array.from({ length: 5 }, (_, index) => ({ id: `more ${index}` })),
  ]);
  // An id that is already taken gets its position, so the second "branch" becomes branch_3. In the
  // options 5 turns into text, the empty one goes and an object gives its label. The unknown kind
  // 'number' falls back to text and loses its options, and a blank placeholder disappears.
  expect(questions.slice(0, 4)).toEqual([
    { id: 'repo_url', label: 'Repo URL', hint: 'Where?', required: true, kind: 'text' },
    {
      id: 'branch',
      label: 'Branch',
      required: false,
      kind: 'select',
      options: ['main', '5', 'Dev'],
    },
    { id: 'branch_3', label: 'Branch?', required: true, kind: 'text' },
    { id: 'q4', label: '???', required: true, kind: 'text' },
  ]);
  // Nine usable questions are cut to seven.
  expect(questions).toHaveLength(7);
  expect(normalizeClarifyQuestions({ questions: 'none' })).toEqual([]);
});

/**
 * `more` sets fields of the step itself, such as dependsOn or name, beside its inputs.
 */
const ai = (id: string, outputKey: string, prompt = 'Go', more = {}) =>
  sampleStep(id, 'AI_TRANSFORM', { prompt, outputKey }, more);
const promptsOf = (repair: ReturnType<typeof repairWorkflowDeterministically>) =>
  repair.repaired.steps.map((step) => step.inputs.prompt);

it('mends order, dependencies, mode and version', () => {
  // Step "b" depends on itself and on a step that does not exist.
  const workflow = sampleWorkflow([ai('a', 'a'), ai('b', 'b', 'Go', { dependsOn: ['b', 'gone'] })]);
  const written = { ...workflow, schemaVersion: '2.0', executionMode: 'Parallel' };
  // The copy above is shallow, so both objects share these steps. The orders become 1 and 3, and
  // only the second needs a repair.
  written.steps.forEach((step, index) => Object.assign(step, { order: index * 2 + 1 }));
  Object.assign(written.steps[1] ?? {}, { id: undefined });
  const { repaired, repairsApplied } = repairWorkflowDeterministically(
    Object.assign(structuredClone(workflow), written),
  );
  // The new id is given before the dependencies are checked. By then 'b' is no longer the id of
  // any step, so it goes together with 'gone'. The id is random, hence the pattern.
  expect(repairsApplied).toEqual([
    'Normalized schemaVersion to "1.0.0"',
    'Normalized executionMode to "PARALLEL"',
    'Reordered step "b" from 3 to 2',
    expect.stringMatching(/^Assigned stable ID "step_2_[0-9a-z]{6}" to step "b"$/),
    'Removed invalid dependsOn references from step "b"',
  ]);
  expect(validateWorkflow(repaired)).toEqual({ valid: true, errors: [] });
});

// The step that published `summary` has a new id and a new key, and is known again only by its
// name: ' A ' and 'a' are equal once trimmed and in small letters.
it('points lost references to the result that took their place', () => {
  const previous = sampleWorkflow([ai('a', 'summary'), ai('b', 'b')]);
  const renamed = sampleWorkflow([
    ai('x', 'other'),
    ai('new', 'digest', 'Go', { name: ' A ' }),
    ai('b', 'b', '{{ uppercase results.summary.text }} {{results.nothing}} {{ results.__each_x }}'),
    ai(
      'c',
      'c',
      '{{#if (eq results.summary "results.summary")}}{{else if results.summary}}{{/if}}',
    ),
  ]);
  const repair = repairWorkflowDeterministically(renamed, previous);
  // Only the key is replaced, and the path `.text` stays. `nothing` was never published and
  // several results could be meant, so it is left alone, as is the key of a loop.
  expect(promptsOf(repair)[2]).toBe(
    '{{ uppercase results.digest.text }} {{results.nothing}} {{ results.__each_x }}',
  );
  // The quoted "results.summary" is a text to compare with, not a reference.
  expect(promptsOf(repair)[3]).toBe(
    '{{#if (eq results.digest "results.summary")}}{{else if results.digest}}{{/if}}',
  );
  expect(repair.repairsApplied[0]).toBe(
    'Rewrote orphaned reference results.summary.text -> results.digest.text in step "b"',
  );
  // Without a previous workflow there are no aliases, but with a single earlier result the whole
  // reference, path included, becomes that result.
  const single = sampleWorkflow([ai('a', 'aiResult'), ai('b', 'b', '{{ results.summary.text }}')]);
  expect(promptsOf(repairWorkflowDeterministically(single))[1]).toBe('{{ results.aiResult }}');
});

// Two cases must pass untouched: a result that both lanes of a condition publish, and, in DAG
// mode, a result of a step that stands further down the list.
it('leaves references alone that the engine can read', () => {
  const lane = (id: string, kind: 'when' | 'else') => ({
    id,
    label: id,
    kind,
    steps: [ai(`in ${id}`, 'verdict')],
  });
  const choice = sampleStep(
    'choice',
    'CONDITION',
    {},
    {
      branches: [lane('yes', 'when'), lane('no', 'else')],
    },
  );
  const afterLanes = sampleWorkflow([ai('a', 'a'), choice, ai('b', 'b', '{{ results.verdict }}')]);
  const byDependencies = sampleWorkflow(
    [ai('a', 'a'), ai('b', 'b', '{{ results.c }}', { dependsOn: ['c'] }), ai('c', 'c')],
    { executionMode: 'DAG' },
  );
  for (const workflow of [afterLanes, byDependencies]) {
    // The samples must be valid to begin with, or an empty list of repairs would prove little.
    expect(validateWorkflow(workflow).errors).toEqual([]);
    expect(repairWorkflowDeterministically(workflow).repairsApplied).toEqual([]);
  }
});

it('compares the word that a classification found, in conditions that are new', () => {
  const rule = { variable: 'results.mail', operator: 'equals', value: 'simple' };
  const choice = (id: string) => {
    const lane = { id, label: id, kind: 'when', condition: { match: 'all', rules: [rule] } };
    return sampleStep(id, 'CONDITION', {}, { branches: [{ ...lane, steps: [] }] as never });
  };
  const classify = sampleStep('sort', 'DOCUMENT_CLASSIFY', { outputKey: 'mail' });
  const workflow = sampleWorkflow([classify, choice('new')]);
  // The repair works on a copy, so the same workflow can serve as candidate and as previous one.
  const testedBy = (previous?: typeof workflow) =>
    repairWorkflowDeterministically(workflow, previous).repaired.steps[1]?.branches?.[0]?.condition
      ?.rules[0]?.variable;
  // Without a previous workflow the condition counts as new and is pointed to the word. With the
  // same rule in the previous workflow it stays as it was.
  expect(testedBy()).toBe('results.mailCategory');
  expect(testedBy(workflow)).toBe('results.mail');
});

it('sends new e-mails as what their text is', () => {
  // These mails have no bodyFormat, which is what makes the repair choose one.
  const mail = (id: string, body: string) => sampleStep(id, 'EMAIL_SEND', { to: 'a@b.c', body });
  const render = (outputKey: string, format: string) =>
    sampleStep(outputKey, 'TEMPLATE_RENDER', { outputKey, format, template: 'x' });
  const steps = [
    render('page', 'html'),
    render('notes', 'markdown'),
    mail('1', 'Order <17>\nis ready'),
    mail('2', '<p>Ready</p>'),
    mail('3', '{{ results.page }}'),
    mail('4', '{{ results.notes }}'),
  ];
  const { repaired } = repairWorkflowDeterministically(sampleWorkflow(steps));
  const formats = repaired.steps.slice(2).map(({ inputs }) => inputs.bodyFormat);
  // `<17>` is no HTML tag, so the first mail falls back to markdown, while `<p>` makes the second
  // html. The last two take the format of the template that they show.
  expect(formats).toEqual(['markdown', 'html', 'html', 'markdown']);
});

// The nesting is deep enough to overflow the stack of a plain recursive walk, yet the answer must
// be the ordinary "too large". 1001 steps are refused at the top and inside a branch; 1000 still
// pass.
it('refuses answers that nobody could work with', () => {
  let deep: unknown = 1;
  for (let level = 0; level < 100_000; level++) deep = [deep];
  const steps = Array.from({ length: 1001 }, () => ({}));
  for (const answer of [deep, { steps }, { steps: [{ branches: [{ steps }] }] }]) {
    expect(() => assertWorkableSize(answer)).toThrow('too large');
  }
  expect(() => assertWorkableSize({ steps: steps.slice(1) })).not.toThrow();
});
