import type { AiChatMessage } from '#shared/ai/chat';
import { describeMissingModel } from '#shared/ai/provider-failure';
import { serviceName } from '#shared/ai/provider-label';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { skipThoughts, withoutThoughts } from '#shared/text/without-thoughts';
import type { AiAttachment } from '#shared/worker-calls/ai';

import { withFittingImages } from './fitting-images';
import { withNativeImageParts } from './images';
import type { ChatCall, ChatReply } from './protocols/protocol';
import { protocols } from './protocols/protocols';
import { inTurns } from './turns';

/**
 * An answer is streamed when `onChunk` wants its pieces; it gets empty ones while the model thinks.
 * JSON without a schema is one agent action.
 */
export interface ChatOptions extends Pick<
  ChatCall,
  'signal' | 'onChunk' | 'onRestart' | 'onUsage' | 'jsonMode' | 'jsonSchema'
> {
  /** Images among them go with the last message of the user, if the model can see them. */
  readonly attachments?: readonly AiAttachment[];
}

/** Asks the provider's model for the next message of a conversation. */
export async function chat(
  provider: ResolvedProvider,
  messages: readonly AiChatMessage[],
  { attachments, onChunk, onRestart, ...options }: ChatOptions = {},
): Promise<ChatReply> {
  const model = provider.model?.trim();
  if (!model) throw new Error(describeMissingModel(serviceName(provider)));
  const protocol = protocols[provider.apiProtocol];
  const { jsonSchema } = options;
  const told = jsonSchema && !protocol.holdsToSchema ? withSchema(messages, jsonSchema) : messages;
  const images = attachments && (await withFittingImages(attachments));
  let tell = onChunk && skipThoughts(onChunk);
  const { text, usage } = await protocol.chat({
    provider,
    model,
    messages: inTurns(withNativeImageParts(provider, model, told, images)),
    ...options,
    ...(onChunk && { onChunk: (piece: string) => tell?.(piece) }),
    onRestart() {
      tell = onChunk && skipThoughts(onChunk);
      onRestart?.();
    },
  });
  return { text: withoutThoughts(text), usage };
}

/** Says the form of the answer to a model that cannot be held to it. */
const withSchema = (messages: readonly AiChatMessage[], schema: object): AiChatMessage[] => {
  const first = messages.findIndex(({ role }) => role !== 'system');
  const content = `Answer with JSON of this schema: ${JSON.stringify(schema)}`;
  return messages.toSpliced(Math.max(first, 0), 0, { role: 'system', content });
};
