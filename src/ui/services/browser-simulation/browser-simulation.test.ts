/*
 * Tests the simulation from outside, through the client and a store that screens use, and the slot
 * count of the fleet directly. The bridge is a global, so each test starts without one and decides
 * for itself whether to install a fake or let the simulation step in.
 */
import { TestBed } from '@angular/core/testing';

import { IpcClient } from '../ipc-client';
import { ProviderStore } from '../provider-store';
import { installFakeBridge } from '../window-bridge.fixture';
import { simulateMissingBridge } from './browser-simulation';
import { fleetStatus, simulatedFleet } from './fleet';

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'log').mockReturnValue();
});
afterEach(() => {
  // A bridge left behind would make the next `simulateMissingBridge` return at once.
  globalThis.orvane = undefined;
  vi.restoreAllMocks();
});

it('answers in a browser, and says what works only on the desktop', async () => {
  simulateMissingBridge();
  const ipc = TestBed.inject(IpcClient);
  expect(ipc.isBrowserMode).toBe(true);
  expect(await ipc.invoke('workflow:list')).toMatchObject([
    { enabled: true, stepCount: 3, requiresAi: true },
    { enabled: false, stepCount: 2 },
  ]);
  expect(await ipc.invoke('task:get', { id: 'task-3' })).toMatchObject({ status: 'FAILED' });
  // No answer is listed for this channel, so the bridge's refusal must reach the caller as a
  // rejection.
  await expect(ipc.invoke('settings:restartApp')).rejects.toThrow('not in a browser');

  // The second pair of brackets unsubscribes at once, hence both log lines.
  ipc.on('event:theme-os-sync', () => undefined)();
  expect(vi.mocked(console.log).mock.calls).toEqual([
    ['[IPC Sim] on: event:theme-os-sync'],
    ['[IPC Sim] off: event:theme-os-sync'],
  ]);

  const providers = TestBed.inject(ProviderStore);
  await providers.load();
  expect(providers.isAgentConfigured()).toBe(true);
});

it('leaves a window of the desktop alone', () => {
  installFakeBridge();
  const bridge = globalThis.orvane;
  simulateMissingBridge();
  expect(globalThis.orvane).toBe(bridge);
  expect(console.warn).not.toHaveBeenCalled();
});

// One worker with 3 slots in a pool limited to 3 gives 3; draining takes them all away.
it.each([
  [false, 'online', 3],
  [true, 'draining', 0],
])('counts the free slots of a fleet: draining %s', (drain, health, availableSlots) => {
  const { pools, workers } = simulatedFleet('');
  const status = fleetStatus({ pools, workers: workers.map((worker) => ({ ...worker, drain })) });
  expect(status.workers).toMatchObject([{ health }]);
  expect(status.pools).toMatchObject([{ availableSlots }]);
});
