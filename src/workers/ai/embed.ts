/*
 * Sends an embedding request through the provider's protocol, and fails with advice to the user
 * where that protocol has no way to embed.
 */
import { serviceName } from '#shared/ai/provider-label';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import type { EmbeddingReply, EmbeddingRequest } from './protocols/protocol';
import { protocols } from './protocols/protocols';

/** Turns texts into vectors, in one request. */
export async function embed(
  provider: ResolvedProvider,
  request: EmbeddingRequest,
): Promise<EmbeddingReply> {
  // The embed method is optional in a protocol, so its presence is the test.
  const protocol = protocols[provider.apiProtocol];
  if (protocol.embed) return protocol.embed(provider, request);
  throw new Error(
    `${serviceName(provider)} uses a protocol that Orvane cannot embed through. Use Ollama Native or an OpenAI-compatible /embeddings endpoint.`,
  );
}
