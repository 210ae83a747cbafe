/*
 * Checks the input rules of many step types through the table that maps each type to its
 * validator, so the wiring is tested together with the rules. Each row gives a type, its inputs
 * and the exact messages expected; a helper builds a sample step, runs the validator and takes the
 * step's name out of the messages to keep the rows short. An empty list means the inputs must
 * pass. Result keys are checked by a separate function, and therefore have a test of their own at
 * the end.
 */
import { expect, test } from 'vitest';

import type { StepType } from '#shared/step-types';
import { STEP_INPUT_VALIDATORS } from '#shared/steps/step-tables';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { JsonRecord } from '#shared/workflow/json-value';
import { sampleStep } from '#shared/workflow/samples';
import { resultKeyIssues } from '#shared/workflow/workflow-schema';

/** The messages without the step's name, which every one of them holds. */
function faults(type: StepType, inputs: JsonRecord, more?: Partial<WorkflowStep>): string[] {
  // A type without a validator gives an empty list instead of an error. A row that expects
  // messages would then fail on the comparison, but a row that expects none would still pass, so
  // an empty expectation alone does not show that a validator is registered.
  const issues = STEP_INPUT_VALIDATORS[type]?.(sampleStep('S', type, inputs, more)) ?? [];
  // The order of the issues is kept, because the rows compare whole lists and so also fix the
  // order in which the rules of a type report.
  return issues.map(({ message }) => {
    // This has to come before the removal below: replace leaves a text without a match as it is,
    // so a message that forgot the step's name would otherwise go unnoticed and could still equal
    // the expected text.
    expect(message).toContain(' step "S"');
    // The leading space is removed with the name, so 'HTTP step "S" has' turns into 'HTTP has'
    // with a single space. Only the first occurrence goes; a name repeated later in a message
    // would remain and have to appear in the row.
    return message.replace(' step "S"', '');
  });
}

/**
 * Builds texts too long to write out in a row. The index starts at 0, so a count of 13 gives 'A0:
 * x' to 'A12: x', one agent more than the 12 allowed.
 */
const lines = (count: number, line: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => line(index)).join('\n');

