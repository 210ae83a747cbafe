/*
 * Holds, for each known protocol, how to ask for the list of models, how to read names from it,
 * and how to put one tiny question to a model. The functions only build requests and read values,
 * and sending is left to the caller. All protocols share the same question and token limit, and
 * Anthropic borrows its list address and reader from the OpenAI-compatible entry, so a change
 * there affects both.
 */
import { normalizeProviderModel } from '#shared/ai/model-names';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import { listAt, textAt } from '../answer-values';
import { ANTHROPIC_HEADERS } from '../protocols/anthropic';
import type { KnownProtocol } from '../protocols/chat-protocols';
import { geminiModelUrl, geminiUrl } from '../protocols/gemini';
import { REFUSABLE } from '../protocols/openai-compatible';
import { joinUrl, type JsonRequest } from '../transport';

/** How to ask a provider for its models, and one of them for a word. */
export interface TrialProtocol {
  /**
   * The type leaves out the body, as a list is fetched and nothing is sent along.
   */
  models(provider: ResolvedProvider): Omit<JsonRequest, 'body'>;
  /** The names in the provider's list of models. */
  readModels(list: unknown): string[];
  chat(provider: ResolvedProvider, model: string): JsonRequest;
  /** When no model answers. */
  readonly noneCallable: string;
}

const QUESTION = 'Reply with ok.';
const MESSAGES = [{ role: 'user', content: QUESTION }];
/**
 * A probe only needs proof that the model answers, so a few tokens do and keep it cheap.
 */
const MAX_TOKENS = 8;

const openAiCompatible: TrialProtocol = {
  models: ({ baseUrl, modelsPath }) => ({ url: joinUrl(baseUrl, modelsPath, '/models') }),
  readModels: (list) => {
    const ids = listAt(list, 'data').map((model) => textAt(model, 'id'));
    // Some servers answer with "models" and "name" instead: {"models":[{"name":"a"}]} has no ids
    // under "data" and gives ["a"].
    return ids.length > 0 ? ids : listAt(list, 'models').map((model) => textAt(model, 'name'));
  },
  chat: ({ baseUrl, chatPath }, model) => ({
    url: joinUrl(baseUrl, chatPath, '/chat/completions'),
    body: { model, messages: MESSAGES, temperature: 0, max_tokens: MAX_TOKENS, stream: false },
    optional: REFUSABLE,
  }),
  noneCallable: 'No callable chat model found',
};

export const trialProtocols: Readonly<Record<KnownProtocol, TrialProtocol>> = {
  OLLAMA_NATIVE: {
    models: ({ baseUrl, modelsPath }) => ({ url: joinUrl(baseUrl, modelsPath, '/api/tags') }),
    readModels: (list) => listAt(list, 'models').map((model) => textAt(model, 'name')),
    // Ollama takes the temperature and the token limit inside "options", and streams unless told
    // not to.
    chat: ({ baseUrl, chatPath }, model) => ({
      url: joinUrl(baseUrl, chatPath, '/api/chat'),
      body: {
        model,
        messages: MESSAGES,
        stream: false,
        options: { temperature: 0, num_predict: MAX_TOKENS },
      },
    }),
    noneCallable: 'No callable Ollama chat model found',
  },
  OPENAI_COMPATIBLE: openAiCompatible,
  ANTHROPIC: {
    // The headers go with the list as well as with the chat, since both are requests to the same
    // API.
    models: (provider) => ({ ...openAiCompatible.models(provider), headers: ANTHROPIC_HEADERS }),
    readModels: openAiCompatible.readModels,
    chat: ({ baseUrl, chatPath }, model) => ({
      url: joinUrl(baseUrl, chatPath, '/messages'),
      headers: ANTHROPIC_HEADERS,
      body: { model, max_tokens: MAX_TOKENS, temperature: 0, messages: MESSAGES },
    }),
    noneCallable: 'No callable Anthropic model found',
  },
  GEMINI: {
    // The base is empty here because geminiUrl gets the provider itself, and only the path is
    // needed from joinUrl.
    models: (provider) => ({
      url: geminiUrl(provider, joinUrl('', provider.modelsPath, '/models')),
    }),
    readModels: (list) =>
      listAt(list, 'models')
        .filter((model) => {
          const methods = listAt(model, 'supportedGenerationMethods');
          // A model that names no methods is kept, as nothing speaks against it. One that offers
          // only "embedContent" is dropped.
          return methods.length === 0 || methods.includes('generateContent');
        })
        .map((model) => normalizeProviderModel('GEMINI', textAt(model, 'name'))),
    // Gemini takes the model in the address and not in the body.
    chat: (provider, model) => ({
      url: geminiModelUrl(provider, model, 'generateContent'),
      body: {
        contents: [{ role: 'user', parts: [{ text: QUESTION }] }],
        generationConfig: { temperature: 0, maxOutputTokens: MAX_TOKENS },
      },
    }),
    noneCallable: 'No callable Gemini model found',
  },
};
