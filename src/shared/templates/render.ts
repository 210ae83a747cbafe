import {
  resolveTemplatePath,
  splitArguments,
  type TemplateFrame,
} from '#shared/templates/expressions';
import { type Helper, HelperArguments } from '#shared/templates/helper-arguments';
import type { TemplateHelperName } from '#shared/templates/helper-names';
import { isAtlassianDocument, richTextToMarkdown } from '#shared/templates/rich-text';
import { SECRETS_TEXT, SecretsView } from '#shared/templates/secrets-view';
import { findSections, findTopLevelElse, type Section } from '#shared/templates/sections';
import { TOOL_HELPERS } from '#shared/templates/tool-helpers';
import { VALUE_HELPERS } from '#shared/templates/value-helpers';
import { isDiagramObject, isTruthy } from '#shared/templates/values';
import { isRecord, plainText } from '#shared/workflow/json-value';

/**
 * The one engine behind all `{{ … }}` templates. What an expression gives is written as it is: it is
 * neither escaped nor read as a template again.
 */

const MAX_NESTING = 20;

/**
 * Renders a template in a frame. `depth` counts the sections around it, and the links of an else-if
 * chain before it. A template that `usesPatterns` must run where it can be stopped.
 */
export function renderBlock(template: string, frame: TemplateFrame, depth = 0): string {
  if (depth > MAX_NESTING) {
    throw new Error(`Template nesting limit exceeded (>${MAX_NESTING} levels deep).`);
  }
  let output = '';
  let cursor = 0;
  for (const section of findSections(template)) {
    output += renderTemplateTokens(template.slice(cursor, section.start), frame);
    output +=
      section.body === undefined
        ? template.slice(section.start, section.end)
        : renderSection(section, section.body, frame, depth + 1);
    cursor = section.end;
  }
  return output + renderTemplateTokens(template.slice(cursor), frame);
}

function renderSection(
  { kind, condition }: Section,
  body: string,
  frame: TemplateFrame,
  depth: number,
): string {
  const value = resolveTemplatePath(condition, frame);
  if (kind === 'unless') return isTruthy(value) ? '' : renderBlock(body, frame, depth);

  const otherwise = findTopLevelElse(body);
  const main = body.slice(0, otherwise?.index);
  if (kind === 'each') {
    const items = itemsOf(value);
    if (items.length > 0) {
      return items
        .map((item, index) => {
          const value = withPlace(item, index, items.length);
          return renderBlock(main, { value, parent: frame, root: frame.root }, depth);
        })
        .join('');
    }
  } else if (isTruthy(value)) {
    return renderBlock(main, frame, depth);
  }
  if (!otherwise) return '';
  const rest = body.slice(otherwise.tagEnd);
  const [, next] = /^else(?:if|\s+if)\s+([^]+)$/i.exec(otherwise.tag) ?? [];
  return renderBlock(next ? `{{#if ${next}}}${rest}{{/if}}` : rest, frame, depth);
}

/** What a loop goes through: the elements of a list or the fields of an object. */
function itemsOf(value: unknown): readonly unknown[] {
  if (Array.isArray(value)) return value;
  if (!isRecord(value) || isDiagramObject(value)) return [];
  return Object.entries(value).map(([key, field]) => ({
    '@key': key,
    key,
    '@value': field,
    value: field,
  }));
}

/** An object in a loop also tells its place. */
function withPlace(item: unknown, index: number, total: number): unknown {
  if (!isRecord(item)) return item;
  return {
    ...item,
    '@index': index,
    '@indexPlusOne': index + 1,
    '@first': index === 0,
    '@last': index === total - 1,
    '@length': total,
    '@total': total,
    index,
    indexPlusOne: index + 1,
  };
}

/**
 * An expression, or the beginning of one without its closing braces: no later one could end there
 * either, and a search from each would take too long.
 */
const EXPRESSION = /\{\{\{([^}#/{][^}]*)\}\}\}|\{\{([^}#/{][^}]*)(\}\}|)/g;

/** Renders the expressions of a text without sections. */
function renderTemplateTokens(text: string, frame: TemplateFrame): string {
  return text.replace(EXPRESSION, (match, inThree?: string, inTwo = '', braces = '') =>
    inThree || braces ? renderTemplateExpression(inThree ?? inTwo, frame) : match,
  );
}

const HELPERS: Readonly<Record<TemplateHelperName, Helper>> = { ...VALUE_HELPERS, ...TOOL_HELPERS };
const helpers = new Map(Object.entries(HELPERS));

function renderTemplateExpression(text: string, frame: TemplateFrame): string {
  const expression = text.trim();
  if (expression === 'secrets') return SECRETS_TEXT;
  const [name = '', ...words] = splitArguments(expression);
  const helper = helpers.get(name);
  return helper
    ? helper(new HelperArguments(words, frame))
    : renderedText(resolveTemplatePath(expression, frame));
}

function renderedText(value: unknown): string {
  if (value == null) return '';
  if (typeof value === 'string') return value;
  if (value instanceof SecretsView) return SECRETS_TEXT;
  if (isDiagramObject(value)) {
    return value.included === false ? '' : plainText(value.source ?? value.link ?? value.markdown);
  }
  return isAtlassianDocument(value) ? richTextToMarkdown(value) : JSON.stringify(value);
}
