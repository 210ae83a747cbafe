import { afterEach, expect, it, vi } from 'vitest';

import type { BrowserPage } from '../browser/browser-page';
import { followHeartbeat } from './heartbeat';

afterEach(() => void vi.useRealTimers());

it('gives up on a page that does not answer, but not while it makes room for the next one', () => {
  vi.useFakeTimers();
  const never = new Promise<never>(() => {});
  const detach = vi.fn<() => void>();
  const opened = { session: { ended: never }, detach } as unknown as BrowserPage;
  let isLeaving = false;
  const report = vi.fn<() => void>();
  void followHeartbeat(opened, { isLeaving: () => isLeaving, answers: () => never }, report);
  isLeaving = true;
  vi.advanceTimersByTime(10_000);
  expect(detach).not.toHaveBeenCalled();
  isLeaving = false;
  vi.advanceTimersByTime(1500);
  expect(detach).toHaveBeenCalledOnce();
  expect(report).toHaveBeenCalledExactlyOnceWith('unresponsive');
});
