import { NonRetryableError } from '#shared/errors';
import { oneOf } from '#shared/one-of';
import { resolveTemplatePath, type TemplateFrame } from '#shared/templates/expressions';
import type { TemplateRun } from '#shared/templates/template-root';
import {
  inAddress,
  inCommand,
  inJson,
  inWindowsCommand,
  isNothing,
  isPathSegment,
  isQueryValue,
  jsonTemplate,
  looksLikeJson,
  type MissingValue,
  notingMissing,
  type ValuePlace,
} from '#shared/templates/value-places';
import { isRecord, type JsonRecord, parseExactJson, plainText } from '#shared/workflow/json-value';
import { templateReference } from '#shared/workflow/step-inputs';

import { renderTemplateBlock, templateRoot } from './templates/render-template';
import { coerceValue, entriesFromPairs, isYes } from './input-values';

export interface CommandLine {
  readonly command: string;
  readonly variables: Readonly<Record<string, string>>;
}

/** What ends the step where it is missing: any value, or only one that has no such name. */
type Needs = 'values' | 'names';

/**
 * The inputs of a step, as its handler reads them while it runs. Each text is rendered once, and what
 * comes out is data: it is never rendered again, nor taken for a path or for JSON with templates in it.
 */
export class StepInputs {
  readonly #inputs: JsonRecord;
  readonly #run: TemplateRun;
  readonly #needs: Needs | undefined;
  readonly #frame: TemplateFrame;
  readonly #rendered = new Map<string, string>();

  constructor(inputs: JsonRecord, run: TemplateRun, needs?: Needs) {
    const root = templateRoot(run);
    this.#inputs = inputs;
    this.#run = run;
    this.#needs = needs;
    this.#frame = { value: root, root };
  }

