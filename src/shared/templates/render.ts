import { compileExpression, splitArguments } from '#shared/templates/expressions';
import { columnsOf, itemFrame, type TemplateFrame } from '#shared/templates/frames';
import { type Helper, HelperArguments, HelperWords } from '#shared/templates/helper-arguments';
import type { TemplateHelperName } from '#shared/templates/helper-names';
import { RenderLimits } from '#shared/templates/render-limits';
import { renderedText } from '#shared/templates/rendered-text';
import { SECRETS_TEXT } from '#shared/templates/secrets-view';
import { findSections, findTopLevelElse, type Section } from '#shared/templates/sections';
import { TOOL_HELPERS } from '#shared/templates/tool-helpers';
import { TYPED_HELPERS, type TypedHelper, writtenOut } from '#shared/templates/typed-helpers';
import type { ValuePlace } from '#shared/templates/value-places';
import { VALUE_HELPERS } from '#shared/templates/value-helpers';
import { isDiagramObject, isTruthy } from '#shared/templates/values';
import { isRecord } from '#shared/workflow/json-value';

/**
 * The one engine behind all `{{ … }}` templates. What an expression gives is written as it is: it is
 * neither escaped nor read as a template again. A template is read once, however often it is used.
 */

const MAX_NESTING = 20;

class Rendering extends RenderLimits {
  constructor(readonly place: ValuePlace | undefined) {
    super();
  }
}

/** Writes a part of a template out. */
type Part = (frame: TemplateFrame, rendering: Rendering) => string;

/**
 * Renders a template in a frame. One that `usesPatterns` must run where it can be stopped. What a
 * machine reads afterwards has a `place`, so that no value can change the text around it.
 */
export function renderBlock(template: string, frame: TemplateFrame, place?: ValuePlace): string {
  return compiled(template)(frame, new Rendering(place));
}

/** Tables render the same short templates for each of their rows. */
const known = new Map<string, Part>();
const MAX_KNOWN = 200;
const MAX_KNOWN_LENGTH = 10_000;

function compiled(template: string): Part {
  const block = known.get(template) ?? compileBlock(template, 0);
  if (template.length > MAX_KNOWN_LENGTH || known.has(template)) return block;
  if (known.size === MAX_KNOWN) known.clear();
  known.set(template, block);
  return block;
}

/** Templates repeat themselves: what is written alike is prepared once. */
const knownPieces = new Map<string, Part>();
const MAX_KNOWN_PIECES = 1000;
const MAX_PIECE_LENGTH = 300;

function prepared(written: string, depth: number, compile: () => Part): Part {
  if (written.length > MAX_PIECE_LENGTH) return compile();
  const key = depth + written;
  let piece = knownPieces.get(key);
  if (!piece) {
    piece = compile();
    if (knownPieces.size === MAX_KNOWN_PIECES) knownPieces.clear();
    knownPieces.set(key, piece);
  }
  return piece;
}

/** `depth` counts the sections around the block, and the links of an else-if chain before it. */
function compileBlock(template: string, depth: number): Part {
  if (depth > MAX_NESTING) {
    throw new Error(`Template nesting limit exceeded (>${MAX_NESTING} levels deep).`);
  }
  const parts: (string | Part)[] = [];
  let cursor = 0;
  for (const section of findSections(template)) {
    parts.push(...compileText(template.slice(cursor, section.start)));
    const written = template.slice(section.start, section.end);
    const { body } = section;
    parts.push(
      body === undefined
        ? written
        : prepared(written, depth + 1, () => compileSection(section, body, depth + 1)),
    );
    cursor = section.end;
  }
  parts.push(...compileText(template.slice(cursor)));
  return (frame, rendering) => {
    const { place } = rendering;
    let output = '';
    for (const part of parts) {
      if (typeof part !== 'string') output += part(frame, rendering);
      else output += place ? place.text(part) : part;
    }
    rendering.checkLength(output);
    return output;
  };
}

