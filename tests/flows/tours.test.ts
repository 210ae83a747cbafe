/*
 * Follows the guided tours in a real window. One test leaves a tour, starts the application again
 * on the same folder and resumes it; the other walks through the data of all tours and looks for
 * each target on its screen. The distances are measured in the page between the element and the
 * ring around it.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';

import { tours } from '../../src/ui/kit/tour/tours';
import { openMainWindow, temporaryFolder } from './application.fixture';

/** How far the spotlight reaches over each side of an element. */
const marginsAround = (page: Page, selector: string) =>
  page.evaluate(`{
    const target = document.querySelector('${selector}').getBoundingClientRect();
    const ring = document.querySelector('qx-tour-overlay .ring').getBoundingClientRect();
    [target.x - ring.x, target.y - ring.y, ring.right - target.right, ring.bottom - target.bottom];
  }`);

it('goes on with a tour where it was left, with the spotlight on its element', async () => {
  const folder = temporaryFolder();
  const first = await openMainWindow(folder);
  await first.page.getByRole('button', { name: 'Tour Hub' }).click();
  await first.page.getByRole('button', { name: 'Start Tour' }).first().click();
  await first.page.getByRole('button', { name: 'Show me around' }).click();
  // Moves on from the first step, so that resuming at the beginning would be noticed.
  await first.page.keyboard.press('ArrowRight');
  await first.page.getByRole('dialog', { name: 'Search for anything' }).waitFor();
  first.application.kill('SIGTERM');
  await first.application.ended;

  const { page } = await openMainWindow(folder);
  const hub = page.getByRole('button', { name: 'Tour Hub' });
  await hub.click();
  await page.getByRole('button', { name: 'Resume' }).click();
  await page.getByRole('dialog', { name: 'Search for anything' }).waitFor();
  await page.keyboard.press('ArrowRight');
  for (const [width, height] of [
    [900, 700],
    [1600, 1000],
  ] as const) {
    // The ring has to follow its element when the window changes, so it is measured at a small and
    // a large size. It is polled because the ring may lag behind. An element at 20 with a ring at
    // 12 gives a margin of 8.
    await page.setViewportSize({ width, height });
    const margins = () => marginsAround(page, '[data-tour-id="nav-agents"]');
    await expect.poll(margins).toEqual([8, 8, 8, 8]);
  }
  // Leaving the tour gives the focus back to the button that opened the hub.
  await page.keyboard.press('Escape');
  await expect.poll(() => hub.evaluate((button) => button.matches(':focus'))).toBe(true);
});

it('finds the elements of all tours on their screens', async () => {
  const { page } = await openMainWindow(temporaryFolder());
  for (const tour of tours) {
    let route = tour.startRoute ?? '/home';
    for (const step of tour.steps) {
      // A step without a route stays on that of the step before. This comes ahead of the check for
      // a target, so a step that is skipped still passes its route on.
      route = step.route ?? route;
      if (!step.targetSelector) continue;
      await page.evaluate(`location.hash = '#${route}'`);
      await page.locator(step.targetSelector).first().waitFor();
    }
  }
});
