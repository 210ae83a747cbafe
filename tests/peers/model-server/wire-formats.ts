/*
 * Translates between the chat formats of four kinds of provider and one common shape. Each format
 * reads a request body into a ChatRequest, and builds the answer either whole with reply or as a
 * stream: opening where there is one, then the pieces, then closing. These methods return plain
 * values; frame turns a streamed one into the text that is sent. The formats keep no state, so the
 * caller must keep the order of the events.
 */
import type { ProviderApiProtocol } from '#shared/providers';

/**
 * As the key type of wireFormats, it makes the compiler ask for a format as soon as the shared
 * type gains another protocol.
 */
export type ServedProtocol = Exclude<ProviderApiProtocol, 'CUSTOM_JSON'>;

export interface Message {
  readonly role: string;
  readonly text: string;
  /** How many images came with it. */
  readonly images: number;
}

export interface Usage {
  readonly input: number;
  readonly output: number;
}

export interface ChatRequest {
  readonly model: string;
  readonly messages: readonly Message[];
  readonly streamed: boolean;
}

/** Why a model stopped: it was done, its answer was too long, or it would not answer. */
export type StopReason = 'stop' | 'limit' | 'refusal';

/** How one kind of provider takes a chat and answers it. An event is one JSON value of a stream. */
export interface WireFormat {
  readonly streamType: 'text/event-stream' | 'application/x-ndjson';
  /**
   * The URL is needed because Gemini names the model and the method in the path, not in the body.
   */
  readChat(body: unknown, url: URL): ChatRequest;
  /**
   * With null for the usage, the formats leave the token counts out instead of sending zeros.
   */
  reply(text: string, usage: Usage | null, model: string, reason: StopReason): unknown;
  /**
   * Only Anthropic has events before the first piece, so a caller must allow for its absence.
   */
  opening?(usage: Usage | null): readonly unknown[];
  piece(text: string): unknown;
  closing(usage: Usage | null, reason: StopReason): readonly unknown[];
  /** The same inside a stream and as the body of a refusal. */
  error(message: string, code: string | number): unknown;
}

type Content = string | readonly { readonly type?: string; readonly text?: string }[];

function messageOf({ role, content }: { role: string; content: Content }): Message {
  if (typeof content === 'string') return { role, text: content, images: 0 };
  // A part without text yields an empty list and vanishes, while an empty string stays.
  const texts = content.flatMap(({ text }) => text ?? []);
  // Every part without text counts as an image: two texts and one picture are three parts, so 3 -
  // 2 = 1.
  return { role, text: texts.join('\n'), images: content.length - texts.length };
}

const ollama: WireFormat = {
  streamType: 'application/x-ndjson',
  readChat(body) {
    // Object() lets a null body be taken apart without an error, but a body without messages still
    // throws at the map below.
    const { model, messages, stream }: OllamaChat = Object(body);
    return {
      model,
      streamed: stream !== false,
      messages: messages.map(({ role, content, images = [] }) => ({
        role,
        text: content,
        images: images.length,
      })),
    };
  },
  // A whole reply is a turn and an end in one object, which is why both halves are shared with
  // piece and closing.
  reply: (text, usage, model, reason) => ({
    model,
    ...ollamaTurn(text),
    ...ollamaEnd(usage, reason),
  }),
  piece: (text) => ({ ...ollamaTurn(text), done: false }),
  closing: (usage, reason) => [{ ...ollamaTurn(''), ...ollamaEnd(usage, reason) }],
  error: (error) => ({ error }),
};

interface OllamaChat {
  readonly model: string;
  readonly messages: readonly {
    readonly role: string;
    readonly content: string;
    readonly images?: readonly string[];
  }[];
  readonly stream?: boolean;
}

const ollamaTurn = (content: string) => ({ message: { role: 'assistant', content } });

/** It knows no refusal. */
function ollamaEnd(usage: Usage | null, reason: StopReason) {
  // Spreading null adds nothing, so the counts are simply absent without usage.
  return {
    done: true,
    done_reason: reason === 'limit' ? 'length' : 'stop',
    ...(usage && { prompt_eval_count: usage.input, eval_count: usage.output }),
  };
}

const openAi: WireFormat = {
  streamType: 'text/event-stream',
  readChat(body) {
    const { model, messages, stream = false }: OpenAiChat = Object(body);
    return { model, streamed: stream, messages: messages.map(messageOf) };
  },
  reply: (content, usage, model, reason) => ({
    object: 'chat.completion',
    model,
    choices: [
      {
        index: 0,
        message: { role: 'assistant', content },
        finish_reason: OPENAI_REASONS[reason],
      },
    ],
    ...openAiUsage(usage),
  }),
  piece: (content) => ({
    object: 'chat.completion.chunk',
    choices: [{ index: 0, delta: { content }, finish_reason: null }],
  }),
  // The reason comes first, then the usage in an event of its own with no choices, and the marker
  // last. The marker is a bare string, which frame sends without quotes.
  closing: (usage, reason) => [
    { choices: [{ index: 0, delta: {}, finish_reason: OPENAI_REASONS[reason] }] },
    ...(usage ? [{ choices: [], ...openAiUsage(usage) }] : []),
    '[DONE]',
  ],
  error: (message, code) => ({ error: { message, type: 'server_error', param: null, code } }),
};

const OPENAI_REASONS = { stop: 'stop', limit: 'length', refusal: 'content_filter' } as const;

