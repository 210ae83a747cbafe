/*
 * Runs pickPrimaryReply over a table of results and expected replies, with `aiResult` and
 * `aiResult2` given as the keys that AI steps wrote, in that order.
 */
import { expect, test } from 'vitest';

import type { JsonRecord } from '#shared/workflow/json-value';

import { pickPrimaryReply } from './primary-reply';

/**
 * Its 28 characters hold 4 blanks, about 0.14 for each, so it counts as prose: that takes 20
 * characters and more than 0.04.
 */
const sentence = 'All three invoices are paid.';

test.each<[results: JsonRecord, reply: string | null]>([
  [{ summary: ' ok ', answer: 'x' }, 'ok'],
  [{ other: sentence, summary: 'Short' }, 'Short'],
  [{ note: sentence, reportPath: sentence, __each_item: sentence, picture: 'data:x' }, null],
  [{ data: `{ "a": "${'long text '.repeat(30)}" }`, text: sentence }, sentence],
  [{ id: 'abc', longer: 'abcdef' }, 'abcdef'],
  [{ first: 'same', second: 'size' }, 'same'],
  [{ aiResult: 'The notes of the meeting', aiResult2: sentence }, sentence],
  [{ aiResult: sentence, aiResult2: '{ "a": "some data in JSON" }' }, sentence],
  [{ answer: 'Yes', aiResult: sentence }, 'Yes'],
  [
    { aiResult: sentence, mail: `<p>${sentence}</p>`, letter: `# Bills\n${sentence}` },
    `# Bills\n${sentence}`,
  ],
  [{ aiResult: `Hello. ${sentence}`, aiResult2: sentence }, sentence],
])('%j', (results, reply) =>
  expect(pickPrimaryReply(results, ['aiResult', 'aiResult2'])).toBe(reply),
);
