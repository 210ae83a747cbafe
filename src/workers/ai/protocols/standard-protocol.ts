import { ANSWER_CUT, NO_USAGE, type TokenUsage } from '#shared/ai/chat';
import {
  describeBrokenAnswer,
  describeCutAnswer,
  describeRefusal,
} from '#shared/ai/provider-failure';

import { LONGEST_ANSWER, withinLimit } from '../answer-text';
import { nameOf, ProviderError, readJson, readStream, type StreamFormat } from '../answers';
import { testModels } from '../connection-test/test-models';
import type { ModelRules } from '../connection-test/model-rules';
import { post, type JsonRequest } from '../transport';
import type { AiProtocol, ChatCall, ChatReply } from './protocol';

/** Why a model stopped. A `limit` is the one for the length of its answer. */
export type AnswerEnd = 'complete' | 'limit' | 'refusal' | 'fault';

/** What a whole answer tells, or one event of its stream. */
export interface AnswerPart {
  readonly text?: string;
  /** Later numbers count. */
  readonly usage?: Partial<TokenUsage>;
  /** Nothing while there is more to come. */
  readonly end?: AnswerEnd;
  /** Why the model refuses to answer, in its own words. */
  readonly refusal?: string;
}

/** What a provider is asked, and how its answers are read. */
export interface ChatRules {
  /** With `room` the model may write that many tokens. */
  request(call: ChatCall, room?: number): Omit<JsonRequest, 'signal'>;
  /** The room to ask for when an answer did not fit, where a provider grants more on request. */
  readonly moreRoom?: number;
  readReply(reply: unknown): AnswerPart;
  readonly stream: StreamFormat;
  readEvent(event: unknown): AnswerPart;
}

interface ProtocolRules extends Pick<AiProtocol, 'embed' | 'localRuntime' | 'holdsToSchema'> {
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

interface Answer extends ChatReply {
  readonly isCut: boolean;
}

async function converse(rules: ChatRules, call: ChatCall): Promise<ChatReply> {
  const { provider, signal, onChunk, onRestart, jsonMode } = call;
  const request = rules.request(call);
  let answer = await readAnswer(rules, call, await post(provider, { ...request, signal }));
  if (answer.isCut) {
    const longer = await askForMore(rules, call, request, answer);
    if (longer) {
      onRestart?.();
      const spent = answer.usage;
      answer = await readAnswer(rules, call, longer);
      answer = { ...answer, usage: sumOf(spent, answer.usage) };
    }
  }
  const { text, usage, isCut } = answer;
  if (!isCut) return { text, usage };
  // Half a document is of no use to whoever reads it, and may even look whole.
  if (jsonMode || /^\s*(?:$|```json|\{\s*"|\[\s*\{)/.test(text))
    throw new Error(describeCutAnswer(nameOf(provider)));
  onChunk?.(ANSWER_CUT);
  return { text: text + ANSWER_CUT, usage };
}

/** Asks again with more room for the answer. Nothing when the model has no more. */
async function askForMore(
  rules: ChatRules,
  call: ChatCall,
  before: JsonRequest,
  { usage }: Answer,
): Promise<Response | undefined> {
  const { provider, signal } = call;
  let room = rules.moreRoom ?? 0;
  while (room > (usage.outputTokens ?? 0)) {
    const request = rules.request(call, room);
    if (JSON.stringify(request.body) === JSON.stringify(before.body)) return undefined;
    try {
      return await post(provider, { ...request, signal });
    } catch (error) {
      if (!(error instanceof ProviderError) || (error.status !== 400 && error.status !== 422)) {
        throw error;
      }
      room = roomNamedIn(error.reason, room);
    }
  }
  return undefined;
}

/** Whoever refuses so much room says how much there is. */
function roomNamedIn(reason: string, refused: number): number {
  const numbers = reason.match(/\b\d{3,7}\b/g) ?? [];
  return Math.max(0, ...numbers.map(Number).filter((number) => number < refused));
}

/** Fails when the model refused, or when its answer has no end. */
async function readAnswer(
  rules: ChatRules,
  { provider, onChunk, onUsage }: ChatCall,
  response: Response,
): Promise<Answer> {
  const name = nameOf(provider);
  let text = '';
  let refusal = '';
  let usage: TokenUsage = NO_USAGE;
  let end: AnswerEnd | undefined;
  const take = (part: AnswerPart) => {
    usage = { ...usage, ...part.usage };
    refusal += part.refusal ?? '';
    // Some say with every event that all is well so far.
    if (part.end && (!end || end === 'complete')) end = part.end;
    if (part.text) text = withinLimit(text + part.text, LONGEST_ANSWER);
  };
  if (onChunk) {
    for await (const event of readStream(provider, response, rules.stream)) {
      const part = rules.readEvent(event);
      take(part);
      // Thoughts have no text, but are a sign of life.
      onChunk(part.text ?? '');
    }
    end ??= 'fault';
  } else {
    take(rules.readReply(await readJson(provider, response)));
  }
  onUsage?.(usage);
  if (end === 'refusal' || refusal) throw new Error(describeRefusal(name, refusal));
  if (end === 'fault') throw new Error(describeBrokenAnswer(name));
  return { text, usage, isCut: end === 'limit' };
}

function sumOf(one: TokenUsage, other: TokenUsage): TokenUsage {
  const add = (a: number | null, b: number | null) =>
    a === null && b === null ? null : (a ?? 0) + (b ?? 0);
  return {
    inputTokens: add(one.inputTokens, other.inputTokens),
    outputTokens: add(one.outputTokens, other.outputTokens),
  };
}
