/*
 * Puts what a step is set to do into one line of text. The handler's own summary wins; without
 * one, the raw inputs are listed as key=value pairs, each value cut down to a short preview.
 */
import { REDACTED, SENSITIVE_NAME } from '#shared/redaction/known-secrets';
import { counted } from '#shared/text/counted';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { JsonRecord } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import {
  compactConfig,
  previewRenderedInput,
  truncateInline,
} from '../../step-kit/configuration-preview';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepSettings } from '../../step-kit/step-settings';

/** One line that says what a step was told to do. */
export function describeStepConfiguration(
  step: WorkflowStep,
  context: StepContext,
  handler: StepHandler,
): string {
  const summary = handler.summary?.(new StepSettings(step, context));
  // Covers a handler without a summary method as well as one whose method gives undefined. An
  // empty string still counts as a summary.
  if (summary === undefined) return genericInputSummary(step.inputs, context);
  return typeof summary === 'string' ? summary : compactConfig(summary);
}

function genericInputSummary(inputs: JsonRecord, context: StepContext): string {
  const shown = Object.entries(inputs).slice(0, 8);
  // Each pair holds at least its "=", so the joined text is empty only when there are no inputs.
  return (
    shown.map(([key, value]) => `${key}=${previewValue(key, value, context)}`).join(', ') ||
    'No configurable inputs.'
  );
}

function previewValue(key: string, value: unknown, context: StepContext): string {
  // Comes first, so that a list, record or template under such a name is not previewed either.
  if (SENSITIVE_NAME.test(key)) return REDACTED;
  if (Array.isArray(value)) return `[${counted(value.length, 'item')}]`;
  if (typeof value === 'object' && value !== null) return '{...}';
  return truncateInline(previewRenderedInput(value, context), 140);
}
