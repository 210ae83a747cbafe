/**
 * Finished markup that no later rule may change. A text holds a token in its place, which no source
 * can contain: sources come without NUL characters.
 */
export class HeldMarkup {
  readonly #pieces: string[] = [];

  hold(markup: string): string {
    return `\0${this.#pieces.push(markup) - 1}\0`;
  }

  /** The text with all markup back in its places. */
  release(text: string): string {
    // Markup can hold tokens itself: code inside a link.
    return text.replace(TOKEN, (_, index: string) => this.release(this.#pieces[+index] ?? ''));
  }
}

// oxlint-disable-next-line no-control-regex -- the character that no source contains
const TOKEN = /\0(\d+)\0/g;
// oxlint-disable-next-line no-control-regex
export const HOLDS_MARKUP = /\0\d+\0/;

const ESCAPES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };

export const escapeHtml = (text: string): string =>
  text.replace(/[&<>]/g, (character) => ESCAPES[character] ?? character);
