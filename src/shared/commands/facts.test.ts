/*
 * Checks, for a sample of channels, how long a window waits and from when a slow call is logged.
 */
import { expect, it } from 'vitest';

import { clientTimeoutFor, slowWarningThresholdFor } from '#shared/commands/facts';

it.each([
  ['task:list', 30, 2],
  ['assistant:chat', 240, 120],
  ['workflow:refine', 1860, 120],
  ['project:generate', 180, 1200],
  ['project:refineSpecs', 1800, 120],
  ['knowledge:indexPending', 300, 600],
  ['dataSources:pickFile', 1800, 2],
  ['task:selectFolder', 1800, 2],
  ['git:clone', 600, 2],
  ['git:commit', 600, 2],
  ['dashboards:queryData', 300, 2],
] as const)('gives "%s" %i s, and mentions it in the log from %i s on', (channel, wait, slow) => {
  // The table is in seconds and the functions answer milliseconds: `task:list` must give 30,000
  // and 2,000, the defaults for a command that states no times of its own.
  expect(clientTimeoutFor(channel)).toBe(wait * 1000);
  expect(slowWarningThresholdFor(channel)).toBe(slow * 1000);
});
