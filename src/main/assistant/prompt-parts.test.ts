/*
 * Checks the text that goes to a model and the reading of what comes back, by calling the
 * functions directly with made-up data; no model is asked. The cases cover finding a tool call in
 * a reply, holding back its beginning while the reply grows, and fitting tools, history, results
 * and passages into limited room. Many expectations are exact strings, so a change of wording or
 * spacing in a prompt shows up here.
 */
import { expect, test } from 'vitest';

import type { ConnectorTool } from '#shared/records/connector';

import { assistantToolPrompt, parseAssistantToolCall, readableLength } from './connector-tools';
import { boundedHistory } from './history';
import { formatVerbatimPassages } from './knowledge-scope';
import { rankForQuestions } from './rank-for-questions';
import { formatToolResult } from './tool-result';

/**
 * The spaces around the name and the list as arguments are part of the case: PARSED expects the
 * name trimmed and the list turned into an empty object.
 */
const CALL = '{"useConnector":{"connectorId":"c","tool":" find ","arguments":["x"]}}';
const PARSED = { connectorId: 'c', toolName: 'find', args: {} };

// The long id is beyond what a JavaScript number holds exactly, so it has to arrive as a string.
// Text before a call is accepted and text after it is not, but a second call only marks the first.
test.each([
  [CALL, PARSED],
  [
    CALL.replace('["x"]', '{"id":1234567890123456789}'),
    { ...PARSED, args: { id: '1234567890123456789' } },
  ],
  [`\`\`\`JSON\n${CALL}\n\`\`\`\n`, PARSED],
  [`I'll look it up now.\n\n\`\`\`json\n${CALL}\n\`\`\``, PARSED],
  [`${CALL} Wait.`, null],
  [`${CALL}\n\`\`\`json\n${CALL}`, { ...PARSED, isFirstOfSeveral: true }],
  [CALL.slice(0, -1), null],
  ['{"useConnector":{"connectorId":"c","tool":" "}}', null],
  ['{"useConnector":null}', null],
  ['{"a":1}', null],
])('reads %j as the call %j', (reply, call) => {
  expect(parseAssistantToolCall(reply)).toEqual(call);
});

test('an answer of blank lines is read in no time', () => {
  const start = performance.now();
  // The word and the full stop at the ends keep the blank lines from simply being trimmed away. A
  // pattern that backtracks over them would take time that grows with the square of their number.
  expect(parseAssistantToolCall(`Well${'\n'.repeat(300_000)}.`)).toBeNull();
  expect(performance.now() - start).toBeLessThan(500);
});

// Each pair is joined into one reply, and only the length of the first half may be shown. A block
// that starts with another key, such as "name", can no longer become a call and is shown at once.
test.each([
  ['', ''],
  ['', '`'],
  ['', '```json\n{ "use'],
  ['', `${CALL} and much more`],
  ['```json\n{"name"', ''],
  ['Use `npm` and {}. ', ''],
  ["I'll look it up.\n", '```json\n{"useC'],
])('shows %j, and holds %j back as the beginning of a call', (shown, held) => {
  expect(readableLength(shown + held)).toBe(shown.length);
});

/**
 * The id is the connector's name in lower case, hence "[api, shop]" below, and the two schema
 * properties give "(id, since)".
 */
const tool = (name: string, description: string, connector = 'C'): ConnectorTool => ({
  connectorId: connector.toLowerCase(),
  connectorName: connector,
  source: 'api',
  name,
  description,
  inputSchema: { properties: { id: {}, since: {} } },
  permission: 'read',
});

test('one long description hides no other tool, and many tools no other connector', () => {
  const prompt = assistantToolPrompt([tool('long', 'x '.repeat(5000)), tool('short', 'Finds it')]);
  expect(prompt).toContain('\n- c / short (id, since) — Finds it');
  const many = Array.from({ length: 1000 }, (_, index) => tool(`t${index}`, 'y'.repeat(100)));
  const crowded = assistantToolPrompt([...many, tool('query', 'Runs SQL', 'Shop')]);
  expect(crowded).toContain('\nShop [api, shop]: query(id, since)');
  // How many tools fit is left open; the test only wants the sum to be right. If 300 were named,
  // the note would have to say 700.
  const named = crowded.match(/\bt\d+\b/g) ?? [];
  expect(crowded).toContain(`\n(${1000 - named.length} further capabilities are installed`);
  expect(assistantToolPrompt([])).toBe('');
});

