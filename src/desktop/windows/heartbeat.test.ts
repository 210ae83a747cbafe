/*
 * Runs followHeartbeat against a fake page and notes, in order, what it does to the page and what
 * it reports. Each test lets many turns pass, may then change how the page answers, and compares
 * the steps.
 */
import { expect, it, vi } from 'vitest';

import type { BrowserPage } from '../browser/browser-page';
import { followHeartbeat } from './heartbeat';

// Every wait is over in the next turn.
vi.mock('node:timers/promises', () => ({
  // The value is passed on but the time is ignored, so tests depend on the order of turns and not
  // on a clock.
  setTimeout: (_time: number, value: unknown) =>
    new Promise((resolve) => setImmediate(resolve, value)),
}));

/** Longer than any page that lives takes to answer. */
async function longTime(): Promise<void> {
  for (let turn = 0; turn < 50; turn++) await new Promise(setImmediate);
}

/** A window with a page that is silent until it is told to answer. */
function watchSilentPage({ isLeaving = false, browserAnswers = true } = {}) {
  // One promise that stays pending serves as silent page, silent browser and session that does not
  // end.
  const never = new Promise<never>(() => {});
  const steps: string[] = [];
  const note = (step: string) => () => void steps.push(step);
  const page = { answers: (): Promise<boolean> => never, isLeaving: () => isLeaving };
  const opened = {
    session: { ended: never },
    detach: note('detach'),
    reattach: note('reattach'),
    // The heartbeat waits for this after each silent moment, so a pending promise holds it there
    // and no moment is counted.
    readPlace: () => (browserAnswers ? Promise.resolve() : never),
  } as unknown as BrowserPage;
  // The arrow looks up page.answers at each question, so a test can replace it while the loop
  // runs.
  void followHeartbeat(
    opened,
    { isLeaving: page.isLeaving, answers: () => page.answers() },
    {
      unresponsive: note('unresponsive'),
      responsive: note('responsive'),
      stuck: note('stuck'),
      unconnected: note('unconnected'),
    },
  );
  return { page, steps };
}

it('lets go of a page that hangs until it answers again', async () => {
  const { page, steps } = watchSilentPage();
  await longTime();
  expect(steps).toEqual(['detach', 'unresponsive']);
  page.answers = async () => true;
  await longTime();
  expect(steps.slice(2)).toEqual(['reattach', 'responsive']);
});

it('blames no page while the whole browser stands still', async () => {
  const { steps } = watchSilentPage({ browserAnswers: false });
  await longTime();
  expect(steps).toEqual([]);
});

it('gives up a page that hangs when it is to make room for the next one', async () => {
  const { steps } = watchSilentPage({ isLeaving: true });
  await longTime();
  expect(steps).toEqual(['stuck']);
});

it.each([
  { when: 'before it answers', answers: [false, false] },
  { when: 'before it is reattached', answers: [true, false] },
])('connects a page that hung and went to the next one $when', async ({ answers }) => {
  const { page, steps } = watchSilentPage();
  await longTime();
  // With [true, false], the first answer reattaches the page, the second reports it unconnected,
  // and true from then on brings no more steps.
  page.answers = async () => answers.shift() ?? true;
  await longTime();
  expect(steps.slice(2)).toEqual(['reattach', 'responsive', 'unconnected']);
});
