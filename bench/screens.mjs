// How long the way to another screen takes, from the key to the picture with its heading, in frames of
// 16 ms. Needs a display: `xvfb-run node bench/screens.mjs`.
import './own-node.mjs';

import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { chromium } from 'playwright-core';

import { requireBrowser } from '../scripts/browser.mjs';
import { buildStale } from '../scripts/build.mjs';

const FRAME = 16;
const GOAL = 6;
const ROUNDS = Number(process.argv[2] ?? 3);

/** Makes `painted` the milliseconds from the next key to the picture with another heading. */
const WATCH = `globalThis.painted = new Promise((resolve) => {
  const heading = () => document.querySelector('h1')?.textContent;
  const before = heading();
  addEventListener('keydown', ({ timeStamp }) => {
    requestAnimationFrame(function look() {
      if (heading() === before) requestAnimationFrame(look);
      else setTimeout(() => resolve(performance.now() - timeStamp));
    });
  }, { once: true });
}); undefined`;

await buildStale();
const folder = mkdtempSync(join(tmpdir(), 'orvane-bench-'));
const addressFile = join(folder, 'address');
const orvane = spawn(process.execPath, ['dist/app/main.js'], {
  stdio: 'ignore',
  env: {
    ...process.env,
    ORVANE_BROWSER: process.env.ORVANE_BROWSER ?? requireBrowser(),
    ORVANE_E2E_TEST: '1',
    ORVANE_SMOKE_USER_DATA: folder,
    ORVANE_E2E_DEBUG_FILE: addressFile,
  },
});
const ended = once(orvane, 'exit');
const times = new Map();
try {
  while (!existsSync(addressFile)) await delay(20);
  const browser = await chromium.connectOverCDP(readFileSync(addressFile, 'utf8'));
  const mainWindow = () =>
    browser
      .contexts()[0]
      .pages()
      .find((each) => each.url().includes('#/'));
  while (!mainWindow()) await delay(20);
  const page = mainWindow();
  await page.evaluate(
    "localStorage['orvane:tour:preferences.v1'] = JSON.stringify({ welcomeDismissed: true })",
  );
  await page.reload();
  const menu = page.getByRole('navigation', { name: 'Main' });
  await menu.waitFor();
  await delay(3000); // The window loads its screens while it rests.
  const [home, ...others] = await menu.getByRole('link').all();
  for (let round = 0; round < ROUNDS; round++) {
    for (const link of [...others, home]) {
      await delay(300); // The screen before has come to rest.
      await link.focus();
      await page.evaluate(WATCH);
      await page.keyboard.press('Enter');
      const name = (await link.textContent()).trim();
      times.set(name, [...(times.get(name) ?? []), Number(await page.evaluate('painted'))]);
    }
  }
  await browser.close();
} finally {
  orvane.kill();
  await ended;
  await delay(500); // The browser ends after the program that started it.
  rmSync(folder, { recursive: true, force: true, maxRetries: 20 });
}

const median = (values) => values.toSorted((one, other) => one - other)[values.length >> 1];
for (const [name, each] of times) {
  const [first] = each;
  console.log(
    `${name}: ${(median(each) / FRAME).toFixed(1)} frames, ${(first / FRAME).toFixed(1)} the first time`,
  );
}
const all = median([...times.values()].flat()) / FRAME;
console.log(`all screens: ${all.toFixed(1)} frames (goal: ${GOAL})`);
