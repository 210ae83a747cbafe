import { TestBed } from '@angular/core/testing';

import { ToastService } from './toast';

describe('ToastService', () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  it('shows the five latest notices, errors for longer than others', () => {
    const service = TestBed.inject(ToastService);
    const titles = () => service.toasts().map(({ title }) => title);
    service.info('first');
    for (const title of ['a', 'b', 'c', 'd']) service.warning(title);
    service.error('e', 'Why.');
    expect(titles()).toEqual(['a', 'b', 'c', 'd', 'e']);
    expect(service.toasts()[4]).toEqual({ id: 6, title: 'e', body: 'Why.', level: 'error' });

    service.dismiss(3);
    expect(titles()).toEqual(['a', 'c', 'd', 'e']);
    vi.advanceTimersByTime(5000);
    expect(titles()).toEqual(['e']);
    vi.advanceTimersByTime(3999);
    expect(titles()).toEqual(['e']);
    vi.advanceTimersByTime(1);
    expect(titles()).toEqual([]);
  });
});
