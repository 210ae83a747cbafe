import { expect, test } from 'vitest';

import type { ConnectorTool } from '#shared/records/connector';

import {
  assistantToolPrompt,
  formatToolResult,
  mayBecomeToolCall,
  parseAssistantToolCall,
} from './connector-tools';
import { boundedHistory } from './history';
import { formatVerbatimPassages } from './knowledge-scope';

const CALL = '{"useConnector":{"connectorId":"c","tool":" find ","arguments":["x"]}}';
const PARSED = { connectorId: 'c', toolName: 'find', args: {} };

test.each([
  [CALL, PARSED],
  [
    CALL.replace('["x"]', '{"id":1234567890123456789}'),
    { ...PARSED, args: { id: '1234567890123456789' } },
  ],
  [`\`\`\`JSON\n${CALL}\n\`\`\`\n`, PARSED],
  [`Here: ${CALL}`, null],
  [`${CALL} Wait.`, null],
  ['{"useConnector":{"connectorId":"c","tool":" "}}', null],
  ['{"useConnector":null}', null],
  ['{"a":1}', null],
])('reads %j as the call %j', (reply, call) => {
  expect(parseAssistantToolCall(reply)).toEqual(call);
});

test.each([
  ['', true],
  ['`', true],
  ['```json\n{ "use', true],
  [`${CALL} and much more`, true],
  ['```js', true],
  ['```json\n{"name"', false],
  ['{}', false],
  ['Hello', false],
])('holds %j back as the beginning of a call: %j', (text, isHeld) => {
  expect(mayBecomeToolCall(text)).toBe(isHeld);
});

test('one long description hides no other tool', () => {
  const tool = (name: string, description: string): ConnectorTool => ({
    connectorId: 'c',
    connectorName: 'C',
    source: 'api',
    name,
    description,
    inputSchema: { properties: { id: {}, since: {} } },
    permission: 'read',
  });
  const prompt = assistantToolPrompt([tool('long', 'x '.repeat(5000)), tool('short', 'Finds it')]);
  expect(prompt).toContain('\n- c / short (id, since) — Finds it');
  const many = Array.from({ length: 60 }, (_, index) => tool(`t${index}`, 'y'.repeat(100)));
  expect(assistantToolPrompt(many)).toMatch(/\n\(\d\d further capabilities are installed/);
  expect(assistantToolPrompt([])).toBe('');
});

test('a long history keeps what was said last', () => {
  const messages = Array.from({ length: 20 }, (_, index) => ({
    role: 'user' as const,
    content: `${index}:`.padEnd(3000, 'x'),
  }));
  const kept = boundedHistory([...messages, { role: 'assistant', content: ' Last ' }]);
  expect(kept.map(({ content }) => [content.slice(0, 3), content.length])).toEqual([
    ['15:', 1996],
    ['16:', 2000],
    ['17:', 2000],
    ['18:', 2000],
    ['19:', 2000],
    ['Las', 4],
  ]);
});

test('results and passages keep their form', () => {
  expect(formatToolResult('find', 'x'.repeat(7000))).toBe(
    `Result of find:\n${'x'.repeat(6000)}\n… (truncated)`,
  );
  const hits = [{ content: '[source: a.pdf, chunk: 1]\nOne' }, { content: 'Two' }];
  expect(formatVerbatimPassages('Guide', hits)).toBe(
    'Here are the 2 passages from “Guide” that match:\n\n**Passage 1 of 2**\n*a.pdf, chunk: 1*\n\nOne\n\n---\n\n**Passage 2 of 2**\n\nTwo',
  );
  expect(formatVerbatimPassages('Guide', [])).toContain('Nothing in “Guide” matched');
});
