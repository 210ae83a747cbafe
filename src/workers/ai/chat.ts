import type { AiChatMessage } from '#shared/ai/chat';
import { describeMissingModel } from '#shared/ai/provider-failure';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { AiAttachment } from '#shared/worker-calls/ai';

import { withNativeImageParts } from './images';
import type { ChatCall, ChatReply } from './protocols/protocol';
import { protocols } from './protocols/protocols';

/** An answer is streamed when `onChunk` wants its pieces. JSON without a schema is one agent action. */
export interface ChatOptions extends Pick<
  ChatCall,
  'signal' | 'onChunk' | 'onRestart' | 'jsonMode' | 'jsonSchema'
> {
  /** Images among them go with the last message of the user, if the model can see them. */
  readonly attachments?: readonly AiAttachment[];
}

/** Asks the provider's model for the next message of a conversation. */
export async function chat(
  provider: ResolvedProvider,
  messages: readonly AiChatMessage[],
  { attachments, ...options }: ChatOptions = {},
): Promise<ChatReply> {
  const model = provider.model?.trim();
  if (!model) throw new Error(describeMissingModel(provider.providerName));
  const prepared = withNativeImageParts(provider, model, messages, attachments);
  return protocols[provider.apiProtocol].chat({ provider, model, messages: prepared, ...options });
}
