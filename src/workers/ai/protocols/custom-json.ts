import type { AiChatMessage } from '#shared/ai/chat';
import {
  buildCustomRequestBody,
  readCustomResponse,
  validateCustomProtocol,
  type CustomProtocolConfig,
} from '#shared/ai/custom-protocol';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { parseJson } from '#shared/workflow/json-value';

import { readText, withoutKey } from '../answers';
import { partsOf } from '../images';
import { joinUrl, post, withoutSlash } from '../transport';
import type { ChatReply } from './chat-protocol';

const SHOWN_BODY_LENGTH = 80;

/** Asks an endpoint that the user described. It takes text only and answers all at once. */
export async function chatCustomJson(
  provider: ResolvedProvider,
  model: string,
  messages: readonly AiChatMessage[],
  signal?: AbortSignal,
): Promise<ChatReply> {
  const config = customProtocolConfigOf(provider);
  const texts = messages.map((message) => ({
    role: message.role,
    content: flattenToText(message),
  }));
  const { providerName, baseUrl, chatPath } = provider;
  const response = await post(provider, {
    url: chatPath?.trim() ? joinUrl(baseUrl, chatPath, '') : withoutSlash(baseUrl),
    body: buildCustomRequestBody(config.requestTemplate, { model, messages: texts }),
    signal,
  });
  const body = await readText(response);
  const answer = parseJson(body);
  if (answer === undefined) {
    throw new Error(
      `${providerName} did not return JSON. A custom protocol reads JSON responses only; this endpoint replied with ${describeBodyStart(withoutKey(provider, body))}.`,
    );
  }
  const { text, promptTokens, completionTokens } = readCustomResponse(answer, config);
  return {
    text,
    usage: { inputTokens: promptTokens ?? null, outputTokens: completionTokens ?? null },
  };
}

function customProtocolConfigOf(provider: ResolvedProvider): CustomProtocolConfig {
  const config = {
    requestTemplate: provider.customRequestTemplate ?? '',
    responseTextPath: provider.customResponseTextPath ?? '',
    promptTokensPath: provider.customPromptTokensPath,
    completionTokensPath: provider.customCompletionTokensPath,
  };
  const problems = validateCustomProtocol(config);
  if (problems.length === 0) return config;
  throw new Error(
    `${provider.providerName} has an incomplete custom protocol. ${problems.join(' ')}`,
  );
}

function flattenToText(message: AiChatMessage): string {
  return partsOf(message)
    .map((part) =>
      part.type === 'text'
        ? part.text
        : '[image attachment omitted: this provider uses a custom protocol, which sends text only]',
    )
    .join('\n');
}

function describeBodyStart(body: string): string {
  const text = body.trim();
  if (!text) return 'an empty body';
  const start = text.slice(0, SHOWN_BODY_LENGTH).replace(/\s+/g, ' ');
  return `"${start}${text.length > SHOWN_BODY_LENGTH ? '…' : ''}"`;
}