  /**
   * The same inputs, for what would mean something else without one of its values, such as the
   * conditions of a delete: a value that is missing ends the step.
   */
  get complete(): StepInputs {
    return new StepInputs(this.#inputs, this.#run, 'values');
  }

  /**
   * The same inputs, for what replaces something: a value that no step makes ends the step. What is
   * empty, such as a blank field of the run's form, may be meant.
   */
  get known(): StepInputs {
    return new StepInputs(this.#inputs, this.#run, 'names');
  }

  /** The text as it is configured, trimmed. For names and result keys, which are no templates. */
  written(name: string): string {
    return plainText(this.#inputs[name]).trim();
  }

  /** A list of such names, also when it is written as one text with commas. */
  writtenList(name: string): string[] {
    return partsOf(this.written(name));
  }

  /** One of a few words, in any letter case. */
  choice<Choice extends string>(
    name: string,
    choices: readonly Choice[],
    fallback: Choice,
  ): Choice {
    return oneOf(this.written(name).toLowerCase(), choices, fallback);
  }

  isOn(name: string): boolean {
    return isYes(this.#inputs[name]);
  }

  /** For options that are on unless somebody switches them off. */
  isOff(name: string): boolean {
    return this.written(name).toLowerCase() === 'false';
  }

  /** The rendered text with the blanks around it. */
  rendered(name: string): string {
    let text = this.#rendered.get(name);
    if (text === undefined) {
      text = this.render(plainText(this.#inputs[name]));
      this.#rendered.set(name, text);
    }
    return text;
  }

  text(name: string): string {
    return this.rendered(name).trim();
  }

  /** The text, or what stands in for a field that was left empty. */
  textOr(name: string, label: string, standIn = ''): string {
    const text = this.text(name);
    if (text || !standIn) return text;
    this.assertLeftEmpty(name, label);
    return standIn;
  }

  /**
   * Ends the step when somebody filled the field in, and it came to nothing, wholly or in part. What
   * the run itself began without, such as a blank field of its form, counts as left empty here.
   */
  assertLeftEmpty(name: string, label: string): void {
    const written = this.written(name);
    if (!written) return;
    const place = notingMissing();
    const isEmpty = !renderTemplateBlock(written, this.#frame, place).trim();
    // A path without braces, or a condition that does not hold.
    const isOther = isEmpty && place.missing.length === 0;
    const missing = isOther ? [{ expression: written, isUnknown: false }] : place.missing;
    const lost = missing.find(
      ({ expression, isUnknown }) =>
        !this.#isOfForm(expression) && (isUnknown || !OF_START.test(expression)),
    );
    if (!lost) return;
    throw hasNoValue(lost.expression, `${label} is ${isEmpty ? 'empty' : 'incomplete'}: `);
  }

  /** Ends the step when the field names what no step makes. What a skipped one left out is nothing. */
  assertKnown(name: string, label: string): void {
    const place = notingMissing();
    renderTemplateBlock(this.written(name), this.#frame, place);
    const lost = place.missing.find((value) => this.#isLost(value));
    if (lost) throw hasNoValue(lost.expression, `${label}: `);
  }

  #isLost({ isUnknown, expression }: MissingValue): boolean {
    return isUnknown && !this.#isOfForm(expression);
  }

  #isOfForm(expression: string): boolean {
    const [first = ''] = expression.split('.');
    return /(?<![\w.])input\./.test(expression) || Object.hasOwn(this.#run.bag.input.params, first);
  }

  /** The text as something that a machine reads: no value can change more than its own place. */
  placed(name: string, place: ValuePlace): string {
    return this.render(plainText(this.#inputs[name]), place).trim();
  }

  /** A text of JSON. Who sends it checks that it is valid. */
  jsonText(name: string): string {
    return this.render(jsonTemplate(plainText(this.#inputs[name])), inJson()).trim();
  }

  /**
   * An address. One that lacks a whole part of its path would be another one. Where it chooses what
   * is lost, a parameter of its query needs a value, too.
   */
  address(name: string, needsQuery = false): string {
    const place = notingMissing(inAddress());
    const address = this.render(plainText(this.#inputs[name]), place);
    const lost = place.missing.find(
      (value) => isPathSegment(address, value) || (needsQuery && isQueryValue(address, value)),
    );
    if (lost) throw hasNoValue(lost.expression);
    return address.trim();
  }

  /** A command line, and the variables from which the shell reads its values. */
  command(name: string): CommandLine {
    // One that is nothing but a value is a command that somebody else has written out.
    if (templateReference(this.written(name))) return { command: this.text(name), variables: {} };
    if (process.platform === 'win32') {
      return { command: this.placed(name, inWindowsCommand()), variables: {} };
    }
    const place = inCommand(name);
    return { command: this.placed(name, place), variables: place.variables };
  }

  /** Undefined when the text is empty or no number. */
  number(name: string): number | undefined {
    const text = this.text(name);
    const number = Number(text);
    return text && Number.isFinite(number) ? number : undefined;
  }

  /** The parts of a text between line breaks and commas. */
  list(name: string): string[] {
    return partsOf(this.text(name));
  }

  /** The same, but a list that the input holds or names keeps its items: they may have commas. */
  items(name: string): string[] {
    const value = this.withRenderedTexts(this.#inputs[name]);
    if (!Array.isArray(value)) return this.list(name);
    return value.map((item) => plainText(item).trim()).filter(Boolean);
  }

  /** Names with their values, such as headers. */
  pairs(name: string): [key: string, value: string][] {
    return entriesFromPairs(this.#inputs[name])
      .map(([key, value]): [string, string] => [this.render(key).trim(), this.render(value)])
      .filter(([key]) => key);
  }

  /** Ends the step when what somebody wrote beside a name comes to nothing. */
  assertPairsHaveValues(name: string): void {
    for (const [, value] of entriesFromPairs(this.#inputs[name])) {
      if (value.trim() && !this.render(value).trim()) throw hasNoValue(value.trim());
    }
  }

  /** The value at the path that the input names, with or without braces; else what its text means. */
  value(name: string): unknown {
    const value = this.#inputs[name];
    if (typeof value !== 'string') return this.withRenderedTexts(value);
    const found = this.#referenced(value);
    if (found !== undefined) return found;
    return filledValue(this.text(name), value, (template, place) => this.render(template, place));
  }

  /** The same as a text to read: data is laid out as JSON. */
  document(name: string): string {
    const found = this.#referenced(this.written(name));
    if (found === undefined) return this.text(name);
    return typeof found === 'object' && found ? JSON.stringify(found, null, 2) : plainText(found);
  }

  /** The value of JSON with templates in its texts, or of a path to it. Undefined for other texts. */
  json(name: string): unknown {
    const value = this.#inputs[name];
    if (typeof value !== 'string') return this.withRenderedTexts(value);
    if (!templateReference(value)) {
      const data = parseExactJson(value);
      // With templates outside its texts it is JSON only when they are filled in.
      return data === undefined
        ? parseExactJson(this.jsonText(name))
        : this.withRenderedTexts(data);
    }
    const found = this.withRenderedTexts(value);
    return typeof found === 'string' ? parseExactJson(found) : found;
  }

  /** A copy in which each text is rendered. One that is nothing but a path becomes the value there. */
  withRenderedTexts(value: unknown): unknown {
    if (typeof value === 'string') {
      const found = templateReference(value) && this.#referenced(value);
      const isMissing = found === undefined || (this.#needs === 'values' && isNothing(found));
      return isMissing ? this.render(value) : found;
    }
    if (Array.isArray(value)) return value.map((item) => this.withRenderedTexts(item));
    if (!isRecord(value)) return value;
    return Object.fromEntries(
      Object.entries(value).map(([key, field]) => [key, this.withRenderedTexts(field)]),
    );
  }

  /** A copy of the value at a path, with or without braces, so that no result comes to hold itself. */
  #referenced(written: string): unknown {
    const path = templateReference(written) ?? templateReference(`{{${written}}}`);
    return path && structuredClone(resolveTemplatePath(path, this.#frame));
  }

  /** Renders a text that stands inside an input. */
  render(template: string, place?: ValuePlace): string {
    if (!this.#needs) return renderTemplateBlock(template, this.#frame, place);
    const noting = notingMissing(place);
    const text = renderTemplateBlock(template, this.#frame, noting);
    const lost = noting.missing.find((value) => this.#needs === 'values' || this.#isLost(value));
    if (lost) throw hasNoValue(lost.expression);
    return text;
  }
}

/** What a run has before its first step. */
const OF_START = /(?<![\w.])(?:task|variables|workflow)\.|^prompt$/;

const hasNoValue = (expression: string, about = '') =>
  new NonRetryableError(
    `${about}${expression.includes('{{') ? expression : `{{ ${expression} }}`} has no value.`,
  );

/**
 * What a rendered text means. In a template that is written as JSON, no value can add a field or an
 * item of its own.
 */
export function filledValue(
  rendered: string,
  template: string,
  render: (template: string, place: ValuePlace) => string,
): unknown {
  const data = looksLikeJson(template)
    ? parseExactJson(render(jsonTemplate(template), inJson()))
    : undefined;
  return data === undefined ? coerceValue(rendered) : data;
}

const partsOf = (text: string): string[] =>
  text
    .split(/[\r\n,]+/)
    .map((part) => part.trim())
    .filter(Boolean);
