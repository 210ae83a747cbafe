/*
 * Checks what a run shows of its steps and leaves for later ones: redacted texts, result keys, the
 * marks of skipped outputs and short previews of configurations. The samples sit at the edges,
 * such as overlapping secrets, texts beyond the preview's length and results too large to read in
 * full.
 */
import { expect, it, vi } from 'vitest';

import { sampleStep } from '#shared/workflow/samples';

import { compactConfig, previewRenderedInput } from './configuration-preview';
import { markSkippedOutputs, stepResultKey } from './result-keys';
import { redactSecretsFromLog } from './secret-redaction';
import { sampleContext } from './step-context.fixture';

it('hides secrets, a longer one before the one that it begins with', () => {
  // Replacing `tok_1` first would leave `[redacted]234`. The three-letter secret stays readable,
  // and the empty one matches nothing.
  const secrets = { short: 'abc', key: 'tok_1', longKey: 'tok_1234', empty: '' };
  expect(redactSecretsFromLog('abc tok_1234 tok_1', secrets)).toBe('abc [redacted] [redacted]');
});

it('hides secrets also in JSON and in a preview that is cut', () => {
  // The quotes and the line break are escaped in JSON, and once more when that JSON is nested, so
  // the raw secret no longer occurs there. Its length exceeds the preview's, so hiding must come
  // before cutting, or a piece would remain.
  const secrets = { KEY: `-----BEGIN "KEY"-----\n${'x'.repeat(200)}` };
  expect(redactSecretsFromLog(JSON.stringify({ key: secrets.KEY }), secrets)).toBe(
    '{"key":"[redacted]"}',
  );
  const body = JSON.stringify({ key: secrets.KEY });
  expect(redactSecretsFromLog(JSON.stringify({ body }), secrets)).toBe(
    JSON.stringify({ body: '{"key":"[redacted]"}' }),
  );
  const run = sampleContext({}, { secretsCache: secrets });
  expect(previewRenderedInput('Bearer {{ secrets.KEY }}', run)).toBe('Bearer [redacted]');
});

it('takes the result key of a step from its outputs', () => {
  const keyOf = (resultKey: unknown) =>
    stepResultKey(sampleStep('a', 'AI_TRANSFORM', {}, { outputs: { resultKey } }), 'fallback');
  expect([' results.summary', 5, '123', undefined].map(keyOf)).toEqual([
    'summary',
    'fallback',
    'fallback',
    'fallback',
  ]);
});

it('publishes nothing for a skipped step, but keeps what is there', () => {
  const run = sampleContext({ toString: 1, agenticSummary: 'kept' });
  markSkippedOutputs(sampleStep('a', 'AGENTIC_CODING'), run);
  // A delay has no result keys, so it adds no log line. `totalEdits` accumulates and therefore
  // starts at 0 instead of null.
  markSkippedOutputs(sampleStep('b', 'DELAY'), run);
  expect(run.bag.results).toMatchObject({ agenticSummary: 'kept', totalEdits: 0 });
  expect(run.lines).toEqual([
    'info: Marked skipped output(s): results.agenticSummary, results.totalEdits.',
  ]);
});

it('reads no more of a large result than it shows', () => {
  // The getter counts how many rows are read; serializing the whole result would call it 50,000
  // times.
  const read = vi.fn<() => number>(() => 1);
  const rows = Array.from({ length: 50_000 }, (_, id) => ({
    id,
    get cost() {
      return read();
    },
  }));
  const preview = previewRenderedInput('{{ results.rows }}', sampleContext({ rows }));
  expect(preview).toMatch(/^\[\{"id":0,"cost":1\},\{"id":1,.+…$/);
  expect(read.mock.calls.length).toBeLessThan(15_000);
});

it('describes a configuration on one line', () => {
  const run = sampleContext({ text: 'a\n b'.padEnd(300, 'x') });
  const preview = previewRenderedInput('{{ results.text }}', run);
  expect(preview).toMatch(/^a bx+…$/);
  // The 180 characters include the closing ellipsis.
  expect(preview).toHaveLength(180);
  // A helper call is shown as written, not rendered.
  expect(previewRenderedInput('{{ jsonFormat results.text }}', run)).toBe(
    '{{ jsonFormat results.text }}',
  );
  // Inside a list, null leaves an empty place between the commas.
  expect(
    [null, '', [1, null, 2], { a: 1 }].map((value) => previewRenderedInput(value, run)),
  ).toEqual(['', '', '[1, , 2]', '{"a":1}']);
  expect(compactConfig({ model: 'm1', retries: 3, body: '' })).toBe(
    'model=m1, retries=3, body=not set',
  );
});
