import { afterRenderEffect, inject, ElementRef, untracked } from '@angular/core';

import type { AppRunSessionService } from '../../services/app-run-session';

/** By then, a result has the height that it keeps. */
const DRAWING_MS = 1500;
/** Of the place around the form. What is scrolled goes below it. */
const HEADER_HEIGHT = 80;

/**
 * Brings what a run has made into sight: it stands below the form where there is no room beside it.
 * Whoever goes on with the form stays there. Call it while the component around the form is
 * constructed, and what it returns with each run that is started there.
 */
export function showNewResult(
  session: AppRunSessionService,
  isFormInUse: () => boolean,
): (runId: string) => void {
  const { nativeElement: place } = inject<ElementRef<HTMLElement>>(ElementRef);
  let startedRunId: string | undefined;
  afterRenderEffect(() => {
    const result = session.result();
    if (result?.state !== 'ready' || result.run.id !== startedRunId) return;
    startedRunId = undefined;
    if (!isFormInUse()) untracked(() => scrollToResult(place));
  });
  return (runId) => (startedRunId = runId);
}

function scrollToResult(place: HTMLElement): void {
  const result = place.querySelector('qx-form-result');
  if (!result || standsBeside(result, place)) return;
  const behavior = matchMedia('(prefers-reduced-motion: reduce)').matches ? 'auto' : 'smooth';
  // It grows while it is drawn, and only then can it be scrolled to the top.
  const growth = new ResizeObserver(() => result.scrollIntoView({ block: 'start', behavior }));
  growth.observe(result);
  setTimeout(() => growth.disconnect(), DRAWING_MS);
}

/** Its heading can be seen, with enough of it below. */
function standsBeside(result: Element, place: HTMLElement): boolean {
  const { top, height } = place.getBoundingClientRect();
  const distance = result.getBoundingClientRect().top - top;
  return distance > HEADER_HEIGHT && distance < height / 3;
}
