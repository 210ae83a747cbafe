import type { TokenUsage } from '#shared/ai/chat';
import { readByPath } from '#shared/ai/custom-protocol';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import { listAt, tokensAt } from './answer-values';
import { readJson } from './answers';
import { post, withoutSlash } from './transport';

export interface EmbeddingRequest {
  /** The provider's own model is the one to chat with. */
  readonly model: string;
  readonly input: readonly string[];
  readonly signal?: AbortSignal;
}

export interface EmbeddingReply {
  /** One for each text, in their order. */
  readonly embeddings: readonly (readonly number[])[];
  readonly usage: TokenUsage;
}

/** Turns texts into vectors, in one request. */
export async function embed(
  provider: ResolvedProvider,
  request: EmbeddingRequest,
): Promise<EmbeddingReply> {
  switch (provider.apiProtocol) {
    case 'OLLAMA_NATIVE':
      return embedOllama(provider, request);
    case 'OPENAI_COMPATIBLE':
      return embedOpenAiCompatible(provider, request);
    default:
      throw new Error(
        `${provider.providerName} uses a protocol that Orvane cannot embed through. Use Ollama Native or an OpenAI-compatible /embeddings endpoint.`,
      );
  }
}

async function embedOllama(
  provider: ResolvedProvider,
  { model, input, signal }: EmbeddingRequest,
): Promise<EmbeddingReply> {
  const url = `${withoutSlash(provider.baseUrl)}/api/embed`;
  const response = await post(provider, { url, body: { model, input }, signal });
  const reply = await readJson(provider, response);
  return {
    embeddings: listAt(reply, 'embeddings').filter(isVector),
    usage: { inputTokens: tokensAt(reply, 'prompt_eval_count'), outputTokens: null },
  };
}

async function embedOpenAiCompatible(
  provider: ResolvedProvider,
  { model, input, signal }: EmbeddingRequest,
): Promise<EmbeddingReply> {
  const { providerName, baseUrl } = provider;
  const url = `${withoutSlash(baseUrl)}/embeddings`;
  const body = { model, input, encoding_format: 'float' };
  const reply = await readJson(provider, await post(provider, { url, body, signal }));
  const position = (row: unknown) => Number(readByPath(row, 'index') ?? 0);
  const embeddings = listAt(reply, 'data')
    .toSorted((one, other) => position(one) - position(other))
    .map((row) => readByPath(row, 'embedding'))
    .filter(isVector);
  if (embeddings.length !== input.length) {
    throw new Error(
      `${providerName} returned ${embeddings.length} valid embedding vectors for ${input.length} inputs.`,
    );
  }
  const inputTokens =
    tokensAt(reply, 'usage.prompt_tokens') ?? tokensAt(reply, 'usage.total_tokens');
  return { embeddings, usage: { inputTokens, outputTokens: null } };
}

function isVector(value: unknown): value is number[] {
  return Array.isArray(value) && value.every(Number.isFinite);
}
