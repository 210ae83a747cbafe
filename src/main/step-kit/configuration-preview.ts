import { shortened } from '#shared/text/start-of';
import { plainText } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { renderTemplate } from './templates/render-template';

/** The configuration of a step on one line, for its record. */

const MAX_INPUT_LENGTH = 180;
const MAX_ENTRY_LENGTH = 160;

export function previewRenderedInput(value: unknown, run: StepContext): string {
  if (value == null) return '';
  if (typeof value !== 'string') return formatScalar(value);
  let text = value;
  try {
    text = renderTemplate(value, run);
  } catch {
    // The step itself will fail with the reason. Here the template says more.
  }
  // What is left of a secret after a cut could no longer be found.
  return truncateInline(run.redact(text), MAX_INPUT_LENGTH);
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
