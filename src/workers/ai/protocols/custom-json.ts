/*
 * Talks to an endpoint whose request template and answer paths come from the provider's own
 * settings. A chat checks those settings, flattens the messages to text, posts the filled
 * template, and reads the text and the token counts out of the parsed reply. The connection test
 * runs the same chat with one tiny question, so it tries the address, the template and the answer
 * path together.
 */
import type { AiChatMessage } from '#shared/ai/chat';
import {
  buildCustomRequestBody,
  readCustomResponse,
  validateCustomProtocol,
  type CustomProtocolConfig,
} from '#shared/ai/custom-protocol';
import { serviceName } from '#shared/ai/provider-label';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { messageOf } from '#shared/errors';
import type { ProviderTestResult } from '#shared/records/provider';
import { parseJson } from '#shared/workflow/json-value';

import { LONGEST_ANSWER, readText, withinLimit } from '../answer-text';
import { withoutKey } from '../answers';
import { partsOf } from '../images';
import { joinUrl, post, withoutSlash } from '../transport';
import type { AiProtocol, ChatCall, ChatReply, Trial } from './protocol';

const SHOWN_BODY_LENGTH = 80;

/** An endpoint that the user described. It takes text only and answers all at once. */
export const customJson: AiProtocol = { chat, test };

/**
 * Broken settings throw before anything is sent. Usage is reported before the text is held to its
 * limit, so the tokens are heard of whatever comes of the text.
 */
async function chat(call: ChatCall): Promise<ChatReply> {
  const { provider, model, messages, signal, onChunk, onUsage } = call;
  const config = customProtocolConfigOf(provider);
  const texts = messages.map((message) => ({
    role: message.role,
    content: flattenToText(message),
  }));
  // A blank chat path means that the base address is itself the endpoint; no default path is
  // added.
  const { baseUrl, chatPath } = provider;
  const response = await post(provider, {
    url: chatPath?.trim() ? joinUrl(baseUrl, chatPath, '') : withoutSlash(baseUrl),
    body: Object(buildCustomRequestBody(config.requestTemplate, { model, messages: texts })),
    signal,
  });
  const body = await readText(response);
  const answer = parseJson(body);
  // The key is taken out of the whole body before its start is cut off for the message, since a
  // cut could leave half a key.
  if (answer === undefined) {
    throw new Error(
      `${serviceName(provider)} did not return JSON. A custom protocol reads JSON responses only; this endpoint replied with ${describeBodyStart(withoutKey(provider, body))}.`,
    );
  }
  const { promptTokens, completionTokens, ...reply } = readCustomResponse(answer, config);
  // A count that was not found becomes null, which means unknown, and not zero.
  const usage = { inputTokens: promptTokens ?? null, outputTokens: completionTokens ?? null };
  onUsage?.(usage);
  const text = withinLimit(reply.text, LONGEST_ANSWER);
  // `onChunk` is promised no empty text, so an empty answer calls it not at all.
  if (text) onChunk?.(text);
  return { text, usage };
}

/**
 * A failed chat becomes a result with its message and latency instead of a throw. The diagnostics
 * are the caller's own array, so what was pushed before a failure stays there.
 */
async function test(trial: Trial): Promise<ProviderTestResult> {
  const { provider, chosen, diagnostics, signal } = trial;
  if (!chosen) {
    return {
      ok: false,
      message:
        'Add a model name on Headers & Models first — a custom protocol has no model list to read.',
    };
  }
  diagnostics.push({ label: 'Protocol', value: 'Custom (described by you)' });
  const messages = [{ role: 'user', content: 'Reply with the single word: ok' }] as const;
  try {
    const { text } = await chat({ provider, model: chosen, messages, signal });
    // A reply of nothing but spaces still counts as connected, but its diagnostic is a warning.
    const start = text.trim().slice(0, 40);
    diagnostics.push({
      label: 'Answer path',
      value: `matched (${start || 'empty reply'})`,
      status: start ? 'ok' : 'warn',
    });
  } catch (error) {
    const message = messageOf(error);
    diagnostics.push({ label: 'Round trip', value: message, status: 'error' });
    return { ok: false, message, latencyMs: trial.latencyMs() };
  }
  const message = `Connected to ${serviceName(provider)} using your custom protocol`;
  return { ok: true, message, latencyMs: trial.latencyMs(), models: [chosen] };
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
    `${serviceName(provider)} has an incomplete custom protocol. ${problems.join(' ')}`,
  );
}

/**
 * An image leaves a note in its place, so the model can tell that something was attached.
 */
function flattenToText(message: AiChatMessage): string {
  return partsOf(message)
    .map((part) =>
      part.type === 'text'
        ? part.text
        : '[image attachment omitted: this provider uses a custom protocol, which sends text only]',
    )
    .join('\n');
}

/**
 * The ellipsis goes by the trimmed length: 81 characters give the first 80 and "…", while 80 are
 * shown whole.
 */
function describeBodyStart(body: string): string {
  const text = body.trim();
  if (!text) return 'an empty body';
  const start = text.slice(0, SHOWN_BODY_LENGTH).replace(/\s+/g, ' ');
  return `"${start}${text.length > SHOWN_BODY_LENGTH ? '…' : ''}"`;
}