interface OpenAiChat {
  readonly model: string;
  readonly messages: readonly { readonly role: string; readonly content: Content }[];
  readonly stream?: boolean;
}

/**
 * Returns null without usage, which the callers can spread without effect.
 */
function openAiUsage(usage: Usage | null) {
  return usage && { usage: { prompt_tokens: usage.input, completion_tokens: usage.output } };
}

const anthropic: WireFormat = {
  streamType: 'text/event-stream',
  readChat(body) {
    const { model, system, messages, stream = false }: AnthropicChat = Object(body);
    // Anthropic sends the system prompt beside the messages. Put first, it stands where the trial
    // model looks for its instructions in any format.
    const first = system ? [{ role: 'system', content: system }] : [];
    return { model, streamed: stream, messages: [...first, ...messages].map(messageOf) };
  },
  reply: (text, usage, model, reason) => ({
    type: 'message',
    role: 'assistant',
    model,
    content: [{ type: 'text', text }],
    stop_reason: ANTHROPIC_REASONS[reason],
    ...(usage && { usage: { input_tokens: usage.input, output_tokens: usage.output } }),
  }),
  // The input count is known at the start; the output count of 1 is provisional, and the final one
  // follows in message_delta.
  opening: (usage) => [
    {
      type: 'message_start',
      message: usage ? { usage: { input_tokens: usage.input, output_tokens: 1 } } : {},
    },
    { type: 'content_block_start', index: 0, content_block: { type: 'text', text: '' } },
    { type: 'ping' },
  ],
  piece: (text) => ({
    type: 'content_block_delta',
    index: 0,
    delta: { type: 'text_delta', text },
  }),
  // The block opened by opening under index 0 has to be closed before the message ends.
  closing: (usage, reason) => [
    { type: 'content_block_stop', index: 0 },
    {
      type: 'message_delta',
      delta: { stop_reason: ANTHROPIC_REASONS[reason] },
      ...(usage && { usage: { output_tokens: usage.output } }),
    },
    { type: 'message_stop' },
  ],
  error: (message, code) => ({ type: 'error', error: { type: String(code), message } }),
};

const ANTHROPIC_REASONS = { stop: 'end_turn', limit: 'max_tokens', refusal: 'refusal' } as const;

interface AnthropicChat extends OpenAiChat {
  readonly system?: string;
}

const gemini: WireFormat = {
  streamType: 'text/event-stream',
  readChat(body, { pathname }) {
    const { systemInstruction, contents }: GeminiChat = Object(body);
    // '/v1beta/models/some-model:generateContent' gives 'some-model' and 'generateContent'. A path
    // that does not fit gives an empty model and no streaming.
    const [, model = '', method] = /\/models\/([^/:]+):(\w+)$/.exec(pathname) ?? [];
    const turns = [
      ...(systemInstruction ? [{ role: 'system', ...systemInstruction }] : []),
      ...contents,
    ];
    // The name is decoded because a slash in it can only arrive encoded: 'a%2Fb' becomes 'a/b'.
    return {
      model: decodeURIComponent(model),
      streamed: method === 'streamGenerateContent',
      messages: turns.map(({ role, parts }) => messageOf({ role, content: parts })),
    };
  },
  reply: (text, usage, _model, reason) => ({
    candidates: [
      { content: { role: 'model', parts: [{ text }] }, finishReason: GEMINI_REASONS[reason] },
    ],
    ...geminiUsage(usage),
  }),
  piece: (text) => ({ candidates: [{ content: { role: 'model', parts: [{ text }] } }] }),
  // No end marker follows: the event with the finish reason is the last, and carries the usage
  // too.
  closing: (usage, reason) => [
    { candidates: [{ finishReason: GEMINI_REASONS[reason] }], ...geminiUsage(usage) },
  ],
  error: (message, code) => ({ error: { code, message, status: 'UNAVAILABLE' } }),
};

const GEMINI_REASONS = { stop: 'STOP', limit: 'MAX_TOKENS', refusal: 'SAFETY' } as const;

interface GeminiChat {
  readonly systemInstruction?: { readonly parts: readonly { readonly text?: string }[] };
  readonly contents: readonly {
    readonly role: string;
    readonly parts: readonly { readonly text?: string }[];
  }[];
}

function geminiUsage(usage: Usage | null) {
  return (
    usage && {
      usageMetadata: { promptTokenCount: usage.input, candidatesTokenCount: usage.output },
    }
  );
}

export const wireFormats: Readonly<Record<ServedProtocol, WireFormat>> = {
  OLLAMA_NATIVE: ollama,
  OPENAI_COMPATIBLE: openAi,
  ANTHROPIC: anthropic,
  GEMINI: gemini,
};

/** One event as it goes over the wire. */
export function frame(event: unknown, { streamType }: WireFormat): string {
  // A string goes out as it is, since JSON.stringify would put '[DONE]' in quotes.
  const text = typeof event === 'string' ? event : JSON.stringify(event);
  if (streamType === 'application/x-ndjson') return `${text}\n`;
  // Of the streamed events only Anthropic's have a type at the top, and it becomes the event name:
  // { type: 'ping' } gives 'event: ping', then its data line. JSON.stringify leaves no raw line
  // breaks, so one data line is enough, and the blank line ends the event.
  const { type }: { type?: string } = Object(event);
  return `${type ? `event: ${type}\n` : ''}data: ${text}\n\n`;
}
