import { expect, test } from 'vitest';

import { DEFAULT_AGENT_POLICY, normalizeAgentPolicy } from '#shared/agent/policy';

test.each([
  [undefined, {}],
  [null, {}],
  [{ approvalMode: 'Review', commandPolicy: 7, customTools: 7 }, {}],
  [
    { toolScope: 'custom', customTools: 'search', protectedPaths: '' },
    { toolScope: 'custom', customTools: 'search', protectedPaths: '' },
  ],
])('%j', (given, kept) => {
  expect(normalizeAgentPolicy(given)).toEqual({ ...DEFAULT_AGENT_POLICY, ...kept });
});
