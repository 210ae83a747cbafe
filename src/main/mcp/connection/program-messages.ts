const LINE_FEED = 10;

/** As much as one message may hold. */
const MAX_MESSAGE_BYTES = 10 * 1024 * 1024;

/**
 * Cuts what a program writes into messages, one a line. The protocol's own buffer copies all of a
 * message for each part that arrives: with a long one, nothing else moves for seconds.
 */
export class ProgramMessages<Message> {
  private readonly lines: string[] = [];
  /** Of the line that has not ended yet. */
  private parts: Buffer[] = [];
  private length = 0;

  constructor(private readonly parse: (line: string) => Message) {}

  append(chunk: Buffer): void {
    let start = 0;
    for (let end = 0; (end = chunk.indexOf(LINE_FEED, start)) !== -1; start = end + 1) {
      this.keep(chunk.subarray(start, end));
      const line = Buffer.concat(this.parts).toString();
      this.parts = [];
      this.length = 0;
      this.lines.push(line);
    }
    this.keep(chunk.subarray(start));
  }

  /** Null when there is none. Fails for a line that is no message, and goes on behind it. */
  readMessage(): Message | null {
    const line = this.lines.shift();
    return line === undefined ? null : this.parse(line);
  }

  clear(): void {
    this.lines.length = 0;
    this.parts = [];
    this.length = 0;
  }

  private keep(part: Buffer): void {
    this.length += part.length;
    if (this.length > MAX_MESSAGE_BYTES) {
      this.clear();
      throw new Error('The program sent a message of more than 10 MB.');
    }
    this.parts.push(part);
  }
}
