import type { TaskRefineEvent } from '#shared/records/chat-coding';

type Events = readonly TaskRefineEvent[];

/** More than any run has that somebody reads. */
const MOST = 5000;

/** The main process tells only the latest events of a run: what came before them stays known. */
export function withLatest(known: Events, latest: Events): Events {
  const overlap = known.findLastIndex(({ id }) => id === latest[0]?.id);
  const earlier = overlap === -1 ? known : known.slice(0, overlap);
  return [...earlier, ...latest].slice(-MOST);
}
