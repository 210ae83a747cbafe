/*
 * Pins down the agent's text helpers with fixed examples: the note after a cut, the log line, and
 * the refusal for requirement documents. Each log example runs in both directions, so writer and
 * parser must stay inverses for it.
 */
import { expect, test } from 'vitest';

import { type AgentLogLine, formatAgentLogLine, parseAgentLogLine } from './log-line';
import { immutablePathRefusal, truncate } from './texts';

test('says how much a cut text lacks', () => {
  // The limit is inclusive: three characters at limit 3 stay whole. The note comes on top of the
  // limit.
  expect([truncate('abc', 3), truncate('abcd', 3)]).toEqual(['abc', 'abc\n…[truncated 1 chars]']);
});

// The first detail holds " -- " itself, so the parser has to split at the first separator and keep
// later ones and line breaks.
test.each<[AgentLogLine, line: string]>([
  [
    { kind: 'tool', title: 'Reading file', detail: 'a -- b\nc' },
    '[agent:tool] Reading file -- a -- b\nc',
  ],
  [{ kind: 'status', title: 'Ready' }, '[agent:status] Ready'],
  [{ kind: 'thought', title: 'First\nthen' }, '[agent:thought] First\nthen'],
])('writes and reads %j', (said, line) => {
  expect(formatAgentLogLine(said)).toBe(line);
  expect(parseAgentLogLine(line)).toEqual(said);
});

test('leaves the lines of others alone', () => {
  expect(['npm test', '[agent:other] x'].map(parseAgentLogLine)).toEqual([undefined, undefined]);
});

// "Specs-old/b.md" has no slash right after "Specs", so only the start-of-path alternative matches
// it; "src/spec.ts" fits neither.
test.each([
  ['docs/specs/a.md', 'specification'],
  ['Specs-old/b.md', 'specification'],
  ['src/spec.ts', 'skill'],
])('calls %s a %s document', (path, kind) => {
  expect(immutablePathRefusal(path, 'writing')).toContain(`"${path}" is a ${kind} document`);
});
