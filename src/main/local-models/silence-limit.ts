/** Ends what has been silent for too long. */
export interface SilenceLimit {
  /** Aborts with the failure when nothing was heard in time. */
  readonly signal: AbortSignal;
  /** Gives the whole time again. */
  heard(): void;
  stop(): void;
}

export function silenceLimit(limitMs: number, failure: string): SilenceLimit {
  const silent = new AbortController();
  const timer = setTimeout(() => silent.abort(new Error(failure)), limitMs);
  return {
    signal: silent.signal,
    heard: () => void timer.refresh(),
    stop: () => clearTimeout(timer),
  };
}
