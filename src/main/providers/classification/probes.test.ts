/*
 * Checks the judging of probe answers and the reading of JSON out of loose text, without a model.
 * A full set of right answers is built for one fixed nonce, and each case replaces one of them and
 * names the checks that must then fail. The expected edits are read out of the probes' own
 * wording, so a question that asks for something other than what is judged makes these tests fail.
 */
import { expect, test } from 'vitest';

import { createProbes, judgeAnswers, parseJsonObject, type ProbeAnswer } from './probes';

const NONCE = '0123456789ab';

const answered = (value: ProbeAnswer['value'], latencyMs = 10): ProbeAnswer => ({
  value,
  latencyMs,
});
const failed = (latencyMs: number): ProbeAnswer => ({
  value: {},
  latencyMs,
  failure: new Error('Timed out.'),
});

/** What the questions ask for. */
function editsIn(question: 'edit' | 'rewordedEdit') {
  // The target stands in the last message. Since \w stops at a full stop, the one that ends the
  // sentence stays out of the content.
  const text = String(createProbes(NONCE)[question].messages.at(-1)?.content);
  const [path, content] = [/\S+\/probe-\w+\.\w+/.exec(text)?.[0], /QUALIFIED-\w+/.exec(text)?.[0]];
  return { action: 'write_file', path, content };
}

/**
 * The order mixes case and spaces on purpose, as the judge trims and lowercases each entry.
 */
const right = {
  status: answered({ status: 'ORVANE_OK', code: NONCE }),
  edit: answered(editsIn('edit')),
  rewordedEdit: answered(editsIn('rewordedEdit'), 20),
  correction: answered({ action: 'list_files', path: 'src' }),
  order: answered({ order: ['Survey', ' design', 'BUILD', 'inspect'] }),
};

// The number is how many checks come back. An edit that failed leaves 4 of 6, because tool_action
// and file_edit both need the two phrasings.
test.each([
  ['everything is right', {}, 6, []],
  [
    'a value is of another conversation',
    { status: answered({ status: 'ORVANE_OK', code: 'b' }) },
    6,
    ['context_retention'],
  ],
  [
    'there is one task too many',
    { order: answered({ order: ['survey', 'design', 'build', 'inspect', 'rest'] }) },
    6,
    ['multi_step_reasoning'],
  ],
  ['one edit takes too long', { rewordedEdit: failed(60_000) }, 4, []],
  ['one edit is turned away at once', { edit: failed(1) }, 4, []],
  ['the answer is no object', { correction: answered({}) }, 6, ['error_recovery']],
] as const)('when %s', (_, answers, count, failures) => {
  const checks = judgeAnswers(NONCE, { ...right, ...answers });
  expect(checks).toHaveLength(count);
  expect(checks.filter(({ passed }) => !passed).map(({ id }) => id)).toEqual(failures);
});

test('an edit is as slow as its slower phrasing', () => {
  const edits = judgeAnswers(NONCE, right).filter(({ id }) => /tool|edit/.test(id));
  expect(edits.map(({ latencyMs }) => latencyMs)).toEqual([20, 20]);
});

test.each([
  ['```json\n{"a":1}\n```', { a: 1 }],
  ['Here it is: {"a":{"b":2}} Good luck.', { a: { b: 2 } }],
  ['["a"]', {}],
  ['} {', {}],
  ['{"a":', {}],
  ['', {}],
])('%j holds %j', (text, value) => {
  expect(parseJsonObject(text)).toEqual(value);
});
