const PAUSE_MS = 300;

/**
 * Tells about a burst of changes at its beginning, and again once it has been over for a while. No
 * text is told twice in a row.
 */
export class EditReports {
  private pause: ReturnType<typeof setTimeout> | undefined;
  private last = '';

  constructor(
    private readonly read: () => string,
    private readonly tell: (text: string) => void,
  ) {}

  /** Whether there may be changes that nobody was told about. */
  get isPending(): boolean {
    return this.pause !== undefined;
  }

  /** The text that was told last, or came from outside since. */
  get known(): string {
    return this.last;
  }

  schedule(): void {
    if (!this.isPending) this.report();
    clearTimeout(this.pause);
    this.pause = setTimeout(() => this.flush(), PAUSE_MS);
  }

  /** Tells at once what still waits. */
  flush(): void {
    if (this.isPending) this.reportNow();
  }

  reportNow(): void {
    this.reset();
    this.report();
  }

  /** Nothing waits any more. The text, if there is one, came from outside. */
  reset(text = this.last): void {
    clearTimeout(this.pause);
    this.pause = undefined;
    this.last = text;
  }

  private report(): void {
    const text = this.read();
    if (text === this.last) return;
    this.last = text;
    this.tell(text);
  }
}
