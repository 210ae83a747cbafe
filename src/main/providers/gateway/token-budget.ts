import type { AiChatMessage } from '#shared/ai/chat';
import { isLocalRuntime } from '#shared/ai/provider-defaults';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';

/** Tokens are never counted, only taken as so many characters. */
const CHARACTERS_PER_TOKEN = 4;
const MIN_BUDGET = 256;

/** What is kept free for the answer: a share of the window, up to a limit. */
const ANSWER_SHARE = 0.2;
const MAX_ANSWER_TOKENS = 8192;

/** How many tokens models take, by the first pattern that stands anywhere in the name. */
const CONTEXT_WINDOWS: readonly (readonly [name: RegExp, tokens: number])[] = [
  [/gemini-(?:1\.5|[23]\.)/, 1_000_000],
  [/claude-/, 200_000],
  [/gpt-4\.1|gpt-4o|gpt-5|o[134]-/, 128_000],
  [/deepseek/, 64_000],
  [/mistral|mixtral/, 32_000],
  [/llama-?3\.[123]/, 128_000],
  [/llama-?3(?!\d)/, 8000],
];
const DEFAULT_CONTEXT_WINDOW = 128_000;
/** Local runtimes load a model with no larger window. */
const MAX_LOCAL_CONTEXT_WINDOW = 32_768;

const TRIM_MARKER = '\n…[older context trimmed by Orvane]\n';
/** Shorter texts have no room for the marker. */
const MIN_MARKED_LENGTH = 80;
const HEAD_SHARE = 0.65;

const NEWEST_MESSAGE_SHARE = 0.6;
const SYSTEM_MESSAGES_SHARE = 0.3;
const MIN_MESSAGE_LENGTH = 64;
/** What a message takes beside its text. */
const MESSAGE_OVERHEAD = 32;

/** The tokens of a text, or of the JSON text of anything else. */
export function estimateTokens(payload: unknown): number {
  return tokensOf(typeof payload === 'string' ? payload.length : jsonLength(payload));
}

export function modelContextWindowTokens(model: string | null | undefined): number {
  const name = (model ?? '').toLowerCase();
  return CONTEXT_WINDOWS.find(([pattern]) => pattern.test(name))?.[1] ?? DEFAULT_CONTEXT_WINDOW;
}

type ChosenModel = Pick<ResolvedProvider, 'providerName' | 'apiProtocol' | 'model'>;

export function providerContextWindowTokens(provider: ChosenModel): number {
  const window = modelContextWindowTokens(provider.model);
  return isLocalRuntime(provider) ? Math.min(window, MAX_LOCAL_CONTEXT_WINDOW) : window;
}

/** What of a context window a request may fill. */
export function inputTokensOf(window: number): number {
  return window - Math.min(MAX_ANSWER_TOKENS, Math.floor(window * ANSWER_SHARE));
}

/**
 * The context as far as the model can take it, without its middle if it is too long. A local runtime
 * would leave out its beginning, where the user says what to do.
 */
export function fitContextToModelWindow(context: string, provider: ChosenModel): string {
  const room = inputTokensOf(providerContextWindowTokens(provider)) * CHARACTERS_PER_TOKEN;
  return truncateText(context, Math.max(room, MIN_BUDGET));
}

/**
 * The conversation within a budget: without its oldest turns, and if that is not enough, with every
 * message cut. What the system says and the newest message always stay.
 */
export function fitChatMessagesToTokenBudget(
  messages: readonly AiChatMessage[],
  maxInputTokens: number,
): AiChatMessage[] {
  const budget = Math.max(Math.floor(maxInputTokens), MIN_BUDGET);
  const lengths = messages.map(
    ({ role, content }) =>
      // With the comma or bracket before it, as a part of the list.
      1 + jsonLength({ role, content: contentText(content) }),
  );
  let length = 1 + lengths.reduce((sum, own) => sum + own, 0);

  const kept = messages.filter(({ role }, index) => {
    if (tokensOf(length) <= budget || role === 'system' || index === messages.length - 1) {
      return true;
    }
    length -= lengths[index] ?? 0;
    return false;
  });
  return tokensOf(length) <= budget ? kept : cutMessages(kept, budget);
}

function cutMessages(messages: readonly AiChatMessage[], budget: number): AiChatMessage[] {
  const total = Math.max(
    budget * CHARACTERS_PER_TOKEN - messages.length * MESSAGE_OVERHEAD,
    MIN_BUDGET,
  );
  const systemMessages = messages.filter(({ role }) => role === 'system').length;
  return messages.map((message, index) => {
    const share =
      index === messages.length - 1
        ? total * NEWEST_MESSAGE_SHARE
        : (total * SYSTEM_MESSAGES_SHARE) / systemMessages;
    const room = Math.max(Math.floor(share), MIN_MESSAGE_LENGTH);
    return { ...message, content: truncateContent(message.content, room) };
  });
}

/** The first and the last part of a text that is too long, with a marker between them. */
export function truncateText(text: string, maxChars: number): string {
  if (text.length <= maxChars) return text;
  const room = maxChars - TRIM_MARKER.length;
  const head = Math.ceil(room * HEAD_SHARE);
  const cut =
    maxChars < MIN_MARKED_LENGTH
      ? text.slice(0, Math.max(maxChars, 0))
      : text.slice(0, head) + TRIM_MARKER + text.slice(text.length - (room - head));
  // Providers refuse half an emoji.
  return cut.toWellFormed();
}

/** Text parts share the room; images stay as they are. */
export function truncateContent(
  content: AiChatMessage['content'],
  maxChars: number,
): AiChatMessage['content'] {
  if (typeof content === 'string') return truncateText(content, maxChars);
  const texts = content.filter(({ type }) => type === 'text').length;
  const room = Math.max(Math.floor(maxChars / Math.max(texts, 1)), 1);
  return content.map((part) =>
    part.type === 'text' ? { ...part, text: truncateText(part.text, room) } : part,
  );
}

export function contentText(content: AiChatMessage['content']): string {
  if (typeof content === 'string') return content;
  return content.flatMap((part) => (part.type === 'text' ? part.text : [])).join('\n');
}

function tokensOf(characters: number): number {
  return Math.ceil(characters / CHARACTERS_PER_TOKEN);
}

function jsonLength(value: unknown): number {
  try {
    return JSON.stringify(value)?.length ?? 0;
  } catch {
    return 0;
  }
}
