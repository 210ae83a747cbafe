import { renderedText } from '#shared/templates/rendered-text';
import { shortened, startOf } from '#shared/text/start-of';
import { isRecord, type JsonRecord, plainText } from '#shared/workflow/json-value';
import { templateReference } from '#shared/workflow/step-inputs';
import type { StepContext } from '#shared/workflow/step-context';

import { lookupTemplateValue, renderTemplate } from './templates/render-template';

/** The configuration of a step on one line, for its record. */

const MAX_INPUT_LENGTH = 180;
const MAX_ENTRY_LENGTH = 160;
/** What is left of a secret after a cut could no longer be found: so long a one is seen as a whole. */
const SEEN_LENGTH = MAX_INPUT_LENGTH + 20_000;

export function previewRenderedInput(value: unknown, run: StepContext): string {
  if (value == null) return '';
  if (typeof value !== 'string') return formatScalar(value);
  let text = value;
  try {
    text = beginningOfResult(value, run) ?? renderTemplate(value, run);
  } catch {
    // The step itself will fail with the reason. Here the template says more.
  }
  return truncateInline(run.redact(startOf(text, SEEN_LENGTH)), MAX_INPUT_LENGTH);
}

/** Of a template that is a whole list or record: that can be many megabytes, and all but a line is cut. */
function beginningOfResult(template: string, run: StepContext): string | undefined {
  const path = templateReference(template);
  if (!path?.startsWith('results.')) return undefined;
  const found = lookupTemplateValue(path, run);
  return typeof found === 'object' && found !== null ? renderedText(beginningOf(found)) : undefined;
}

function beginningOf(value: unknown, room = { left: SEEN_LENGTH }): unknown {
  room.left -= typeof value === 'string' ? value.length : 1;
  if ((!Array.isArray(value) && !isRecord(value)) || 'toJSON' in value) return value;
  const copy: unknown[] | JsonRecord = Array.isArray(value) ? [] : {};
  for (const key of Object.keys(value)) {
    if (room.left <= 0) break;
    Reflect.set(copy, key, beginningOf(Reflect.get(value, key), room));
  }
  return copy;
}

export function compactConfig(entries: Readonly<Record<string, unknown>>): string {
  return Object.entries(entries)
    .map(([name, value]) => `${name}=${truncateInline(formatScalar(value), MAX_ENTRY_LENGTH)}`)
    .join(', ');
}

export function formatScalar(value: unknown): string {
  if (value == null || value === '') return 'not set';
  if (Array.isArray(value)) return `[${value.map(plainText).join(', ')}]`;
  return typeof value === 'object' ? JSON.stringify(value) : plainText(value);
}

/** A text on one line, and never longer than that. */
export function truncateInline(text: string, length: number): string {
  return shortened(text.replace(/\s+/g, ' ').trim(), length);
}
