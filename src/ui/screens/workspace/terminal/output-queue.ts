/** Characters that may wait to be drawn. A terminal keeps far fewer of them. */
const MOST_WAITING = 4_000_000;

/**
 * Hands text to a terminal as fast as it can draw. What comes faster waits here, and of a flood only
 * the end is shown, as it would be in the end.
 */
export class OutputQueue {
  private waiting: string[] = [];
  private length = 0;
  private isDrawing = false;

  constructor(private readonly draw: (text: string, done: () => void) => void) {}

  write(text: string): void {
    this.waiting.push(text);
    this.length += text.length;
    while (this.length > MOST_WAITING && this.waiting.length > 1) {
      this.length -= this.waiting.shift()?.length ?? 0;
    }
    if (!this.isDrawing) this.next();
  }

  private next(): void {
    const text = this.waiting.join('');
    this.waiting = [];
    this.length = 0;
    this.isDrawing = text !== '';
    if (text) this.draw(text, () => this.next());
  }
}
