import { AGENT_ACTION_JSON_SCHEMA } from '#shared/ai/agent-actions';
import type { AiChatMessage } from '#shared/ai/chat';

import { textAt, tokensAt } from '../answer-values';
import { partsOf } from '../images';
import { joinUrl } from '../transport';
import type { ChatProtocol } from './chat-protocol';

const KEEP_ALIVE = '30m';

/** The sizes of context that the runtime is asked for, so that it seldom loads a model anew. */
const CONTEXT_BUCKETS = [4096, 8192, 16_384, 32_768] as const;
const LARGEST_CONTEXT = 32_768;
const REPLY_TOKENS = 2048;
const CHARS_PER_TOKEN = 4;

export const ollamaProtocol: ChatProtocol = {
  request: ({ provider, model, messages, streamed, jsonMode, jsonSchema }) => ({
    url: joinUrl(provider.baseUrl, provider.chatPath, '/api/chat'),
    body: {
      model,
      messages: messages.map(toOllamaMessage),
      stream: streamed,
      keep_alive: KEEP_ALIVE,
      options: { num_ctx: contextFor(messages), ...(jsonMode && { temperature: 0 }) },
      ...(jsonMode && { format: jsonSchema ?? AGENT_ACTION_JSON_SCHEMA }),
    },
  }),
  readReply: (reply) => ({ text: textAt(reply, 'message.content'), usage: usageOf(reply) }),
  stream: 'ndjson',
  readEvent: (event) => {
    const usage = usageOf(event);
    const counted = usage.inputTokens !== null || usage.outputTokens !== null;
    return { text: textAt(event, 'message.content'), ...(counted && { usage }) };
  },
};

function usageOf(reply: unknown) {
  return {
    inputTokens: tokensAt(reply, 'prompt_eval_count'),
    outputTokens: tokensAt(reply, 'eval_count'),
  };
}

function toOllamaMessage(message: AiChatMessage) {
  const parts = partsOf(message);
  return {
    role: message.role,
    content: parts.flatMap((part) => (part.type === 'text' ? part.text : [])).join('\n\n'),
    images: parts.flatMap((part) =>
      part.type === 'image_url' ? (part.image_url.url.split(',', 2)[1] ?? []) : [],
    ),
  };
}

function contextFor(messages: readonly AiChatMessage[]): number {
  const texts = messages.flatMap(partsOf).map((part) => (part.type === 'text' ? part.text : ''));
  const chars = texts.reduce((sum, text) => sum + text.length, 0);
  const needed = Math.ceil(chars / CHARS_PER_TOKEN) + REPLY_TOKENS;
  return CONTEXT_BUCKETS.find((size) => size >= needed) ?? LARGEST_CONTEXT;
}