// Many rows sit at the edge of a rule. '0x10' is read as 16 and '5.0' as 5, both whole numbers
// within 1 to 20, while '2.5' is not whole; ' 1e6' is read as 1000000, above 200000, and quoted
// without its space. The sources 'a,\n , ' leave one name once blanks are dropped. 'a' and 'A'
// clash as category keys, so letter case does not make them distinct. Collections of 501 mappings
// and 21 templates are each one over the limit. Each title shows the type and the row's index,
// which tells apart rows of the same type.
test.each<[StepType, JsonRecord, string[]]>([
  // Options accept any letter case and no templates, numbers accept templates.
  ['HTTP_REQUEST', { url: 'u', method: 'GET' }, []],
  [
    'HTTP_REQUEST',
    { url: 'u', method: ' {{ m }} ', selfHealing: true },
    ['HTTP has unsupported method " {{ m }} ".'],
  ],
  [
    'PDF_ANALYSIS',
    { maxPages: '2.5', maxChars: ' 1e6' },
    [
      'PDF analysis has invalid maxPages "2.5". Provide an integer between 1 and 20.',
      'PDF analysis has invalid maxChars "1e6". Provide an integer between 500 and 200000.',
    ],
  ],
  ['PDF_ANALYSIS', { maxPages: '0x10', maxChars: '{{ n }}' }, []],
  ['PDF_ANALYSIS', { maxPages: '5.0', maxChars: 600 }, []],
  [
    'DELAY',
    { duration: '0' },
    ['Delay has invalid duration "0". Provide a number between 0.001 and 3600.'],
  ],
  ['DELAY', { duration: '0.5' }, []],

  // An integration is only what is written exactly so.
  ['HTTP_REQUEST', { sourceMode: 'Integration' }, ['HTTP requires an input.url value.']],
  [
    'HTTP_REQUEST',
    { sourceMode: 'integration' },
    ['HTTP requires an integration or a connector id.', 'HTTP requires an integration endpoint.'],
  ],
  ['HTTP_REQUEST', { sourceMode: 'integration', connectorId: 'c', endpointId: 'e' }, []],

  ['QR_CODE', { data: 'x', darkColor: '#fff', lightColor: '#AABBCC' }, []],
  [
    'QR_CODE',
    { darkColor: '#ffff', lightColor: '{{ c }}' },
    [
      'QR Code requires data or text.',
      'QR Code has invalid darkColor "#ffff". Use a 3- or 6-digit hex color.',
      'QR Code has invalid lightColor "{{ c }}". Use a 3- or 6-digit hex color.',
    ],
  ],
  ['MERGE', { sources: 'a,\n , ' }, ['Merge requires at least two result sources.']],
  ['VARIABLE_SET', {}, ['Set Variable requires a variable name (the "key" field).']],
  [
    'VARIABLE_SET',
    { key: 'results.x' },
    [
      'Set Variable key "results.x" must be a plain identifier with no spaces or "results." prefix.',
    ],
  ],
  [
    'DOCUMENT_CLASSIFY',
    { categories: 'a: x\n:y' },
    ['Document Classifier should define at least two categories.'],
  ],
  [
    'DOCUMENT_CLASSIFY',
    { categories: 'a: x\nA' },
    ['Document Classifier has duplicate category keys.'],
  ],
  ['STRUCTURED_EXTRACT', { schema: '{"a": {{ b }}}' }, []],
  [
    'STRUCTURED_EXTRACT',
    { schema: '{a}' },
    ['Structured Extract requires valid JSON in schema/example.'],
  ],
  [
    'KNOWLEDGE_QUERY',
    { query: 'q', k: 0 },
    ['Knowledge query has invalid k "0". Provide an integer between 1 and 100.'],
  ],
  [
    'LOOP_STEPS',
    { source: 'rows' },
    ['Loop has no steps to run per item — add at least one step inside the loop.'],
  ],

  ['GIT_PUSH', { remote: 'origin', authorEmail: '{{ mail }}' }, []],
  [
    'GIT_PUSH',
    { remote: 'a;b', stageAll: 'False', authorEmail: 'me@localhost' },
    [
      'Git push has an invalid remote "a;b".',
      'Git push must list paths to stage when "Stage all changes" is false.',
      'Git push has invalid authorEmail "me@localhost".',
    ],
  ],
  [
    'GITHUB_PAGES_DEPLOY',
    { targetBranch: 'a\\b' },
    ['GitHub Pages has an invalid targetBranch "a\\b".'],
  ],
  [
    'GIT_INSPECT',
    { operation: 'BLAME', maxEntries: '-1' },
    [
      'Inspect Repository requires a repository-relative path for blame.',
      'Inspect Repository requires maxEntries to be a positive whole number.',
    ],
  ],
  [
    'REPOSITORY_CLONE',
    { sourceMode: 'configured' },
    ['Repository uses configured sourceMode but has no repositories or repositoryUrl input.'],
  ],
  ['REPOSITORY_CLONE', { sourceMode: 'configured', repositories: [] }, []],

  [
    'MCP_TOOL',
    {
      serverId: 's',
      toolName: 't',
      arguments: '{{ results.x }}',
      headers: '[]',
      queryParameters: ['{{ results.x }}'],
    },
    [
      'Connector Tool requires dynamic query parameters to be a JSON object.',
      'Connector Tool requires dynamic headers to be a JSON object.',
    ],
  ],
  [
    'MCP_TOOL',
    { connectorId: 'c', toolName: 't', authentication: '{"type": "API-Key"}' },
    ['Connector Tool requires API-key authentication "in" to be "header" or "query".'],
  ],
  [
    'DATABASE_INSERT',
    { connectionId: 'c', table: 't', filters: '{{ a }} {{ b }}' },
    ['Database requires filters to be valid JSON.', 'Database requires column values.'],
  ],
  [
    'DATABASE_SQL',
    { schemaAction: 'create-table' },
    [
      'Database requires a data source.',
      'Database requires a new table name.',
      'Database requires portable table columns.',
    ],
  ],
  [
    'DATABASE_SQL',
    { connectionId: 'c', parameters: '{{ results.p[0] }}' },
    ['Database requires one SQL statement.'],
  ],
  [
    'SUB_WORKFLOW',
    {
      workflowId: 'w',
      workflowVersion: '{{ v }}',
      inputMapping: '{{ m }}',
      outputMapping: { 'a b': 1, ok: 1 },
    },
    [
      'Sub-workflow requires a pinned semantic workflow version.',
      'Sub-workflow requires inputMapping to be a JSON object.',
      'Sub-workflow has invalid parent output key "a b".',
    ],
  ],

  [
    'AGENT_ROUTER',
    {
      routes: 'plain\n: nameless\nkey:\nKEY: again',
      onFailure: 'fallback',
      fallbackRoute: 'other',
    },
    [
      'Router has a route missing a colon separator: "plain". Format: "key: description"',
      'Router has invalid route key "". Use 1-64 letters, numbers, underscores, or hyphens, starting with a letter.',
      'Router route "key" requires a description.',
      'Router has duplicate route keys.',
      'Router fallback route "other" is not one of its configured route keys.',
    ],
  ],
  [
    'AGENT_ROUTER',
    { routes: ' ', onFailure: 'stop' },
    ['Router requires at least one route (format: "key: description", one per line).'],
  ],
  ['AGENT_ROUTER', { routes: 'Help: all', onFailure: 'fallback', fallbackRoute: 'help' }, []],
  ['SWARM_ORCHESTRATION', { agents: 'A: do | model: x\nB: check' }, []],
  [
    'SWARM_ORCHESTRATION',
    { agents: lines(13, (n) => `A${n}: x`) },
    ['Swarm supports at most 12 agents.'],
  ],
  [
    'SWARM_ORCHESTRATION',
    { agents: 'A | model: x\na: x\nA:', approvalMode: 'between-agents', maxConcurrency: 7 },
    [
      'Swarm has an agent missing a colon separator: "A | model: x". Format: "Name: instructions"',
      'Swarm agent "A" requires instructions.',
      'Swarm has duplicate agent names.',
      'Swarm cannot use between-agents approval in parallel mode. Choose sequential mode or before-final approval.',
      'Swarm has invalid maxConcurrency "7". Provide a number between 1 and 6.',
    ],
  ],
  [
    'SWARM_ORCHESTRATION',
    { agents: '[{"role": "A"}]', mode: 'sequential', approvalMode: 'between-agents' },
    ['Swarm requires between 2 and 12 agents.', 'Swarm agent "A" requires instructions.'],
  ],
  [
    'SWARM_ORCHESTRATION',
    { agents: '[{"name": "A", "prompt": "x"}, 5]' },
    ['Swarm agent 2 must be an object.'],
  ],

  [
    'HUMAN_APPROVAL',
    { timeoutMinutes: 30, escalationMinutes: 45 },
    ['Human approval must escalate before its timeout.'],
  ],
  ['HUMAN_APPROVAL', { escalationMinutes: 0.5 }, []],
  [
    'HUMAN_APPROVAL',
    { escalationMinutes: 0 },
    ['Human approval has invalid escalationMinutes "0". Provide a number between 1 and 1440.'],
  ],

  ['DATA_MAPPING', {}, []],
  [
    'DATA_MAPPING',
    { mappings: '[]' },
    ['Data mapping requires mappings as an object or an array of { key, value } pairs.'],
  ],
  [
    'DATA_MAPPING',
    {
      mappings: [{ key: 'a' }, { key: 'a ' }, { key: 'results.b', type: 'date' }],
      sourceSchema: '',
    },
    [
      'Data mapping has invalid result key "results.b".',
      'Data mapping has duplicate result keys.',
      'Data mapping has an invalid target type for "results.b".',
      'Data mapping has an invalid or oversized source schema.',
    ],
  ],
  [
    'DATA_MAPPING',
    { mappings: Object.fromEntries(Array.from({ length: 501 }, (_, n) => [`k${n}`, ''])) },
    ['Data mapping supports at most 500 target rules.'],
  ],

  ['TEMPLATE_RENDER', { template: '' }, []],
  ['TEMPLATE_RENDER', { templates: [] }, ['Render Template requires at least one template tab.']],
  [
    'TEMPLATE_RENDER',
    {
      templates: [
        { template: 'x', outputKey: 'Report' },
        { templateId: 't', outputKey: 'report', format: 'PDF' },
        { format: 'rtf', outputKey: 'results.x' },
      ],
    },
    [
      'Render Template has duplicate result key "report".',
      'Render Template template 3 requires a saved template or inline content.',
      'Render Template template 3 has an unsupported format.',
      'Render Template template 3 has invalid result key "results.x".',
    ],
  ],
  [
    'TEMPLATE_RENDER',
    { templates: Array.from({ length: 21 }, () => ({ template: 'x' })) },
    ['Render Template supports at most 20 templates.'],
  ],

  ['RAG_GENERATE', { question: 'q', context: 'c', topK: '30' }, []],
  ['RAG_GENERATE', {}, ['RAG Answer: A question is required.']],
  [
    'KNOWLEDGE_CLEANUP',
    { source: 'any' },
    [
      'Clean Knowledge: Choose what to remove: specific knowledge items, tags, a source type, or an age limit.',
    ],
  ],
  [
    'DESKTOP_ACTION',
    {},
    [
      'Legacy Desktop Action is no longer supported. Delete it and use a Connector, HTTP, MCP, Email Send, or another supported step.',
    ],
  ],
])('%s, case %#', (type, inputs, expected) => expect(faults(type, inputs)).toEqual(expected));

// Result keys are reported by resultKeyIssues, not by the validators in the table, so this case
// cannot be a row above. It covers keys from two places at once: one among the inputs and one in
// the step's outputs settings.
test('a configured result key must be clean already', () => {
  // Three keys are set, and two of them must be reported: 'results.x' carries the prefix that a
  // key may not have, and 7 is a number instead of text. The padded outputKey ' total ' adds no
  // entry to the expected list. The last argument sets parts of the step outside its inputs, which
  // is how resultKey gets in.
  const step = sampleStep(
    'S',
    'VARIABLE_SET',
    { outputKey: ' total ', key: 'results.x' },
    {
      outputs: { resultKey: 7 },
    },
  );
  // Only the part before ' is invalid.' is compared, so the advice that follows may be reworded
  // without touching this test. A message without that phrase stays whole and fails the
  // comparison. The list is exact: a third issue, or the same two in the other order, would fail
  // as well.
  expect(resultKeyIssues(step).map(({ message }) => message.split(' is invalid.')[0])).toEqual([
    'Step "S" key "results.x"',
    'Step "S" resultKey "7"',
  ]);
});
