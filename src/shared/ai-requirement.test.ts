/*
 * Checks which workflow outlines need an agent, through nested loops and branches, and how stored
 * JSON is judged before and after parsing.
 */
import { expect, it } from 'vitest';

import { workflowJsonRequiresAi, workflowRequiresAi } from '#shared/ai-requirement';

const agent = { type: 'AGENTIC_CODING' };

// The disabled loop still holds an enabled agent step, which shows that a disabled parent rules
// out everything inside it.
it.each([
  [true, [agent]],
  [false, [{ ...agent, enabled: false }]],
  [true, [{ type: 'FOREACH', loopBody: [agent] }]],
  [false, [{ type: 'FOREACH', enabled: false, loopBody: [agent] }]],
  [true, [{ type: 'SWITCH', branches: [{ steps: [] }, { steps: [agent] }] }]],
  [false, [{ type: 'HTTP_REQUEST' }]],
  [false, undefined],
])('answers %s for %j', (expected, steps) => {
  expect(workflowRequiresAi({ steps })).toBe(expected);
});

// "{" fails to parse and so counts as true, while an empty text is answered before any parsing.
it('counts a stored definition that cannot be read as one that needs an agent', () => {
  expect(workflowJsonRequiresAi('{')).toBe(true);
  expect(workflowJsonRequiresAi('')).toBe(false);
  expect(workflowJsonRequiresAi(JSON.stringify({ steps: [agent] }))).toBe(true);
});
