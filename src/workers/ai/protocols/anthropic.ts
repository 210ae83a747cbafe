/*
 * Describes Anthropic's messages protocol as two sets of rules, one for chats and one for finding
 * and testing models, and hands both to `standardProtocol`. A chat request is made from turns,
 * with the system text apart and images as base64 blocks. Whole replies and stream events are read
 * into the same fields: text, usage and end.
 */
import type { AiContentPart } from '#shared/ai/chat';

import { textAt, blockTextsAt, tokensAt } from '../answer-values';
import {
  ANSWER_TOKENS,
  pointsOf,
  QUESTION_MESSAGES,
  type ModelRules,
  type Points,
} from '../connection-test/model-rules';
import { readDataUrl } from '../images';
import { joinUrl } from '../transport';
import { toTurns } from '../turns';
import { listedModels } from './openai-compatible';
import { standardProtocol, type AnswerEnd, type ChatRules } from './standard-protocol';

/**
 * Goes with the chat, the model list and the test question alike; for the list it replaces any
 * headers of the shared rules.
 */
const HEADERS = { 'anthropic-version': '2023-06-01' };

const MAX_TOKENS = 4096;

/** Why a model stopped. All other reasons mean a good end. */
const ENDS = new Map<string, AnswerEnd>([
  ['max_tokens', 'limit'],
  ['model_context_window_exceeded', 'limit'],
  ['refusal', 'refusal'],
]);

/**
 * No reason means that the end is not known yet, so the result is undefined. "max_tokens" gives
 * "limit", and "end_turn", which is not in the map, gives "complete".
 */
const endOf = (reason: string): AnswerEnd | undefined =>
  reason ? (ENDS.get(reason) ?? 'complete') : undefined;

const chat: ChatRules = {
  // `onChunk` decides whether a stream is asked for. Spreading undefined or an empty string adds
  // no key, so a chat without system text sends no `system` field.
  request: ({ provider, model, messages, onChunk }, room = MAX_TOKENS) => {
    const { system, turns } = toTurns(messages);
    return {
      url: joinUrl(provider.baseUrl, provider.chatPath, '/messages'),
      headers: HEADERS,
      body: {
        model,
        max_tokens: room,
        temperature: 0.2,
        ...(onChunk && { stream: true }),
        ...(system && { system }),
        messages: turns.map(({ role, parts }) => ({ role, content: parts.map(toContentBlock) })),
      },
      optional: ['temperature'],
    };
  },
  moreRoom: 32_000,
  readReply: (reply) => ({
    text: blockTextsAt(reply, 'content').join('\n'),
    usage: {
      inputTokens: tokensAt(reply, 'usage.input_tokens'),
      outputTokens: tokensAt(reply, 'usage.output_tokens'),
    },
    end: endOf(textAt(reply, 'stop_reason')),
  }),
  stream: 'sse',
  // The usage comes in two halves, input tokens at the start and output tokens near the end, so
  // one event alone does not give the full count.
  readEvent: (event) => {
    switch (textAt(event, 'type')) {
      case 'content_block_delta':
        return { text: textAt(event, 'delta.text') };
      case 'message_start':
        return { usage: { inputTokens: tokensAt(event, 'message.usage.input_tokens') } };
      case 'message_delta':
        return {
          usage: { outputTokens: tokensAt(event, 'usage.output_tokens') },
          end: endOf(textAt(event, 'delta.stop_reason')),
        };
      case 'message_stop':
        return { end: 'complete' };
      // Of a server that knows no streams.
      case 'message':
        // The whole reply came as one JSON object, so the reader for replies without streams takes
        // it.
        return chat.readReply(event);
      default:
        return {};
    }
  },
};

function toContentBlock(part: AiContentPart) {
  // Text parts already have the form that the protocol wants. An image URL is taken apart:
  // data:image/png;base64,aW1n gives the type image/png and the data aW1n.
  if (part.type === 'text') return part;
  const { mimeType, data } = readDataUrl(part.image_url.url);
  return { type: 'image', source: { type: 'base64', media_type: mimeType, data } };
}

/**
 * The patterns are not anchored, and one name can fit several: "claude-3-5-sonnet-latest" fits the
 * first, second and fourth.
 */
const POINTS: Points = [
  [120, /latest/],
  [80, /opus|sonnet/],
  [40, /haiku/],
  [30, /3-5|3\.5|3-7|3\.7|4/],
  [-10, /preview|beta/],
];

const models: ModelRules = {
  list: (provider) => ({ ...listedModels.list(provider), headers: HEADERS }),
  readList: listedModels.readList,
  withoutList: 'chosen-model',
  // Both conditions must hold, so a name without "claude" is left out even if it can chat.
  isChatModel: (name) =>
    name.includes('claude') && !/embed|image|vision-only|audio|tts|speech|moderation/.test(name),
  score: (name) => pointsOf(name, POINTS),
  question: ({ baseUrl, chatPath }, model) => ({
    url: joinUrl(baseUrl, chatPath, '/messages'),
    headers: HEADERS,
    body: { model, max_tokens: ANSWER_TOKENS, temperature: 0, messages: QUESTION_MESSAGES },
    optional: ['temperature'],
  }),
  noneCallable: 'No callable Anthropic model found',
};

export const anthropic = standardProtocol({ chat, models });
