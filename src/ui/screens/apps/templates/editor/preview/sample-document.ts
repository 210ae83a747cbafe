import { humanizeFieldName } from '#shared/dashboards/field-name';
import { renderCatalogBody } from '#shared/forms/catalog/body-template';
import { renderBlock } from '#shared/templates/render';
import { renderAs } from '#shared/templates/render-as';
import { usesPatterns } from '#shared/templates/text-tools/patterns';
import { type JsonRecord, isRecord } from '#shared/workflow/json-value';
import { unsafeVariableKeys } from '#shared/workflow/result-key';

import { singularLabel } from '../../../../../kit/form-runtime/values/singular-label';
import type { TemplateFormat } from '../formats';
import { fillSampleBindings, sampleValues } from './sample-values';
import type { SamplePersona } from './samples';

/**
 * The template as a run writes it, with the values of a persona. What no persona has is made of its
 * name. `isOffered`: forms offer the template, and fill it in by their own rules.
 */
export function sampleDocument(
  content: string,
  persona: SamplePersona,
  format: TemplateFormat,
  isOffered = false,
): string {
  // Nothing could stop a pattern here.
  if (usesPatterns(content)) return fillSampleBindings(content, persona, format);
  const root = sampleRoot(content, persona);
  try {
    if (isOffered) return renderCatalogBody(content, root, undefined);
    return renderAs(format, content, (template, place) =>
      renderBlock(template, { value: root, root }, place),
    );
  } catch {
    // While it is written, a template can be too deep or too long for a moment.
    return fillSampleBindings(content, persona, format);
  }
}

const TAG = /\{\{\{?([^{}]+)\}/g;
const LITERALS = /"[^"]*"|'[^']*'|\b(?:else|if|true|false|null|undefined)\b/g;
const PATH = /(?:\.\.\/|@?\p{L})[\p{L}\p{N}_$./-]*/gu;

/** A loop of the template: the list that it goes through, and what it reads of each item. */
interface Loop {
  readonly list: unknown[];
  readonly name: string;
  readonly item: JsonRecord;
}

/** Has a value for every name that the template reads. */
function sampleRoot(content: string, persona: SamplePersona): JsonRecord {
  const root: JsonRecord = {};
  for (const [path, value] of sampleValues(persona)) {
    place(root, path, value);
    place(root, path.replace(/^input\.params\./, ''), value);
  }
  const loops: Loop[] = [];
  const known = new Map<string, Loop>();
  for (const [, tag = ''] of content.matchAll(TAG)) {
    const [, sign = '', kind = '', rest = ''] = /^\s*([#/]?)(\w*)([^]*)$/.exec(tag) ?? [];
    if (sign === '/') {
      if (kind === 'each') endLoop(loops.pop());
      continue;
    }
    const paths = (sign ? rest : tag).replace(LITERALS, ' ').match(PATH) ?? [];
    for (const path of paths) {
      const name = path.replace(/^(?:\.\.\/|@root\.)+/, '').replace(/^this\.?/, '');
      if (!name || name.startsWith('@')) continue;
      const scope = path.startsWith('this.') ? (loops.at(-1)?.item ?? root) : root;
      if (sign && kind === 'each') {
        const loop = known.get(path) ?? { list: [], name, item: {} };
        known.set(path, loop);
        loops.push(loop);
        place(scope, name, loop.list);
      } else {
        place(scope, name, sampleOf(name, persona));
      }
    }
  }
  return root;
}

function endLoop(loop: Loop | undefined): void {
  if (!loop) return;
  const { item, list, name } = loop;
  const hasFields = Object.keys(item).length > 0;
  list.splice(
    0,
    list.length,
    ...[1, 2, 3].map((number) =>
      hasFields ? item : `${singularLabel(humanizeFieldName(name))} ${number}`,
    ),
  );
}

/** What already has a value keeps it, unless it turns out to be a list. */
function place(target: JsonRecord, path: string, value: unknown): void {
  const names = path.split('.').filter(Boolean);
  const last = names.pop();
  if (!last || value === undefined || [...names, last].some((key) => unsafeVariableKeys.has(key))) {
    return;
  }
  let record = target;
  for (const name of names) {
    const inner = record[name];
    record = isRecord(inner) ? inner : (record[name] = {});
  }
  if (Array.isArray(value)) record[last] = value;
  else record[last] ??= value;
}

/** By the last word of a name. Pictures stay away: there is none to show. */
const SAMPLES: readonly (readonly [RegExp, (persona: SamplePersona) => string | undefined])[] = [
  [/avatar|photo|picture|image|logo|banner/i, () => undefined],
  [/colou?r$/i, () => '#2563eb'],
  [/e-?mail/i, ({ data }) => data['input.params.email']],
  [/url$|link|website|github|^site$/i, () => 'https://example.com'],
  [/phone|mobile/i, () => '+1 555 0100'],
  [/company|organi[sz]ation/i, ({ company }) => company],
  [/^(?:full|first|last|customer|client|contact)?_?name$/i, ({ name }) => name],
  [/amount|total|price|cost|count|quantity|qty|number/i, () => '1250'],
];

function sampleOf(path: string, persona: SamplePersona): string | undefined {
  const name = path.split('.').at(-1) ?? path;
  const known = SAMPLES.find(([pattern]) => pattern.test(name));
  return known ? known[1](persona) : humanizeFieldName(name);
}
