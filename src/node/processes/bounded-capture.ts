/** Collects text of any length in little memory: its beginning, and the end of the rest. */
export interface BoundedCapture {
  push(text: string): void;
  /** What was kept, with a note where text is missing. */
  text(): string;
}

export function boundedCapture(headLimit = 16_000, tailLimit = 200_000): BoundedCapture {
  let head = '';
  let tail = '';
  let dropped = 0;
  const trim = () => {
    const excess = Math.max(0, tail.length - tailLimit);
    tail = tail.slice(excess);
    dropped += excess;
  };
  return {
    push(text) {
      const room = headLimit - head.length;
      head += text.slice(0, room);
      tail += text.slice(room);
      // Not on every push: each cut copies the whole tail.
      if (tail.length > 2 * tailLimit) trim();
    },
    text() {
      trim();
      return dropped === 0 ? head + tail : `${head}\n…[${dropped} characters not kept]\n${tail}`;
    },
  };
}
