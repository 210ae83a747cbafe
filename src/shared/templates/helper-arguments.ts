import { compileComparison, compileExpression, type Resolve } from '#shared/templates/expressions';
import type { TemplateFrame } from '#shared/templates/frames';
import { readNumber } from '#shared/templates/values';
import { plainText } from '#shared/workflow/json-value';

/** The words behind a helper's name. What a helper reads of them is prepared on its first call. */
export class HelperWords {
  readonly #prepared = new Map<string | number, Resolve>();

  constructor(readonly words: readonly string[]) {}

  value(index: number): Resolve {
    return this.#prepare(index, () => compileWord(this.words[index] ?? ''));
  }

  whole(): Resolve {
    return this.#prepare('whole', () => compileWord(this.words.join(' ')));
  }

  comparison(operator: string): Resolve {
    return this.#prepare('comparison', () => compileComparison(operator, this.words));
  }

  #prepare(what: string | number, compile: () => Resolve): Resolve {
    let resolve = this.#prepared.get(what);
    if (!resolve) {
      resolve = compile();
      this.#prepared.set(what, resolve);
    }
    return resolve;
  }
}

/** A text in quotes is that text. */
function compileWord(word: string): Resolve {
  const [, quote, text] = /^(["'])([^]*)\1$/.exec(word) ?? [];
  return quote && !text?.includes(quote) ? () => text : compileExpression(word);
}

/**
 * The arguments of one call, and the ways in which helpers read them. Most take a word as a path, or
 * as a text where it stands in quotes; a literal is the word itself without its quotes.
 */
export class HelperArguments {
  private readonly words: readonly string[];

  constructor(
    private readonly prepared: HelperWords,
    private readonly frame: TemplateFrame,
  ) {
    this.words = prepared.words;
  }

  /** A word as it stands, or undefined. */
  word(index: number): string | undefined {
    return this.words[index];
  }

  value(index: number): unknown {
    return this.prepared.value(index)(this.frame);
  }

  text(index: number): string {
    return plainText(this.value(index));
  }

  /** All words as one expression, so that a comparison may stand there. */
  whole(): unknown {
    return this.prepared.whole()(this.frame);
  }

  wholeText(): string {
    return plainText(this.whole());
  }

  /** Whether a comparison of the words holds. */
  compare(operator: string): boolean {
    return this.prepared.comparison(operator)(this.frame) === true;
  }

  literal(index: number): string {
    return withoutQuotes(this.words[index] ?? '');
  }

  /** The words from here on as one literal, or undefined when there are none. */
  rest(index: number): string | undefined {
    return index < this.words.length ? withoutQuotes(this.words.slice(index).join(' ')) : undefined;
  }

  /** The whole number that a word itself begins with, or undefined. */
  integer(index: number): number | undefined {
    const number = parseInt(this.words[index] ?? '', 10);
    return Number.isNaN(number) ? undefined : number;
  }

  /** A side of a calculation: the value, or else the word itself. */
  operand(index: number): number {
    if (index >= this.words.length) return 0;
    return readNumber(this.value(index) ?? this.literal(index));
  }

  /** By how many blanks a document indents its levels. */
  indentation(index: number): number {
    const indentation = readNumber(this.text(index) || 2);
    return Number.isFinite(indentation) ? indentation : 2;
  }
}

/** Removes one quote at each end, each for itself. */
function withoutQuotes(text: string): string {
  return text.replace(/^["']/, '').replace(/["']$/, '');
}

/** What a helper gives for its arguments. */
export type Helper = (args: HelperArguments) => string;
