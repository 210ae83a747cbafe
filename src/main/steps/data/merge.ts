/*
 * Combines at least two results of the same run into one value and stores it under the step's
 * output key. The names are looked up first, then absent sources are refused or let through, and
 * after that the strategy is picked and run on the sources. The "object" strategy keeps an absent
 * source as null under its name, while the others leave it out through present().
 */
import { NonRetryableError } from '#shared/errors';
import { isRecord, type JsonRecord } from '#shared/workflow/json-value';

import { stepOutputKey } from '../../step-kit/result-keys';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { lookupTemplateValue } from '../../step-kit/templates/render-template';

interface Source {
  readonly name: string;
  /** Undefined when there is no such result. */
  readonly value: unknown;
}

/** The ways to make one value of several. */
const STRATEGIES = new Map<string, (sources: readonly Source[]) => unknown>([
  ['array', present],
  ['concat', (sources) => present(sources).flat()],
  ['first', (sources) => present(sources)[0] ?? null],
  ['merge', (sources) => Object.fromEntries(present(sources).flatMap(fieldsOf))],
  [
    'object',
    (sources) => Object.fromEntries(sources.map(({ name, value }) => [name, value ?? null])),
  ],
]);

/** Combines earlier results. */
export const handler: StepHandler = {
  type: 'MERGE',
  async execute(step, context) {
    const inputs = new StepInputs(step.inputs, context);
    // The prefix may be left out: "results.a" and "a" read the same result. It is cut before empty
    // names are dropped, so a bare "results." does not count as a source.
    const sources = inputs
      .list('sources')
      .map((source) => source.replace(/^results\./, ''))
      .filter(Boolean)
      .map((name) => ({ name, value: lookupTemplateValue(`results.${name}`, context) }));
    if (sources.length < 2)
      throw new NonRetryableError('Merge requires at least two result sources.');

    // Only undefined is missing here. A source whose value is null counts as present.
    const missing = sources.filter(({ value }) => value === undefined);
    if (missing.length > 0 && !inputs.isOff('requireAll')) {
      const names = missing.map(({ name }) => `results.${name}`).join(', ');
      throw new Error(`Merge is missing required source(s): ${names}.`);
    }
    const strategy = inputs.text('strategy').toLowerCase() || 'object';
    const combine = STRATEGIES.get(strategy);
    if (!combine) throw new NonRetryableError(`Unsupported Merge strategy: ${strategy}.`);

    const key = stepOutputKey(step, 'merged');
    // An error in the strategy leaves this key as it was, because the value is made before it is
    // assigned.
    context.bag.results[key] = combine(sources);
    context.log.info(
      `Merged ${sources.length - missing.length}/${sources.length} source(s) into results.${key} using ${strategy}.`,
    );
  },
  summary: (settings) => ({
    sources: settings.shown('sources'),
    strategy: settings.stored('strategy', 'object'),
    requireAll: settings.stored('requireAll', 'true'),
    outputKey: settings.key('outputKey', 'merged'),
  }),
};

function present(sources: readonly Source[]): unknown[] {
  return sources.map(({ value }) => value).filter((value) => value !== undefined);
}

/**
 * Later sources win, since Object.fromEntries keeps the last entry of a key: { a: 1 } and { a: 2,
 * b: 3 } become { a: 2, b: 3 }.
 */
function fieldsOf(value: unknown): [key: string, value: unknown][] {
  if (!isRecord(value)) throw new Error('Merge strategy "merge" accepts only object sources.');
  return Object.entries(value satisfies JsonRecord);
}
