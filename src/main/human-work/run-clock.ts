/** Timers take 31 bits of milliseconds. More than that, and they would fire at once. */
const LONGEST_TIMER_MS = 2 ** 31 - 1;

interface Alarm {
  readonly ring: () => void;
  leftMs: number;
  timer?: NodeJS.Timeout;
  setAt: number;
}

/** Measures the time in which a run works, as timers do: not while the computer sleeps. */
export class RunClock {
  readonly #alarms = new Set<Alarm>();
  #isStopped = false;

  /** Calls back once so much time has been worked, unless the returned function is called first. */
  after(ms: number, ring: () => void): () => void {
    const alarm: Alarm = { ring, leftMs: ms, setAt: 0 };
    this.#alarms.add(alarm);
    if (!this.#isStopped) this.#set(alarm);
    return () => {
      clearTimeout(alarm.timer);
      this.#alarms.delete(alarm);
    };
  }

  stop(): void {
    if (this.#isStopped) return;
    this.#isStopped = true;
    for (const alarm of this.#alarms) {
      clearTimeout(alarm.timer);
      alarm.leftMs -= performance.now() - alarm.setAt;
    }
  }

  start(): void {
    if (!this.#isStopped) return;
    this.#isStopped = false;
    for (const alarm of this.#alarms) this.#set(alarm);
  }

  #set(alarm: Alarm): void {
    alarm.setAt = performance.now();
    const ms = Math.min(Math.max(alarm.leftMs, 0), LONGEST_TIMER_MS);
    alarm.timer = setTimeout(() => {
      this.#alarms.delete(alarm);
      alarm.ring();
    }, ms).unref();
  }
}
