/*
 * Pins down the numbers by which contexts and conversations shrink to what a model takes. The
 * first cases follow a model name to its window, to the tokens left for input and to characters;
 * the later ones cut single texts, the parts of a message and whole conversations. The expected
 * lengths follow from constants in `token-budget.ts`, so a change to a share or to the marker has
 * to be worked through here too.
 */
import { expect, it } from 'vitest';

import type { AiChatMessage } from '#shared/ai/chat';
import { defaultProtocol } from '#shared/ai/provider-defaults';

import {
  estimateTokens,
  fitChatMessagesToTokenBudget,
  fitContextToModelWindow,
  inputTokensOf,
  providerContextWindowTokens,
  truncateContent,
  truncateText,
} from './token-budget';

const MARKER = '\n…[older context trimmed by Orvane]\n';

// For mistral-large the window is 32,000 tokens. A fifth of it, 6400, stays free for the answer,
// which leaves 25,600 tokens or 102,400 characters. For larger windows the free part stops at
// 8192.
it.each([
  ['OPENAI', 'gpt-4o', 119_808, 479_232],
  ['ANTHROPIC', 'claude-3-5-sonnet-latest', 191_808, 767_232],
  ['MISTRAL', 'mistral-large-latest', 25_600, 102_400],
  ['OLLAMA', 'llama3.1', 26_215, 104_860],
  ['GROQ', 'llama3', 6400, 25_600],
  ['GROQ', 'llama-3.3-70b', 119_808, 479_232],
  ['GEMINI', 'gemini-2.5-flash', 991_808, 3_967_232],
  ['CUSTOM', null, 119_808, 479_232],
] as const)('%s %s takes %i tokens of chat', (providerName, model, tokens, characters) => {
  const provider = { providerName, apiProtocol: defaultProtocol(providerName), model };
  expect(inputTokensOf(providerContextWindowTokens(provider))).toBe(tokens);
  // The text is longer than the largest room, 3,967,232 characters, so that every case really
  // cuts.
  expect(fitContextToModelWindow('x'.repeat(4_000_000), provider)).toHaveLength(characters);
});

// The name alone would give 128,000 tokens; the protocol brings in the local limit, although the
// provider is CUSTOM.
it('knows a local runtime by what it speaks', () => {
  const model = {
    providerName: 'CUSTOM',
    apiProtocol: 'OLLAMA_NATIVE',
    model: 'llama3.1',
  } as const;
  expect(providerContextWindowTokens(model)).toBe(32_768);
});

it('cuts the middle out of a text, and leaves no half character', () => {
  const text = 'a'.repeat(500) + 'z'.repeat(500);
  expect(truncateText(text, 1000)).toBe(text);
  // The marker takes 36 of the 256 characters. Of the other 220 the head gets 65%, 143, and the
  // tail 77.
  expect(truncateText(text, 256)).toBe('a'.repeat(143) + MARKER + 'z'.repeat(77));
  expect(truncateText(text, 64)).toBe('a'.repeat(64));
  // Each emoji is two UTF-16 units, so a cut at three splits the second, and its lone half becomes
  // U+FFFD.
  expect(truncateText('🙂🙂', 3)).toBe('🙂\ufffd');
});

it('shares the room among the texts of a message, and keeps its images', () => {
  const image = { type: 'image_url', image_url: { url: 'data:image/png;base64,AAAA' } } as const;
  const text = { type: 'text', text: 'x'.repeat(900) } as const;
  const third = { type: 'text', text: truncateText(text.text, 300) };
  // Only the three texts count: 900 / 3 = 300 characters each.
  expect(truncateContent([text, image, text, text], 900)).toEqual([third, image, third, third]);
});

const say = (role: AiChatMessage['role'], length: number): AiChatMessage => ({
  role,
  content: role[0]!.repeat(length),
});

it('drops the oldest turns first, and only as many as it must', () => {
  const messages = [say('user', 900), say('system', 900), say('assistant', 900), say('user', 900)];
  const whole = estimateTokens(messages);
  expect(fitChatMessagesToTokenBudget(messages, whole)).toEqual(messages);
  expect(fitChatMessagesToTokenBudget(messages, whole - 1)).toEqual(messages.slice(1));
  // The whole is 931 tokens, so the budget is 474. Without the first and third messages 466
  // remain, which fits, and nothing is cut.
  expect(fitChatMessagesToTokenBudget(messages, whole / 2 + 9)).toEqual([messages[1], messages[3]]);
  expect(fitChatMessagesToTokenBudget([], 100)).toEqual([]);
});

it('cuts what the system says and the question when even they are too long', () => {
  // The short user turn goes, being neither from the system nor the newest. Of the 928 characters
  // left, the newest message gets 60%, 556, and the two system messages share 30%, 139 each.
  const messages = [say('system', 9000), say('user', 50), say('system', 9000), say('user', 9000)];
  const fitted = fitChatMessagesToTokenBudget(messages, 100);
  // 256 tokens are the least, 1024 characters, less 32 for each of three messages.
  expect(fitted.map(({ role, content }) => [role, content.length])).toEqual([
    ['system', 139],
    ['system', 139],
    ['user', 556],
  ]);
});
