import type { TaskRefineEvent } from '#shared/records/chat-coding';

type Events = readonly TaskRefineEvent[];

/** More than any run has that somebody reads. */
const MOST = 5000;

/** What the agent has done with the current prompt. News can come many times a second. */
export class RunProgress {
  private events: Events = [];
  private lastEdit: string | undefined;
  private frame: number | undefined;

  /** `show` runs at most once for each frame. */
  constructor(private readonly show: (events: Events, hasNewEdits: boolean) => void) {}

  begin(): void {
    this.events = [];
    this.lastEdit = undefined;
  }

  add(latest: Events): void {
    this.events = withLatest(this.events, latest);
    this.frame ??= requestAnimationFrame(() => {
      this.frame = undefined;
      const edit = this.events.findLast(({ kind }) => kind === 'edit')?.id;
      this.show(this.events, edit !== this.lastEdit);
      this.lastEdit = edit;
    });
  }

  /** Answers all that was done. Nothing is shown any more. */
  end(latest: Events): Events {
    if (this.frame !== undefined) cancelAnimationFrame(this.frame);
    this.frame = undefined;
    return withLatest(this.events, latest);
  }
}

/** The main process tells only the latest events of a run: what came before them stays known. */
function withLatest(known: Events, latest: Events): Events {
  const overlap = known.findLastIndex(({ id }) => id === latest[0]?.id);
  const earlier = overlap === -1 ? known : known.slice(0, overlap);
  return [...earlier, ...latest].slice(-MOST);
}
