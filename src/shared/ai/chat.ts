/** One message of a conversation with a model. */
export interface AiChatMessage {
  readonly role: 'system' | 'user' | 'assistant';
  readonly content: string | readonly AiContentPart[];
}

export type AiContentPart =
  | { readonly type: 'text'; readonly text: string }
  /** The address is a data URL: "data:image/png;base64,…". */
  | { readonly type: 'image_url'; readonly image_url: { readonly url: string } };

/** Ends a text that the model could not finish, for the person or the model that reads it. */
export const ANSWER_CUT = '\n\n[The answer ends here, because the model reached its length limit.]';

/** The tokens of one call, each null when the provider did not count them. */
export interface TokenUsage {
  readonly inputTokens: number | null;
  readonly outputTokens: number | null;
}

export const NO_USAGE: TokenUsage = { inputTokens: null, outputTokens: null };

/** What a chat call tells while the answer arrives, as the JSON text of a progress message. */
export interface ChunkProgress {
  readonly kind: 'ai:chunk';
  /** The length of the answer so far, this chunk included. It begins anew with another answer. */
  readonly chars: number;
  readonly chunk: string;
}

/** Reads a progress message. Other messages give null. */
export function readChunkProgress(message: string): ChunkProgress | null {
  const { kind, chars, chunk } = readProgress(message);
  if (kind !== 'ai:chunk' || typeof chars !== 'number') return null;
  return { kind, chars, chunk: String(chunk ?? '') };
}

/** What any call tells once its provider has answered, even if the answer is then of no use. */
export interface UsageProgress extends TokenUsage {
  readonly kind: 'ai:usage';
}

export function readUsageProgress(message: string): TokenUsage | null {
  const { kind, inputTokens, outputTokens } = readProgress(message);
  if (kind !== 'ai:usage') return null;
  return { inputTokens: toCount(inputTokens), outputTokens: toCount(outputTokens) };
}

const toCount = (value: unknown) => (typeof value === 'number' ? value : null);

function readProgress(message: string): Partial<Record<string, unknown>> {
  try {
    return Object(JSON.parse(message));
  } catch {
    return {};
  }
}
