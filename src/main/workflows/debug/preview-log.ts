import type { Redact } from '#shared/workflow/step-context';

const MAX_LINE_LENGTH = 4000;
/** A step that runs live for hours can have a lot to say. */
const MAX_LINES = 5000;

/** Keeps what a step logs, instead of writing it into the record of a run. */
export class PreviewLog {
  readonly lines: string[] = [];
  readonly #redact: Redact;

  constructor(redact: Redact) {
    this.#redact = redact;
  }

  debug = (message: string) => this.#add('DEBUG', message);
  info = (message: string) => this.#add('INFO', message);
  warn = (message: string) => this.#add('WARN', message);
  error = (message: string) => this.#add('ERROR', message);
  setActiveStep(): void {}

  /** The oldest lines make room for new ones. */
  #add(level: string, message: string): void {
    this.lines.push(`${level} ${this.#redact(message).slice(0, MAX_LINE_LENGTH)}`);
    if (this.lines.length > MAX_LINES) this.lines.shift();
  }
}
