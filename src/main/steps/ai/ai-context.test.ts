/*
 * Builds the context for a model from sample runs and compares its text and lengths. The tests
 * follow the path of the results: names and secrets are hidden first, then older or longer results
 * give way, and in the end whole sections are shortened to fit the tokens. The last test covers
 * the knowledge base, whose service is replaced by spies.
 */
import { afterEach, expect, it, vi } from 'vitest';

import { knowledgeService } from '../../knowledge/knowledge-service';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { buildAiContext, contextString, enforceBudget } from './ai-context';

afterEach(() => vi.restoreAllMocks());

it('tells a model what the run has done, without its secrets and its own notes', async () => {
  // `webhookUrl` is hidden because of its name alone, and `__done` is left out as a note of the
  // engine.
  const results = { analysis: 'Short', webhookUrl: 'https://x.test/key', __done: ['1'] };
  const text = await contextString(sampleContext(results));
  expect(text).toContain('# Previous Results\nanalysis: "Short"\nwebhookUrl: [redacted]\n\n');
  expect(text).toContain('# Task Summary\nNo tasks generated yet.');
  expect(text).not.toContain('# Knowledge Base');
});

it('sends no secret along with the results, in whatever form it stands there', async () => {
  // The same secret stands here percent-encoded and at the end of a long text, where it fills
  // characters 492 to 500 of the JSON, right at the length of a short result. The cookies are no
  // known secrets and must be recognised by their header.
  const results = {
    address: `https://a.test/?q=${encodeURIComponent('p@ss/word')}`,
    headers: { 'set-cookie': ['sid=1a2b3c; Path=/', 'other=4d5e6f'] },
    cut: `${'x'.repeat(490)}p@ss/word`,
  };
  const text = await contextString(sampleContext(results, { secretsCache: { key: 'p@ss/word' } }));
  expect(text).not.toMatch(/p@|p%40|1a2b3c|4d5e6f/);
});

it('shows the latest 50 results', async () => {
  const results = Object.fromEntries(Array.from({ length: 51 }, (_, index) => [`r${index}`, 1]));
  const { previousResults } = await buildAiContext(sampleContext(results));
  const lines = previousResults.split('\n');
  expect(lines.slice(0, 2)).toEqual([
    '… 1 earlier result(s) omitted (showing the 50 most recent)',
    'r1: 1',
  ]);
});

it('shows long results whole, the latest first, as long as there is room', async () => {
  // Each value is 19,002 characters with its quotes, or 501 when short. Four short ones leave
  // 57,996 of 60,000, and showing one whole costs 18,501 more. That works for d, c and b, but the
  // 2,493 left are too few for a.
  const results = Object.fromEntries(
    ['a', 'b', 'c', 'd'].map((letter) => [letter, letter.repeat(19_000)]),
  );
  const { previousResults } = await buildAiContext(sampleContext(results));
  expect(previousResults.split('\n').map((line) => line.length)).toEqual([
    504, 19_005, 19_005, 19_005,
  ]);
});

it('shortens the least missed first, and only until it fits', async () => {
  const run = sampleContext({ note: 'x' });
  const all = await buildAiContext(run);
  // At four characters to a token, the logs take 5000, the prompt 2250 and the attachments 750.
  // Shortening the logs alone brings the sum under 4000, so the attachments stay whole.
  const long = { ...all, userPrompt: 'p'.repeat(9000), executionLogs: 'l'.repeat(20_000) };
  const fitted = enforceBudget({ ...long, attachments: 'a'.repeat(3000) }, 4000, run.log);
  expect(fitted.executionLogs).toHaveLength(
    2001 + '\n…[summarised: older context trimmed to fit token budget]'.length,
  );
  expect(fitted.attachments).toHaveLength(3000);
  expect(fitted.userPrompt).toHaveLength(9000);
});

it('asks the knowledge base again only after it changed', async () => {
  const ask = vi.spyOn(knowledgeService, 'contextFor').mockResolvedValue('### Guide');
  const run = sampleContext({}, { prompt: 'How do we name files?' });
  expect((await buildAiContext(run)).knowledgeBase).toBe('### Guide');
  await buildAiContext(run);
  expect(ask).toHaveBeenCalledTimes(1);
  // A new version makes the remembered answer stale, so the service is asked again. Its failure
  // gives an empty text and does not stop the build.
  vi.spyOn(knowledgeService, 'version', 'get').mockReturnValue(1);
  ask.mockRejectedValue(new Error('The index is broken'));
  expect((await buildAiContext(run)).knowledgeBase).toBe('');
});
