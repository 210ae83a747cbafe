/** What is in the session's storage outlives a reload, but not the window. */
type Place = 'localStorage' | 'sessionStorage';

/** A value that this window's origin keeps from one start to the next; nothing when there is none. */
export function readStored(key: string, place: Place = 'localStorage'): unknown {
  try {
    return JSON.parse(globalThis[place].getItem(key) ?? 'null');
  } catch {
    return null;
  }
}

/** Keeps the value. Where storage is full or closed, it lasts as long as the window. */
export function writeStored(key: string, value: unknown, place: Place = 'localStorage'): void {
  try {
    globalThis[place].setItem(key, JSON.stringify(value));
  } catch {
    // The window goes on with what it has in memory.
  }
}
