import { failureText } from '../../../services/failure-text';

interface Work<Wish, Dashboard> {
  write(wish: Wish, signal: AbortSignal): Promise<Dashboard>;
  store(dashboard: Dashboard): Promise<Dashboard>;
}

/**
 * Writes a dashboard and stores it. What took minutes to write and could not be stored is there at the
 * next attempt, if the same is wanted still.
 */
export function writeOnce<Wish, Dashboard>({ write, store }: Work<Wish, Dashboard>) {
  let written: { readonly wish: string; readonly dashboard: Dashboard } | undefined;
  return async (wish: Wish, signal: AbortSignal): Promise<Dashboard> => {
    const text = JSON.stringify(wish);
    if (written?.wish !== text) written = { wish: text, dashboard: await write(wish, signal) };
    signal.throwIfAborted();
    try {
      return await store(written.dashboard);
    } catch (error) {
      const reason = failureText(error, '');
      throw new Error(
        `The dashboard is written, but could not be stored. Generate it again to store what is there. ${reason}`,
      );
    }
  };
}
