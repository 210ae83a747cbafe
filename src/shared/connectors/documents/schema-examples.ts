import { isRecord, recordOf } from '#shared/workflow/json-value';

import { importedText, placeholder } from './imported-text';
import { resolveReference } from './references';

/** What one example may hold, and all those of a document. A text counts by its length. */
const EXAMPLE_BUDGET = 2000;
const DOCUMENT_BUDGET = 300_000;
const CHARACTERS_PER_NODE = 40;

interface Place {
  readonly seen: ReadonlySet<string>;
  /** The name of the property that is filled. */
  readonly hint: string;
  /** Schemas that refer to each other fan out without end: each gets its share of what is left. */
  readonly budget: number;
}

/** Says what stands for a value that is open: of a property, or of "value" and "item". */
type OpenValue = (name: string, schema: unknown) => unknown;

/** Writes examples of what a document's schemas describe, with a placeholder for every open value. */
export class SchemaExamples {
  #left = DOCUMENT_BUDGET;

  constructor(
    readonly document: unknown,
    private readonly open: OpenValue = placeholder,
  ) {}

  /** As JSON text, or undefined when the schema says nothing. */
  text(schema: unknown): string | undefined {
    const example = this.value(schema);
    return example === undefined ? undefined : importedText(JSON.stringify(example, null, 2));
  }

  value(schema: unknown): unknown {
    if (this.#left <= 0) return undefined;
    return this.#example(schema, { seen: new Set(), hint: '', budget: EXAMPLE_BUDGET });
  }

  #example(given: unknown, place: Place): unknown {
    const { hint } = place;
    const budget = place.budget - 1;
    this.#left--;
    const { value: schema, seen } = resolveReference(given, this.document, place.seen);
    if (!isRecord(schema)) return undefined;
    if (budget <= 0 || this.#left <= 0) return this.open(hint || 'value', schema);

    const { oneOf, anyOf, allOf, properties } = schema;
    const alternatives = [oneOf, anyOf].find(Array.isArray);
    if (alternatives) return this.#example(alternatives[0], { seen, hint, budget });
    if (Array.isArray(allOf)) {
      const parts = allOf.slice(0, budget);
      const share = Math.floor(budget / parts.length);
      const merged = parts.flatMap((part) =>
        Object.entries(recordOf(this.#example(part, { seen, hint, budget: share }))),
      );
      return Object.fromEntries(merged);
    }
    for (const name of ['example', 'default']) {
      if (!Object.hasOwn(schema, name)) continue;
      return this.#fits(schema[name], budget) ? schema[name] : this.open(hint || 'value', schema);
    }
    switch (typeof schema.type === 'string' ? schema.type.toLowerCase() : properties && 'object') {
      case 'object':
        return this.#object(recordOf(properties), { seen, hint, budget });
      case 'array': {
        const item = singularName(hint);
        return [
          this.#example(schema.items, { seen, hint: item, budget }) ??
            this.open(item || 'item', schema.items),
        ];
      }
      default:
        return this.open(hint || 'value', schema);
    }
  }

  #object(properties: Readonly<Record<string, unknown>>, { seen, budget }: Place) {
    const entries = Object.entries(properties).slice(0, budget);
    const share = Math.floor(budget / entries.length);
    return Object.fromEntries(
      entries.map(([name, schema]) => [
        name,
        this.#example(schema, { seen, hint: name, budget: share }) ?? this.open(name, schema),
      ]),
    );
  }

  /** Examples may use one value many times over, and even hold themselves. */
  #fits(value: unknown, budget: number): boolean {
    let left = budget;
    const open = [value];
    while (open.length > 0 && left > 0) {
      const next = open.pop();
      left -= 1 + (typeof next === 'string' ? next.length / CHARACTERS_PER_NODE : 0);
      if (typeof next !== 'object' || next === null) continue;
      const parts = Object.entries(next);
      left -= parts.reduce((sum, [name]) => sum + name.length / CHARACTERS_PER_NODE, 0);
      if (parts.length > left) return false;
      open.push(...parts.map(([, part]: [string, unknown]) => part));
    }
    this.#left -= budget - left;
    return left > 0;
  }
}

function singularName(name: string): string {
  return name.endsWith('ies') ? `${name.slice(0, -3)}y` : name.replace(/s$/, '');
}
