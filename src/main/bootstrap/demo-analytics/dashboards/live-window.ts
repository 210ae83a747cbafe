import type { GlobalFilter } from '#shared/dashboards/definition';

import { periodFilter } from '../demo-dashboard-kit/filters';

/** As far back as there are log lines. */
const LIVE_WINDOWS = [
  { label: 'Last hour', value: '1h' },
  { label: 'Last 6 hours', value: '6h' },
  { label: 'Last 24 hours', value: '24h' },
  { label: 'Last 3 days', value: '3d' },
  { label: 'Last 7 days', value: '7d' },
  { label: 'Last 14 days', value: '14d' },
];

/** A span of hours or days that ends at the moment of the query. */
export const windowFilter = (): GlobalFilter => periodFilter('24h', LIVE_WINDOWS, 'Window');
