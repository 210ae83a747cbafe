let isEnding = false;

/** From now on no build records how its steps end: they end only because the process does. */
export function leaveBuildsAsTheyAre(): void {
  isEnding = true;
}

/** Never resolves while the process ends. What a build leaves then is what a crash would leave. */
export async function unlessProcessEnds(): Promise<void> {
  if (isEnding) await new Promise(() => {});
}
