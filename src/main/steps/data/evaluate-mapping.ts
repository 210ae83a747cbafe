import { messageOf } from '#shared/errors';
import { convertMappingValue, type MappingRule } from '#shared/steps/data/mapping-rules';
import type { TemplateRun } from '#shared/templates/template-root';
import { templateReference } from '#shared/workflow/step-inputs';

import {
  lookupTemplateValue,
  renderTemplate,
  renderTemplateBlock,
  templateRoot,
} from '../../step-kit/templates/render-template';
import { filledValue } from '../../step-kit/step-inputs';

/** The data does not fit the rule. The message is about the value alone. */
export class UnfitValueError extends Error {
  override readonly name = 'UnfitValueError';

  constructor(
    message: string,
    /** The same, in a sentence that names the target. */
    readonly inStep: string,
  ) {
    super(message);
  }
}

/**
 * What a rule gives in a run: a value, or the rows of a table. `key` is the target's name. It waits
 * for `breathe` before each piece of work.
 */
export async function evaluateMapping(
  rule: MappingRule,
  key: string,
  run: TemplateRun,
  breathe: () => Promise<void>,
): Promise<unknown> {
  await breathe();
  return rule.kind === 'rows' ? tableRows(rule, run, breathe) : mappedValue(rule, key, run);
}

function mappedValue(rule: MappingRule, key: string, run: TemplateRun): unknown {
  const { type, required } = rule;
  const text = renderTemplate(rule.value, run);
  const coerced = filledValue(text, rule.value, (template, place) =>
    renderTemplate(template, run, place),
  );
  // What is to be a text stays as it is written: a postal code keeps its first 0.
  let value = type === 'string' ? text : coerced;
  if (text === '' || coerced === null) {
    const nothing = type === 'auto' ? coerced : null;
    value = Object.hasOwn(rule, 'defaultValue') ? rule.defaultValue : nothing;
  }
  if (required && (value == null || value === '')) {
    throw new UnfitValueError(
      'Required target resolved to an empty value.',
      `Data Mapping required target "${key}" resolved to an empty value.`,
    );
  }
  if (value == null) return null;
  try {
    return convertMappingValue(value, type);
  } catch (error) {
    const reason = messageOf(error);
    throw new UnfitValueError(reason, `Data Mapping target "${key}" ${reason.toLowerCase()}`);
  }
}

async function tableRows(
  { source = '', columns = [], required }: MappingRule,
  run: TemplateRun,
  breathe: () => Promise<void>,
): Promise<string[][]> {
  const list = lookupTemplateValue(pathOf(source), run);
  if (!Array.isArray(list)) {
    if (!required) return [];
    throw new Error(`Data Mapping rows source "${source}" did not resolve to an array.`);
  }
  const root = templateRoot(run);
  const rows: string[][] = [];
  for (const value of list) {
    await breathe();
    rows.push(columns.map((column) => renderTemplateBlock(column, { value, root }).trim()));
  }
  return rows;
}

/** A path, with or without the braces around it. */
export const pathOf = (written: string): string => templateReference(written) ?? written.trim();
