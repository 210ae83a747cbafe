/*
 * Renders templates and looks up values against sample runs, with a temporary database behind the
 * secrets. The checks cover which names win, how secrets stay hidden as a whole, and what happens
 * when a pattern, a template or a row of templates takes too long. Rendering counts its time in a
 * variable of its module, which goes back to zero only on a later turn of the event loop. Tests
 * therefore wait for a turn where they need a fresh count.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';

import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { PATTERN_TIMEOUT_MESSAGE } from '#shared/templates/text-tools/patterns';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { secretsRepo } from '../../database/repos/secrets-repo';
import { sampleContext } from '../step-context.fixture';
import { StepInputs } from '../step-inputs';
import { lookupTemplateValue, renderTemplate, renderTemplateBlock } from './render-template';

useTemporaryDatabase();

// What is rendered without a break shares its time.
beforeEach(() => nextTurn());

const withParams = (params: Record<string, unknown>) => {
  const { input } = sampleContext().bag;
  return sampleContext({}, { input: { ...input, params } });
};

it('reads the parameters by their bare names, but never in place of a name of its own', () => {
  // `results` and `now` are names of the template root, so these two parameters lose: `results`
  // gives the empty object and `now` gives a time.
  const run = withParams({ customer: 'Ada', results: 'x', now: 'x', diagrams: { markdown: 'd' } });
  const template =
    '{{ customer }} {{ input.params.customer }} {{ results }} {{ diagrams.sequence }}';
  expect(renderTemplate(template, run)).toBe('Ada Ada {} d');
  expect(lookupTemplateValue('now', run)).toMatch(/^\d{4}-\d\d-\d\dT/);
});

it('gives the parts of one moment, the day by the local clock', () => {
  // Three in the morning, local time, tells the two clocks apart: five hours ahead of UTC it is
  // still 1 January there.
  vi.useFakeTimers({ now: new Date(2026, 0, 2, 3) });
  const template = '{{ year }}-{{ month }}-{{ day }} {{ timestamp }}';
  expect(renderTemplate(template, sampleContext())).toBe(`2026-01-02 ${Date.now()}`);
  vi.useRealTimers();
});

it('looks values up with their type', () => {
  const run = sampleContext({ list: [1, 2], __each_item: 'x' });
  expect(lookupTemplateValue('results.list', run)).toEqual([1, 2]);
  // The first item is 1, and 1 is not greater than 1, so the answer is the boolean false and not a
  // text.
  expect(lookupTemplateValue('gt results.list[0] 1', run)).toBe(false);
  expect(lookupTemplateValue('loop.item', run)).toBe('x');
  expect(lookupTemplateValue('results.none', run)).toBeUndefined();
});

describe('secrets', () => {
  it('come from the run, or else from the store, with those of the workflow on top', () => {
    secretsRepo.set('KEY', 'global');
    secretsRepo.set('OTHER', 'other');
    secretsRepo.set('KEY', 'own', 'sample');
    const template = '{{ secrets.KEY }} {{ secrets.OTHER }}';
    expect(renderTemplate(template, sampleContext({}, { secretsCache: undefined }))).toBe(
      'own other',
    );
    // Secrets on the run replace the store instead of adding to it, so OTHER comes out empty
    // although it is stored.
    expect(renderTemplate(template, sampleContext({}, { secretsCache: { KEY: 'run' } }))).toBe(
      'run ',
    );
  });

  it('never show as a whole', () => {
    const run = sampleContext({}, { secretsCache: { KEY: 's3cret' } });
    const text = renderTemplate('{{ secrets }} {{ @root }} {{ bag }} {{ toJSON @root }}', run);
    expect(text).toMatch(/^\[secrets\] .*"secrets":"\[secrets\]"/);
    expect(text).not.toMatch(/s3cret|secretsCache/);
  });
});

it('stops a pattern that would take for ever, and goes on', async () => {
  // Nested pluses can split 40 letters in 2^39 ways, and the `!` at the end makes each of them
  // fail.
  const row = { text: `${'a'.repeat(40)}!`, evil: '(a+)+$', good: '!$' };
  const render = (template: string) => renderTemplateBlock(template, { value: row, root: row });
  const before = process.threadCpuUsage();
  expect(() => render('{{ regexTest text evil }}')).toThrow(PATTERN_TIMEOUT_MESSAGE);
  // The limit is two seconds in microseconds, of processor time on this thread, so waiting on a
  // busy machine does not count.
  expect(process.threadCpuUsage(before).user).toBeLessThan(2_000_000);
  // The time of the stopped pattern still counts towards the row until this turn has passed.
  await nextTurn();
  expect(render('{{ regexTest text good }}')).toBe('Match.');
  // An error that is no time limit keeps its own message, even in a template that uses patterns.
  expect(() => render('{{ regexTest text good }}{{ jsonFormat text }}')).toThrow('Unexpected "a"');
});

it('gives the secrets as a text where they are a whole input', () => {
  const run = sampleContext({}, { secretsCache: { KEY: 's3cret' } });
  expect(new StepInputs({ value: '{{ secrets }}' }, run).value('value')).toBe('[secrets]');
});

describe('limits of time', () => {
  const rows = Array.from({ length: 100 }, (_, id) => ({ id }));
  const render = (ending = '') =>
    renderTemplateBlock(`{{#each rows}}{{#if (eq id "x")}}a{{/if}}{{/each}}${ending}`, {
      value: { rows },
      root: { rows },
    });
  /** Lets a clock go on by so much each time that somebody looks at it. */
  const advance = (clock: { now(): number }, ms: number) => {
    let time = clock.now();
    vi.spyOn(clock, 'now').mockImplementation(() => (time += ms));
  };
  afterEach(() => vi.restoreAllMocks());

  it('also hold for many templates in a row that each stay within their own', async () => {
    // A render reads this clock at its start and at its end, so it adds at least 100 ms to the
    // row.
    advance(performance, 100);
    const row = () => {
      for (let number = 0; number < 50; number++) render();
    };
    expect(row).toThrow('The templates of this step take too long together.');
    await nextTurn();
    expect(render()).toBe('');
  });

  it('blame no pattern for a template that only takes long', () => {
    // The template has a pattern and so runs under the outer limit too, but its own limit must be
    // the one that speaks.
    advance(Date, 2000);
    expect(() => render('{{ regexTest a b }}')).toThrow('This template takes too long.');
  });
});
