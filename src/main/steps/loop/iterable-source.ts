import { isRecord } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';
import { templateReference } from '#shared/workflow/step-inputs';

import { lookupTemplateValue } from '../../step-kit/templates/render-template';
import { coerceValue, rowsOfAnswer } from '../../step-kit/input-values';
import { tellLeftOut } from '../../step-kit/run-turn';
import type { StepInputs } from '../../step-kit/step-inputs';

const MAX_ITEMS = 10_000;

interface Entry {
  readonly item: unknown;
  /** Of an entry of an object. */
  readonly key?: string;
  readonly value?: unknown;
}

/** What a loop goes over. */
export interface IterableSource {
  readonly expression: string;
  readonly entries: readonly Entry[];
  /** Such as "3 item(s)". */
  readonly count: string;
}

/** The list or object that the `source` input names or holds. Anything else has no entries. */
export function resolveIterableSource(
  inputs: StepInputs,
  context: StepContext,
  label: 'ForEach' | 'Loop',
): IterableSource {
  const path = templateReference(inputs.written('source')) ?? '';
  const named = path && lookupTemplateValue(path, context);
  const isData = typeof named === 'object' && named !== null;
  // As a text, a long list would be copied, and could be longer than a text may be.
  const expression = isData ? path : inputs.text('source');
  const value = rowsOfAnswer(
    isData
      ? named
      : (context.bag.results[expression] ??
          lookupTemplateValue(expression, context) ??
          coerceValue(expression)),
  );
  const all = entriesOf(value);
  if (all.length > MAX_ITEMS) {
    tellLeftOut(
      context,
      `${label}: source "${expression}" has ${all.length} items, which exceeds the safety cap of ${MAX_ITEMS}. Only the first ${MAX_ITEMS} items will be processed. Split the source into smaller batches to process all items.`,
    );
  }
  const entries = all.slice(0, MAX_ITEMS);
  const unit = Array.isArray(value) ? 'item(s)' : 'key-value pair(s)';
  return { expression, entries, count: `${entries.length} ${unit}` };
}

function entriesOf(value: unknown): Entry[] {
  if (Array.isArray(value)) return value.map((item: unknown) => ({ item }));
  if (!isRecord(value)) return [];
  return Object.entries(value).map(([key, field]) => ({
    item: { key, value: field },
    key,
    value: field,
  }));
}
