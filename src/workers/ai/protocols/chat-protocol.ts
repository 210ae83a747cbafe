import type { AiChatMessage, TokenUsage } from '#shared/ai/chat';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import type { StreamFormat } from '../answers';
import type { JsonRequest } from '../transport';

export interface ChatCall {
  readonly provider: ResolvedProvider;
  readonly model: string;
  readonly messages: readonly AiChatMessage[];
  readonly streamed: boolean;
  /** Holds the model to JSON, where the protocol can. */
  readonly jsonMode?: boolean;
  readonly jsonSchema?: object;
}

export interface ChatReply {
  readonly text: string;
  readonly usage: TokenUsage;
}

/** One kind of provider: what it is asked, and where its answers hold the text and the tokens. */
export interface ChatProtocol {
  request(call: ChatCall): Omit<JsonRequest, 'signal'>;
  readReply(reply: unknown): ChatReply;
  readonly stream: StreamFormat;
  /** The text that an event adds, and the tokens that it counts. Later numbers count. */
  readEvent(event: unknown): {
    readonly text?: string;
    readonly usage?: Partial<TokenUsage>;
  };
}
