import { NO_USAGE, type AiChatMessage, type TokenUsage } from '#shared/ai/chat';
import { describeMissingModel } from '#shared/ai/provider-failure';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { AiAttachment } from '#shared/worker-calls/ai';

import { readJson, readStream } from './answers';
import { withNativeImageParts } from './images';
import type { ChatReply } from './protocols/chat-protocol';
import { chatProtocols } from './protocols/chat-protocols';
import { chatCustomJson } from './protocols/custom-json';
import { post } from './transport';

export interface ChatOptions {
  readonly signal?: AbortSignal;
  /** Streams the answer: gets each piece of its text as it arrives, never an empty one. */
  readonly onChunk?: (text: string) => void;
  /** Images among them go with the last message of the user, if the model can see them. */
  readonly attachments?: readonly AiAttachment[];
  /** Holds the model to JSON, where its protocol can; without a schema to one agent action. */
  readonly jsonMode?: boolean;
  readonly jsonSchema?: object;
}

/** Asks the provider's model for the next message of a conversation. */
export async function chat(
  provider: ResolvedProvider,
  messages: readonly AiChatMessage[],
  { signal, onChunk, attachments, ...format }: ChatOptions = {},
): Promise<ChatReply> {
  const model = provider.model?.trim();
  if (!model) throw new Error(describeMissingModel(provider.providerName));
  const prepared = withNativeImageParts(provider, model, messages, attachments);

  if (provider.apiProtocol === 'CUSTOM_JSON') {
    const reply = await chatCustomJson(provider, model, prepared, signal);
    if (reply.text) onChunk?.(reply.text);
    return reply;
  }

  const protocol = chatProtocols[provider.apiProtocol];
  const call = { provider, model, messages: prepared, streamed: Boolean(onChunk), ...format };
  const response = await post(provider, { ...protocol.request(call), signal });
  if (!onChunk) return protocol.readReply(await readJson(provider, response));

  let answer = '';
  let usage: TokenUsage = NO_USAGE;
  for await (const event of readStream(provider, response, protocol.stream)) {
    const { text, usage: counted } = protocol.readEvent(event);
    usage = { ...usage, ...counted };
    if (!text) continue;
    answer += text;
    onChunk(text);
  }
  return { text: answer, usage };
}
