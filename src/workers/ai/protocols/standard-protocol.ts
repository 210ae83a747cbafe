import { NO_USAGE, type TokenUsage } from '#shared/ai/chat';

import { readJson, readStream, type StreamFormat } from '../answers';
import { testModels } from '../connection-test/test-models';
import type { ModelRules } from '../connection-test/model-rules';
import { post, type JsonRequest } from '../transport';
import type { AiProtocol, ChatCall, ChatReply } from './protocol';

/** What a provider is asked, and where its answers hold the text and the tokens. */
export interface ChatRules {
  request(call: ChatCall): Omit<JsonRequest, 'signal'>;
  readReply(reply: unknown): ChatReply;
  readonly stream: StreamFormat;
  /** The text that an event adds, and the tokens that it counts. Later numbers count. */
  readEvent(event: unknown): {
    readonly text?: string;
    readonly usage?: Partial<TokenUsage>;
  };
}

interface ProtocolRules extends Pick<AiProtocol, 'embed' | 'localRuntime'> {
  readonly chat: ChatRules;
  readonly models: ModelRules;
}

interface StandardProtocol extends AiProtocol {
  readonly models: ModelRules;
}

/** A protocol that streams its answers and lists its models, as nearly all do. */
export function standardProtocol(rules: ProtocolRules): StandardProtocol {
  const { chat, models, localRuntime } = rules;
  return {
    ...rules,
    chat: (call) => converse(chat, call),
    test: (trial) => testModels(trial, models, localRuntime),
  };
}

async function converse(rules: ChatRules, call: ChatCall): Promise<ChatReply> {
  const { provider, signal, onChunk } = call;
  const response = await post(provider, { ...rules.request(call), signal });
  if (!onChunk) return rules.readReply(await readJson(provider, response));

  let answer = '';
  let usage: TokenUsage = NO_USAGE;
  for await (const event of readStream(provider, response, rules.stream)) {
    const { text, usage: counted } = rules.readEvent(event);
    usage = { ...usage, ...counted };
    if (!text) continue;
    answer += text;
    onChunk(text);
  }
  return { text: answer, usage };
}
