import type { CatalogItem } from '#shared/forms/catalog/catalog-item';
import { asText, readPath } from '#shared/forms/catalog/read-value';
import { RenderLimits } from '#shared/templates/render-limits';
import { htmlEscape } from '#shared/templates/text-tools/escapes';
import { isRecord, type JsonRecord } from '#shared/workflow/json-value';

/**
 * The bodies of catalog items: texts with values and with the blocks `#if`, `#unless` and `#each`.
 * A body is read once, so that a value that looks like a tag stays a value.
 */

const PATH = String.raw`[\p{L}\p{N}_.$@]+`;
const VALUE = new RegExp(String.raw`\{\{\{\s*(${PATH})\s*\}\}\}|\{\{\s*(${PATH})\s*\}\}`, 'gu');
const BLOCK_TAG = new RegExp(
  String.raw`\{\{\s*(?:#(if|unless|each)\s+(${PATH}(?:[ \t]+${PATH})*)|(\/)(?:if|unless|each)|else)\s*\}\}`,
  'gu',
);

function blockTags(source: string, from: number) {
  BLOCK_TAG.lastIndex = from;
  return source.matchAll(BLOCK_TAG);
}

const MAX_RENDER_DEPTH = 6;
const MAX_BLOCKS_OF_A_LEVEL = 500;

class Rendering extends RenderLimits {
  text = '';

  write(text: string): void {
    this.text += text;
    this.checkLength(this.text);
  }
}

/** Writes a part of a body out. */
type Part = (scope: JsonRecord, rendering: Rendering) => void;

/**
 * Fills a body with the values of a form, by their keys, and with the fields of its item. Tags that
 * it doesn't know stay as they are. Fails with a sentence for the user when loops in loops would
 * take too long.
 */
export function renderCatalogBody(
  body: string | undefined,
  values: JsonRecord,
  item: Partial<CatalogItem> | undefined,
): string {
  if (!body) return '';
  const rendering = new Rendering();
  // Other templates call the values so.
  const input = { params: values };
  writeAll(compile(body, 0), { input, ...values, item: item ?? {} }, rendering);
  return rendering.text;
}

function writeAll(parts: readonly Part[], scope: JsonRecord, rendering: Rendering): void {
  for (const part of parts) {
    rendering.countTurn();
    part(scope, rendering);
  }
}

const written =
  (text: string): Part =>
  (_scope, rendering) =>
    rendering.write(text);

/** Blocks that lie deeper than the limit, or after too many others, are texts like any other. */
function compile(source: string, depth: number): Part[] {
  if (depth > MAX_RENDER_DEPTH) return [written(source)];
  const parts: Part[] = [];
  let cursor = 0;
  for (let count = 0; count < MAX_BLOCKS_OF_A_LEVEL; count++) {
    const block = findBlock(source, cursor);
    if (!block) break;
    parts.push(...compileValues(source.slice(cursor, block.start)), compileBlock(block, depth + 1));
    cursor = block.end;
  }
  return [...parts, ...compileValues(source.slice(cursor))];
}

function compileValues(source: string): Part[] {
  const parts: Part[] = [];
  let cursor = 0;
  for (const { 0: tag, 1: raw, 2: escaped = '', index } of source.matchAll(VALUE)) {
    if (index > cursor) parts.push(written(source.slice(cursor, index)));
    parts.push((scope, rendering) => {
      const text = asText(readPath(scope, raw ?? escaped));
      rendering.write(raw ? text : htmlEscape(text));
    });
    cursor = index + tag.length;
  }
  if (cursor < source.length) parts.push(written(source.slice(cursor)));
  return parts;
}

interface Block {
  readonly kind: string;
  readonly paths: readonly string[];
  readonly inner: string;
  readonly start: number;
  readonly end: number;
}

/** The first block from a place on. While the first one is never closed, there is none. */
function findBlock(source: string, from: number): Block | undefined {
  let opening: RegExpExecArray | undefined;
  let open = 0;
  for (const tag of blockTags(source, from)) {
    const [, kind, , closes] = tag;
    if (!opening && !kind) continue;
    opening ??= tag;
    if (kind) open++;
    else if (closes) open--;
    if (open > 0) continue;
    const [openingTag, openingKind = '', paths = ''] = opening;
    return {
      kind: openingKind,
      paths: paths.split(/[ \t]+/),
      inner: source.slice(opening.index + openingTag.length, tag.index),
      start: opening.index,
      end: tag.index + tag[0].length,
    };
  }
  return undefined;
}

function compileBlock({ kind, paths, inner }: Block, depth: number): Part {
  if (kind === 'each') {
    const parts = compile(inner, depth);
    return (scope, rendering) => {
      const entries = readPath(scope, paths[0] ?? '');
      if (!Array.isArray(entries)) return;
      entries.forEach((entry: unknown, index) => {
        rendering.countTurn();
        writeAll(parts, { ...scope, this: entry, '@index': index }, rendering);
      });
    };
  }
  const [before, after] = splitElse(inner);
  const [whenTrue, whenFalse] = kind === 'if' ? [before, after] : [after, before];
  const main = compile(whenTrue, depth);
  const otherwise = compile(whenFalse, depth);
  return (scope, rendering) => {
    const holds = paths.some((path) => isTrue(readPath(scope, path)));
    writeAll(holds ? main : otherwise, scope, rendering);
  };
}

/** The parts before and after the `else` that belongs to the block itself. */
function splitElse(inner: string): [before: string, after: string] {
  let open = 0;
  for (const { 0: tag, 1: kind, 3: closes, index } of blockTags(inner, 0)) {
    if (kind) open++;
    else if (closes) open--;
    else if (open === 0) return [inner.slice(0, index), inner.slice(index + tag.length)];
  }
  return [inner, ''];
}

function isTrue(value: unknown): boolean {
  if (typeof value === 'string') return value.trim() !== '';
  if (Array.isArray(value)) return value.length > 0;
  return isRecord(value) ? Object.keys(value).length > 0 : Boolean(value);
}
