/*
 * Exercises the dashboard service on a temporary database with real queries: storing, copying,
 * querying and opening windows. Only the installation receipts and the window opener are replaced,
 * so permissions and routes can be checked without a marketplace or a window.
 */
import { afterEach, expect, test, vi } from 'vitest';

import { normalizeDashboard } from '#shared/dashboards/normalize-dashboard';

import * as receipts from '../records/installation-receipts';
import { registerStandaloneWindowOpener } from '../window/standalone-window';
import { dashboardService } from './dashboard-service';
import { dashboard, useDashboards } from './dashboards.fixture';

useDashboards();
afterEach(() => vi.restoreAllMocks());

const store = (id: string) =>
  dashboardService.upsert({ name: 'Sales', definition: dashboard({ id }) });

test('stores what is complete, and says what is wrong with the rest', () => {
  // 51 widgets is one more than the limit.
  const { widgets } = normalizeDashboard({ widgets: Array(51).fill({ title: 'Orders' }) });
  const definition = dashboard({ widgets });
  expect(() => dashboardService.upsert({ name: 'Sales', definition })).toThrow(
    'Invalid dashboard definition: A dashboard cannot contain more than 50 widgets',
  );
  // Neither the input nor the definition has an id, so each call must get a new one. The list of
  // two also shows that the rejected dashboard was not stored.
  const [one, other] = [1, 2].map(() => dashboardService.upsert({ name: 'New', definition: {} }));
  expect(one?.id).not.toBe(other?.id);
  expect(dashboardService.list()).toHaveLength(2);
});

test('a dashboard that nobody may edit can be copied, and the marketplace updates it', () => {
  // The receipt belongs to the id "D" alone. The copy has another id and no receipt, so it can be
  // edited.
  vi.spyOn(receipts, 'installationReceiptForResource').mockImplementation((id) =>
    id === 'D' ? { allowFork: false, updateBlocked: false } : undefined,
  );
  const definition = dashboard({ id: 'D' });
  dashboardService.upsert({ name: 'Sales', definition }, { byMarketplace: true });
  expect(() => store('D')).toThrow('editing disabled by its publisher');
  const copy = dashboardService.duplicate('D');
  expect(store(copy.id).id).toBe(copy.id);
  expect(copy.name).toBe('Sales (Copy)');
  expect(() => dashboardService.duplicate('gone')).toThrow('"gone" could not be found');
});

test('a query takes the place of the one before, in its own window only', async () => {
  const query = (scope: number) =>
    dashboardService.queryData({}, {}, 'kpi', { requestId: 'w:1', scope });
  // All three queries share a request id. The second one in scope 1 aborts this first one, while
  // that of scope 2 runs on. The expectation is attached at once, so the rejection never goes
  // unhandled.
  const first = expect(query(1)).rejects.toThrow('Query aborted by caller.');
  const others = [query(1), query(2)];
  await first;
  expect(await Promise.all(others)).toMatchObject([{ value: 0 }, { value: 0 }]);
});

test('a dashboard opens in a window of its own', () => {
  const open = vi.fn();
  registerStandaloneWindowOpener(open);
  store('D 1');
  expect(dashboardService.openWindow('D 1', '?unit=R%26D&of=a b')).toEqual({ opened: true });
  // The id is encoded as a path segment, so its space becomes `%20`. The query passes through
  // `URLSearchParams`, which drops the leading question mark, keeps `%26` encoded and writes a
  // space as `+`.
  const route = '/dashboards/D%201?unit=R%26D&of=a+b';
  expect(open).toHaveBeenCalledWith(expect.objectContaining({ key: 'dashboard:D 1', route }));
  expect(() => dashboardService.openWindow('gone')).toThrow('no longer exists');
});
