/*
 * Checks that an export marks the body during the capture, removes the mark when the capture
 * fails, and ignores a second request meanwhile. The faked bridge looks at the body at the very
 * moment it is asked.
 */
import { TestBed } from '@angular/core/testing';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { shownToasts } from '../../../services/window.fixture';
import { DashboardExport } from './dashboard-export';

it('draws the whole page while it is captured, and itself again when that fails', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const bridge = installFakeBridge();
  const isWhole = () => document.body.classList.contains('qx-snapshot');
  bridge.answer('dashboards:export', () => {
    expect(isWhole()).toBe(true);
    throw new Error('The page is too tall.');
  });
  TestBed.configureTestingModule({ providers: [DashboardExport] });
  const exports = TestBed.inject(DashboardExport);
  const first = exports.exportAs('pdf', 'Sales');
  // Comes while the first export still waits for the charts, so only the pdf may reach the bridge.
  const second = exports.exportAs('png', 'Sales');
  // Passes the settling time without really waiting for it.
  await vi.advanceTimersByTimeAsync(2000);
  await Promise.all([first, second]);
  expect(bridge.payloadsOf('dashboards:export')).toMatchObject([{ name: 'Sales', format: 'pdf' }]);
  expect(isWhole()).toBe(false);
  expect(shownToasts()).toEqual(['Could not export the dashboard: The page is too tall.']);
  bridge.remove();
  vi.useRealTimers();
});
