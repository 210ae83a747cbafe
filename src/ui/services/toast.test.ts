/*
 * Checks how long notices stay and how `ToastService` handles work that fails or is asked for
 * twice. Fake timers let the test step to the exact millisecond at which a notice goes.
 */
import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { ToastService } from './toast';

describe('ToastService', () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  it('shows the five latest notices, errors for longer than others', () => {
    const service = TestBed.inject(ToastService);
    const titles = () => service.toasts().map(({ title }) => title);
    service.info('first');
    // With `first` before and `e` after, six notices are shown in all. The oldest drops out, but
    // ids count on, so `e` has id 6.
    for (const title of ['a', 'b', 'c', 'd']) service.warning(title);
    service.error('e', 'Why.');
    expect(titles()).toEqual(['a', 'b', 'c', 'd', 'e']);
    expect(service.toasts()[4]).toEqual({ id: 6, title: 'e', body: 'Why.', level: 'error' });

    // Id 3 is `b`, after `first` with 1 and `a` with 2.
    service.dismiss(3);
    expect(titles()).toEqual(['a', 'c', 'd', 'e']);
    vi.advanceTimersByTime(5000);
    expect(titles()).toEqual(['e']);
    // 5000 + 3999 is one millisecond short of the 9000 that an error stays.
    vi.advanceTimersByTime(3999);
    expect(titles()).toEqual(['e']);
    vi.advanceTimersByTime(1);
    expect(titles()).toEqual([]);
  });

  it('tells why work failed, in a notice or where the caller wants it', async () => {
    const service = TestBed.inject(ToastService);
    const fail = async () => Promise.reject(new Error('The disk is full.'));
    expect(await service.orTell('Not Saved', async () => 'saved')).toBe('saved');
    expect(service.toasts()).toEqual([]);

    expect(await service.orTell('Not Saved', fail)).toBeUndefined();
    expect(service.toasts()).toMatchObject([
      { title: 'Not Saved', body: 'The disk is full.', level: 'error' },
    ]);

    // A function as the notice takes the place of the toast, so the count below stays at the one
    // from before.
    const told = vi.fn();
    await service.orTell(told, fail);
    expect(told).toHaveBeenCalledWith(new Error('The disk is full.'));
    expect(service.toasts()).toHaveLength(1);
  });

  it('does once what was asked twice, and again after a failure', async () => {
    const service = TestBed.inject(ToastService);
    const busy = signal(false);
    const first = Promise.withResolvers<string>();
    const work = vi.fn(async () => first.promise);

    // Not awaited: the flag goes up before `work` settles, and the second call has to find it up.
    const answer = service.once(busy, 'Not Saved', work);
    expect(busy()).toBe(true);
    expect(await service.once(busy, 'Not Saved', work)).toBeUndefined();
    expect(work).toHaveBeenCalledOnce();

    first.reject(new Error('Offline'));
    expect(await answer).toBeUndefined();
    expect(busy()).toBe(false);
    expect(await service.once(busy, 'Not Saved', async () => 'saved')).toBe('saved');

    // With a pair, the flag holds the given value meanwhile and then gets back what it held
    // before, here `null`.
    const copiedApp = signal<string | null>(null);
    const copy = service.once([copiedApp, 'app-1'], 'Not Copied', async () => 'copy');
    expect(copiedApp()).toBe('app-1');
    expect(await copy).toBe('copy');
    expect(copiedApp()).toBeNull();
  });
});
