import { stopAfter, TimeLimitError } from '#node/stop-after';
import { resolveTemplatePath, type TemplateFrame } from '#shared/templates/expressions';
import { renderBlock } from '#shared/templates/render';
import { RENDER_TIME_LIMIT_MS } from '#shared/templates/render-limits';
import { templateRootOf, type TemplateRun } from '#shared/templates/template-root';
import { PATTERN_TIMEOUT_MESSAGE, usesPatterns } from '#shared/templates/text-tools/patterns';
import type { ValuePlace } from '#shared/templates/value-places';
import type { JsonRecord } from '#shared/workflow/json-value';

import { readSecrets } from './read-secrets';

/** Templates in the main process: with the secrets of the run, and never for long. */

/** What is still under way this long after the end of all else is a pattern. */
const PATTERN_TIME_LIMIT_MS = RENDER_TIME_LIMIT_MS + 500;

/** For all templates that are rendered without a break: a step can have thousands of them. */
const LONGEST_ROW_MS = 2 * RENDER_TIME_LIMIT_MS;
let rowMs = 0;

function countToRow(startedAt: number): void {
  if (rowMs === 0) setImmediate(() => (rowMs = 0));
  rowMs += performance.now() - startedAt;
}

export function renderTemplate(template: string, run: TemplateRun, place?: ValuePlace): string {
  if (!template.includes('{{')) return template;
  const root = templateRoot(run);
  return renderTemplateBlock(template, { value: root, root }, place);
}

/** The value at a path, with its type, or undefined. A comparison gives true or false. */
export function lookupTemplateValue(path: string, run: TemplateRun): unknown {
  const root = templateRoot(run);
  return resolveTemplatePath(path, { value: root, root });
}

/** Renders in a scope of the caller's own, such as a row of a table. */
export function renderTemplateBlock(
  template: string,
  frame: TemplateFrame,
  place?: ValuePlace,
): string {
  if (rowMs > LONGEST_ROW_MS) {
    throw new Error(
      'The templates of this step take too long together. Let them go through fewer items, or divide them among several steps.',
    );
  }
  const startedAt = performance.now();
  try {
    if (!usesPatterns(template)) return renderBlock(template, frame, place);
    return stopAfter(PATTERN_TIME_LIMIT_MS, () => renderBlock(template, frame, place));
  } catch (error) {
    throw error instanceof TimeLimitError ? new Error(PATTERN_TIMEOUT_MESSAGE) : error;
  } finally {
    countToRow(startedAt);
  }
}

export function templateRoot(run: TemplateRun): JsonRecord {
  return templateRootOf(run, secretsOf(run));
}

/** The secrets that a template of the run can read, by name. */
export function secretsOf({ bag, task }: TemplateRun): Readonly<Record<string, string>> {
  return bag.secretsCache ?? readSecrets(task.workflowId);
}
