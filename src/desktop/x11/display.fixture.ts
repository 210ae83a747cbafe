/*
 * Starts a throwaway Xvfb for a test and points `DISPLAY` at it until the test ends.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';

import { onTestFinished, vi } from 'vitest';

export const hasDisplayServer = spawnSync('Xvfb', ['-help']).error === undefined;

/** Gives the running test an X11 display of its own. */
export async function useDisplay(): Promise<void> {
  // With `-displayfd 1` the server picks a free number itself and writes it to stdout once ready.
  const server = spawn('Xvfb', ['-noreset', '-displayfd', '1', '-screen', '0', '640x480x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  onTestFinished(() => void server.kill());
  const [number] = await once(server.stdout, 'data');
  vi.stubEnv('DISPLAY', `:${String(number).trim()}`);
  onTestFinished(() => void vi.unstubAllEnvs());
}
