import type { AiChatMessage } from '#shared/ai/chat';
import { describeMissingModel } from '#shared/ai/provider-failure';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { skipThoughts, withoutThoughts } from '#shared/text/without-thoughts';
import type { AiAttachment } from '#shared/worker-calls/ai';

import { withNativeImageParts } from './images';
import type { ChatCall, ChatReply } from './protocols/protocol';
import { protocols } from './protocols/protocols';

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
  if (!model) throw new Error(describeMissingModel(provider.providerName));
  const prepared = withNativeImageParts(provider, model, messages, attachments);
  let tell = onChunk && skipThoughts(onChunk);
  const { text, usage } = await protocols[provider.apiProtocol].chat({
    provider,
    model,
    messages: prepared,
    ...options,
    ...(onChunk && { onChunk: (piece: string) => tell?.(piece) }),
    onRestart() {
      tell = onChunk && skipThoughts(onChunk);
      onRestart?.();
    },
  });
  return { text: withoutThoughts(text), usage };
}
