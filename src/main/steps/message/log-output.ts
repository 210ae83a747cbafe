/*
 * Copies entries of bag.results into the run's log, one message for each key, and closes with a
 * count. The step's keys narrow the selection, and an empty selection is reported without failing
 * the step. Each value is turned into text, redacted and then shortened, in that order.
 */
import { REDACTED, SENSITIVE_NAME } from '#shared/redaction/known-secrets';
import { startOf } from '#shared/text/start-of';
import { plainText } from '#shared/workflow/json-value';

import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';

/**
 * Counted in the text of one value, before the truncation mark is added.
 */
const MAX_LENGTH = 2000;

/** Writes results into the log of the run. */
export const handler: StepHandler = {
  type: 'LOG_OUTPUT',
  async execute(step, context) {
    const { bag, log, redact } = context;
    const inputs = new StepInputs(step.inputs, context);
    const level = inputs.choice('level', ['warn', 'error'], 'info');
    const label = inputs.text('label') || step.name;
    // "results.mail" and "mail" select the same entry.
    const wanted = inputs.writtenList('keys').map((key) => key.replace(/^results\./, ''));
    // Keys that begin with two underscores stay out even when they are asked for by name.
    const entries = Object.entries(bag.results).filter(
      ([key]) => !key.startsWith('__') && (wanted.length === 0 || wanted.includes(key)),
    );
    if (entries.length === 0) {
      log[level](`[workflow-log] ${label}: no matching results to log.`);
      return;
    }
    for (const [key, value] of entries) {
      // Redacting comes before shortening: a secret cut in half at the limit might no longer be
      // recognised. A sensitive key hides its value whatever it holds.
      const text = SENSITIVE_NAME.test(key) ? REDACTED : shortened(redact(readable(value)));
      log[level](`[workflow-log] ${label} | results.${key}: ${text}`);
    }
    log.info(`[workflow-log] ${label}: logged ${entries.length} result(s).`);
  },
  summary: (settings) => ({
    keys: settings.filled('keys', 'all results'),
    label: settings.filled('label', settings.step.name),
    level: settings.filled('level', 'info'),
  }),
};

function readable(value: unknown): string {
  if (value === null) return 'null';
  if (typeof value !== 'object') return plainText(value);
  try {
    // Throws on circular references and on BigInt values, which then fall back to plainText.
    return JSON.stringify(value, null, 2);
  } catch {
    return plainText(value);
  }
}

const shortened = (text: string) =>
  text.length > MAX_LENGTH ? `${startOf(text, MAX_LENGTH)}… [truncated]` : text;
