import type { Refusable, Subscribe } from '../desktop';

/** One event of the desktop: `on` is what others subscribe to, `emit` belongs to whoever made it. */
export interface EventSource<Event> {
  readonly on: Subscribe<Event>;
  emit(event: Event): void;
}

export function createEventSource<Event = void>(): EventSource<Event> {
  const listeners = new Set<(event: Event) => void>();
  return {
    on(listener) {
      // A wrapper of its own lets one function subscribe twice.
      const entry = (event: Event) => listener(event);
      listeners.add(entry);
      return () => void listeners.delete(entry);
    },
    emit(event) {
      // A copy: whoever subscribes meanwhile hears the next event, not this one.
      Array.from(listeners).forEach((listener) => listener(event));
    },
  };
}

/** Emits something that listeners may refuse, and tells whether one did. */
export function isRefused(emit: (event: Refusable) => void): boolean {
  let refused = false;
  emit({ refuse: () => (refused = true) });
  return refused;
}
