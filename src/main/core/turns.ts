/** Work on one thing begins when the work that was asked for before it has ended. */
export function createTurns() {
  const latest = new Map<string, Promise<unknown>>();
  return function inTurn<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
    const own = (latest.get(key) ?? Promise.resolve()).catch(() => {}).then(work);
    latest.set(key, own);
    const forget = () => void (latest.get(key) === own && latest.delete(key));
    own.then(forget, forget);
    return own;
  };
}