/** Only what is rendered is read: deep sections that are never reached do no harm. */
function blockOnDemand(template: string, depth: number): Part {
  let block: Part | undefined;
  return (frame, rendering) => (block ??= compileBlock(template, depth))(frame, rendering);
}

const nothing: Part = () => '';

function compileSection({ kind, condition }: Section, body: string, depth: number): Part {
  const valueOf = compileExpression(condition);
  if (kind === 'unless') {
    const block = blockOnDemand(body, depth);
    return (frame, rendering) => (isTruthy(valueOf(frame)) ? '' : block(frame, rendering));
  }

  const elseTag = findTopLevelElse(body);
  const main = blockOnDemand(body.slice(0, elseTag?.index), depth);
  let otherwise = nothing;
  if (elseTag) {
    const rest = body.slice(elseTag.tagEnd);
    const [, next] = /^else(?:if|\s+if)\s+([^]+)$/i.exec(elseTag.tag) ?? [];
    otherwise = blockOnDemand(next ? `{{#if ${next}}}${rest}{{/if}}` : rest, depth);
  }
  if (kind === 'if') {
    return (frame, rendering) => (isTruthy(valueOf(frame)) ? main : otherwise)(frame, rendering);
  }
  return (frame, rendering) => {
    const items = itemsOf(valueOf(frame));
    if (items.length === 0) return otherwise(frame, rendering);
    const hasColumn = columnsOf(items);
    let output = '';
    for (let index = 0; index < items.length; index++) {
      rendering.countTurn();
      output += main(itemFrame(items, index, frame, hasColumn), rendering);
      rendering.checkLength(output);
    }
    return output;
  };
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

/**
 * An expression, or the beginning of one without its closing braces: no later one could end there
 * either, and a search from each would take too long.
 */
const EXPRESSION = /\{\{\{([^}#/{][^}]*)\}\}\}|\{\{([^}#/{][^}]*)(\}\}|)/g;

/** The expressions of a text without sections, with the texts between them. */
function compileText(text: string): (string | Part)[] {
  const parts: (string | Part)[] = [];
  let cursor = 0;
  for (const match of text.matchAll(EXPRESSION)) {
    const [written, inThree, inTwo = '', braces = ''] = match;
    if (!inThree && !braces) continue;
    if (match.index > cursor) parts.push(text.slice(cursor, match.index));
    const expression = inThree ?? inTwo;
    parts.push(prepared(expression, 0, () => compileOutput(expression)));
    cursor = match.index + written.length;
  }
  if (cursor < text.length) parts.push(text.slice(cursor));
  return parts;
}

const HELPERS: Readonly<Record<TemplateHelperName, Helper | TypedHelper>> = {
  ...TYPED_HELPERS,
  ...VALUE_HELPERS,
  ...TOOL_HELPERS,
};
const helpers = new Map(
  Object.entries(HELPERS).map(([name, helper]) => [
    name,
    typeof helper === 'function' ? helper : writtenOut(helper),
  ]),
);

function compileOutput(text: string): Part {
  const expression = text.trim();
  const [name = '', ...words] = splitArguments(expression);
  const helper = helpers.get(name);
  const write = (value: unknown, { place }: Rendering) =>
    place ? place.value(value, undefined, expression) : renderedText(value);
  if (!helper) {
    const valueOf = expression === 'secrets' ? () => SECRETS_TEXT : compileExpression(expression);
    return (frame, rendering) => write(valueOf(frame), rendering);
  }
  // Many tables have a column "number". Without anything to work on, its name means the value.
  const fieldOf = words.length === 0 ? compileExpression(name) : undefined;
  const prepared = new HelperWords(words);
  return (frame, rendering) => {
    const field = fieldOf?.(frame);
    if (field !== undefined) return write(field, rendering);
    rendering.countHelper();
    const text = helper(new HelperArguments(prepared, frame));
    return rendering.place ? rendering.place.value(text, name, expression) : text;
  };
}
