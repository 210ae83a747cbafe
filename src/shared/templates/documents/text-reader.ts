import { type ParseFault, positionOf } from '#shared/templates/documents/format-result';

/** Why a text cannot be read, and where, if that has a single place. */
export class ParseError extends Error {
  override readonly name = 'ParseError';

  constructor(
    message: string,
    readonly offset?: number,
  ) {
    super(message);
  }

  /** The fault for the user who knows this text. */
  faultIn(text: string): ParseFault {
    const place = this.offset === undefined ? undefined : positionOf(text, this.offset);
    return { message: `${this.message}.`, ...place };
  }
}

/** Goes through a text from its start, and fails at the first fault. */
export class TextReader {
  constructor(
    protected readonly text: string,
    protected at = 0,
  ) {}

  protected get isAtEnd(): boolean {
    return this.at === this.text.length;
  }

  /** Takes what a sticky pattern finds here; the empty text when it finds nothing. */
  protected take(pattern: RegExp): string {
    pattern.lastIndex = this.at;
    const found = pattern.exec(this.text)?.[0] ?? '';
    this.at += found.length;
    return found;
  }

  protected fail(message: string, offset = this.at): never {
    throw new ParseError(message, offset);
  }
}
