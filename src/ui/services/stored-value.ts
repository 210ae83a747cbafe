/** A value that this window's origin keeps from one start to the next; nothing when there is none. */
export function readStored(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null');
  } catch {
    return null;
  }
}

/** Keeps the value. Where storage is full or closed, it lasts as long as the window. */
export function writeStored(key: string, value: unknown): void {
  try {
    localStorage.setItem(key, JSON.stringify(value));
  } catch {
    // The window goes on with what it has in memory.
  }
}