test('a long history keeps what was said last', () => {
  const messages = Array.from({ length: 20 }, (_, index) => ({
    role: 'user' as const,
    content: `${index}:`.padEnd(3000, 'x'),
  }));
  // Only the last 12 messages count. The answer takes its 4 characters from the separate room for
  // whole messages, so questions 19 down to 15 use up the 10,000 at 2000 each, and question 14
  // gets nothing.
  const kept = boundedHistory([...messages, { role: 'assistant', content: ' Last ' }]);
  expect(kept.map(({ content }) => [content.slice(0, 3), content.length])).toEqual([
    ['15:', 2000],
    ['16:', 2000],
    ['17:', 2000],
    ['18:', 2000],
    ['19:', 2000],
    ['Las', 4],
  ]);
});

test.each([
  ['Create an issue in acme/web', 'issues-create'],
  ['Merge pull request 7', 'pulls-merge'],
  ['List my repositories', 'repos-list'],
  ['Покажи отчёты', 'reports'],
])('"%s" is most likely about %s', (question, name) => {
  // Several tools share words with the questions without being the best match, such as the long
  // first name or the comment tool beside the plain "issues-create". The Russian question and
  // description use different forms of the same word.
  const tools = [
    tool(
      'orgs-list-pull-request-review-requests-in-issues-of-teams',
      'List my pull request issues',
    ),
    tool('issues-create-comment', 'Create a comment on an issue or a pull request.'),
    tool('issues-create', 'Create an issue.'),
    tool('repos-list', 'List repositories for the authenticated user.'),
    tool('repos-merge', 'Merge a branch.'),
    tool('pulls-merge', 'Merge a pull request into its base.'),
    tool('reports', 'Список отчётов'),
  ];
  expect(rankForQuestions(tools, (each) => each, ['Hello', question])[0]?.name).toBe(name);
  // "Go on" is about what was asked before.
  expect(rankForQuestions(tools, (each) => each, [question, 'Go on', 'Go on'])[0]?.name).toBe(name);
});

test('a model sees all tables of a database, those of the question first', () => {
  const tables = Array.from({ length: 400 }, (_, index) => ({
    table: `table_${index}`,
    columns: Array.from({ length: 10 }, (__, column) => ({ name: `c${column}`, dataType: 'text' })),
  }));
  // Passed last and named in the plural, while the question says "customer": it must still come
  // first, with the others following from table_0.
  const customers = { table: 'Customers', columns: [{ name: 'paid', dataType: 'boolean' }] };
  const text = formatToolResult('describe-schema', { tables: [...tables, customers] }, [
    'Which customer owes us money?',
  ]);
  expect(text).toMatch(/^Result of describe-schema:\n- Customers \(paid boolean\)\n- table_0 /);
  for (const { table } of tables) expect(text).toContain(table);
  expect(text).not.toContain('truncated');
});

test('results and passages keep their form', () => {
  expect(formatToolResult('find', [{ id: 1 }])).toBe('Result of find:\n[{"id":1}]');
  // Text wrapped in a content list has to come out just like the bare value above, not as JSON
  // within JSON.
  const content = [{ type: 'text', text: '[{"id":1}]' }];
  expect(formatToolResult('find', { content })).toBe('Result of find:\n[{"id":1}]');
  expect(formatToolResult('find', 'x'.repeat(31_000))).toBe(
    `Result of find:\n${'x'.repeat(30_000)}\n… (truncated)`,
  );
  // The first hit has a source line, which becomes the line in italics; the second has none, so
  // its heading is followed directly by a blank line and the text.
  const hits = [{ content: '[source: a.pdf, chunk: 1]\nOne' }, { content: 'Two' }];
  expect(formatVerbatimPassages('Guide', hits)).toBe(
    'Here are the 2 passages from “Guide” that match:\n\n**Passage 1 of 2**\n*a.pdf, chunk: 1*\n\nOne\n\n---\n\n**Passage 2 of 2**\n\nTwo',
  );
  expect(formatVerbatimPassages('Guide', [])).toContain('Nothing in “Guide” matched');
});
