/*
 * Pins down how stored policies are completed, combined and split into lists. Combining must never
 * loosen either side: the stricter choice wins, allowed tools and commands shrink to what both
 * permit, and protected paths add up.
 */
import { expect, test } from 'vitest';

import { READ_ONLY_AGENT_ACTIONS } from './actions';
import {
  type AgentPolicy,
  DEFAULT_AGENT_POLICY,
  intersectAgentPolicies,
  normalizeAgentPolicy,
  splitPolicyList,
} from './policy';

// Choices match by exact case, so `Review` falls back to the default, while an empty text is still
// a text and is kept.
test.each([
  [undefined, {}],
  [null, {}],
  [{ approvalMode: 'Review', commandPolicy: 7, customTools: 7 }, {}],
  [
    { toolScope: 'custom', customTools: 'search', protectedPaths: '' },
    { toolScope: 'custom', customTools: 'search', protectedPaths: '' },
  ],
])('completes %j', (given, kept) => {
  expect(normalizeAgentPolicy(given)).toEqual({ ...DEFAULT_AGENT_POLICY, ...kept });
});

const custom = (customTools: string) => ({ toolScope: 'custom', customTools }) as const;
const allowlist = (commandAllowlist: string) =>
  ({ commandPolicy: 'allowlist', commandAllowlist }) as const;

// A custom list that holds every read-only tool and no mutating one collapses to `readOnly`. When
// only one side uses an allowlist, its entries are kept whole, as with `mvn verify` beside `safe`.
test.each<[Partial<AgentPolicy>, Partial<AgentPolicy>, common: Partial<AgentPolicy>]>([
  [{ approvalMode: 'review' }, { approvalMode: 'auto' }, { approvalMode: 'review' }],
  [custom('write_file'), { toolScope: 'readOnly' }, custom('')],
  [
    custom([...READ_ONLY_AGENT_ACTIONS, 'finish'].join(', ')),
    {},
    { toolScope: 'readOnly', customTools: '' },
  ],
  [custom('search,write_file'), custom('write_file,search'), custom('search,write_file')],
  [allowlist('mvn validate\nmvn test'), allowlist('mvn test'), allowlist('mvn test')],
  [{ commandPolicy: 'safe' }, allowlist('mvn verify'), allowlist('mvn verify')],
  [{ commandPolicy: 'any' }, { commandPolicy: 'none' }, { commandPolicy: 'none' }],
  [
    { protectedPaths: '.env, *.pem' },
    { protectedPaths: '*.pem\nsecrets/**' },
    { protectedPaths: '.env\n*.pem\nsecrets/**' },
  ],
])('%j and %j have %j in common', (a, b, common) => {
  // Gaps take the defaults, so `{}` stands for a policy with all tools.
  const complete = (policy: Partial<AgentPolicy>) => ({ ...DEFAULT_AGENT_POLICY, ...policy });
  expect(intersectAgentPolicies(complete(a), complete(b))).toMatchObject(common);
});

// The blank line yields no item, and the second `write_file` is dropped after trimming.
test('splits lists at commas and line breaks', () => {
  expect(splitPolicyList('write_file, read_file\r\n\n write_file')).toEqual([
    'write_file',
    'read_file',
  ]);
});
