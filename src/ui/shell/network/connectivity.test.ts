import { TestBed } from '@angular/core/testing';

import { installFakeBridge } from '../../services/window-bridge.fixture';
import { ConnectivityService } from './connectivity';

describe('ConnectivityService', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let connectivity: ConnectivityService;
  /** Answers the oldest check that waits. */
  let answers: ((reachable: boolean) => void)[];

  const checks = () => bridge.payloadsOf('metrics:checkConnectivity').length;
  const settle = () => vi.advanceTimersByTimeAsync(0);

  beforeEach(() => {
    vi.useFakeTimers();
    bridge = installFakeBridge();
    answers = [];
    bridge.answer(
      'metrics:checkConnectivity',
      () => new Promise((resolve) => answers.push(resolve)),
    );
    connectivity = TestBed.inject(ConnectivityService);
  });
  afterEach(() => {
    connectivity.stop();
    bridge.remove();
    vi.useRealTimers();
  });

  it('checks at once and every 30 s, and speaks only when the connection comes or goes', async () => {
    connectivity.start();
    connectivity.start();
    expect([checks(), connectivity.checking()]).toEqual([1, true]);
    answers.shift()?.(false);
    await settle();
    expect(connectivity.state()).toMatchObject({ online: false, checking: false, reason: 'probe' });
    expect(connectivity.announcement()).toBe(
      'Connection unavailable. Local work remains available.',
    );

    await vi.advanceTimersByTimeAsync(30_000);
    expect(checks()).toBe(2);
    answers.shift()?.(false);
    await settle();
    expect(connectivity.announcement()).toBe('');

    window.dispatchEvent(new Event('online'));
    answers.shift()?.(true);
    await settle();
    expect(connectivity.state()).toMatchObject({ online: true, reason: null, message: '' });
    expect(connectivity.announcement()).toMatch(/^Connection restored/);
    await vi.advanceTimersByTimeAsync(5000);
    expect(connectivity.announcement()).toBe('');

    connectivity.stop();
    await vi.advanceTimersByTimeAsync(60_000);
    expect([checks(), bridge.listenersOf('event:network-status-changed')]).toEqual([3, 0]);
  });

  it('shares one check', async () => {
    const both = Promise.all([connectivity.refresh(), connectivity.refresh()]);
    answers.shift()?.(false);
    expect(await both).toEqual([false, false]);
    expect(checks()).toBe(1);
  });

  it.each([
    ['the browser', () => window.dispatchEvent(new Event('offline')), 'browser'],
    [
      'the main process',
      () => bridge.tell('event:network-status-changed', { online: false }),
      'probe',
    ],
  ])('lets a later word of %s beat the check in flight', async (_who, decide, reason) => {
    connectivity.start();
    decide();
    expect(connectivity.state()).toMatchObject({ online: false, checking: false, reason });
    answers.shift()?.(true);
    await settle();
    expect(connectivity.online()).toBe(false);
  });

  it.each([
    ['Busy.', 'The connectivity check could not complete. Busy. Local work remains available.'],
    ['', /^The connectivity check could not complete. IPC call .* Local work remains available.$/],
  ])('tells why a check failed: %j', async (failure, message) => {
    bridge.answer('metrics:checkConnectivity', () => Promise.reject(new Error(failure)));
    expect(await connectivity.refresh()).toBe(false);
    expect(connectivity.state().message).toEqual(expect.stringMatching(message));
  });

  it('knows nothing new when the main process does not answer', async () => {
    bridge.reply('metrics:checkConnectivity', () => Promise.reject(new Error('Closed.')));
    expect(await connectivity.refresh()).toBe(true);
    expect(connectivity.checking()).toBe(false);
  });
});
