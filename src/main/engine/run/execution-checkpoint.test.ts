/*
 * Checks that a run's data survives being written as checkpoint text and read back. The tests send
 * a bag through serializeBag, then look at the raw JSON, at what parseExecutionState restores, or
 * at both. They cover what is left out, which texts are refused, and how repeated or already known
 * data is kept from being written again.
 */
import { expect, test } from 'vitest';

import type { JsonRecord } from '#shared/workflow/json-value';

import { sampleContext } from '../../step-kit/step-context.fixture';
import { parseExecutionState, serializeBag } from './execution-checkpoint';

const write = (results: JsonRecord) =>
  serializeBag(sampleContext(results, { secretsCache: { pass: 'hunter2' } }).bag, {
    resumeAttempt: 2,
  });

test('a checkpoint keeps the data of a run, and neither secrets nor what is no data', () => {
  const circular: JsonRecord = {};
  // JSON.stringify throws on the cycle, so the entry is dropped while the rest is still written;
  // `nothing` vanishes because undefined has no JSON.
  circular.self = circular;
  const { bag } = sampleContext({ a: [1, null], circular, nothing: undefined });
  const text = serializeBag({ ...bag, pdfText: 'Text' }, { resumeAttempt: 2 });
  expect(JSON.parse(text)).toEqual({
    resumeAttempt: 2,
    pdfText: 'Text',
    results: { a: [1, null] },
  });
  expect(write({})).not.toContain('hunter2');
});

// The last two parse as JSON but break the shape: results must be a record, and an attempt counts
// from 1.
test.each(['', '[]', '{', 'null', '{"results":[]}', '{"results":{},"resumeAttempt":0}'])(
  '%j is no checkpoint',
  (text) => expect(parseExecutionState(text)).toBeNull(),
);

test('rounds of loops come back with what they share, which is written once', () => {
  const rows = Array.from({ length: 50 }, (_, id) => ({ id, name: `Row number ${id}` }));
  const early = 'An answer that a later step replaces. '.repeat(100);
  const rounds = rows.map((row) => {
    const round: JsonRecord = { rows, early, count: row.id };
    // A loop in the loop: its rounds also share what only this round has.
    round.inner = [1, 2].map((n) => ({ rows, early, count: round.count, n }));
    return round;
  });
  // The rounds still hold the long text while the top-level `early` has moved on, so they cannot
  // borrow it from there.
  const results = { rounds, rows, early: 'Another', single: [{ rows, only: true }] };

  const text = write(results);
  // Written out in full, `rows` would appear 152 times: in 50 rounds, 100 inner rounds, `single`
  // and the results themselves.
  expect(text.length).toBeLessThan(10 * JSON.stringify(rows).length);
  const restored = parseExecutionState(text)?.results;
  expect(restored).toEqual(results);
  expect(restored?.rounds).toHaveProperty([3, 'rows'], restored?.rows);
});

test('a round writes only what differs from the data that it began with', () => {
  const results = { big: ['x'.repeat(1000)], n: 1 };
  const known = {
    ...sampleContext(results).bag,
    pdfText: 'A long text',
    buildResult: { ok: false },
  };
  // The spread keeps the same `big` array, and serializeBag compares by identity, so `big` is
  // skipped. A rebuilt equal array would be written again.
  const changed = { ...results, n: 2, more: 3 };
  const text = serializeBag({ ...known, buildResult: { ok: true }, results: changed }, { known });
  expect(JSON.parse(text)).toEqual({ buildResult: { ok: true }, results: { n: 2, more: 3 } });
  // `big` is not in the text, so the reader must pass the same starting results to get it back.
  expect(parseExecutionState(text, results)?.results).toEqual(changed);
});
