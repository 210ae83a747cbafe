const pending = new Map<string, Promise<unknown>>();

/**
 * Loads what a key stands for. Whoever asks for the same while it loads gets the same answer, so
 * nobody may end the load for the others.
 */
export function sharedRequest<Answer>(key: string, load: () => Promise<Answer>): Promise<Answer>;
export async function sharedRequest(key: string, load: () => Promise<unknown>): Promise<unknown> {
  const running = pending.get(key) ?? load().finally(() => pending.delete(key));
  pending.set(key, running);
  return running;
}
