/*
 * Translates between the stored agent, the flat form that the editor changes, and the input of the
 * update command. A form starts from blankForm or formOf, is checked by problemsOf, and leaves
 * through recordOf. The functions keep no state and return new objects, so callers may run them on
 * each change of the form. recordOf does not validate, so problemsOf has to be asked separately.
 */
import type { AgentPolicy } from '#shared/agent/policy';
import {
  DEFAULT_CUSTOM_REQUEST_TEMPLATE,
  validateCustomProtocol,
} from '#shared/ai/custom-protocol';
import {
  isUnclassifiedModel,
  modelMatchesPurpose,
  normalizeModelClassifications,
  providerModelsDefaultFirst,
} from '#shared/ai/model-capabilities';
import {
  DEFAULT_AUTH_HEADERS,
  defaultChatPath,
  defaultModelsPath,
  defaultProtocol,
  isOnThisComputer,
} from '#shared/ai/provider-defaults';
import { ProviderPresets, type ServiceConnection } from '#shared/ai/provider-presets';
import type { IPC } from '#shared/channels';
import type { InputOf } from '#shared/commands/commands';
import {
  AGENT_PURPOSES,
  type ModelClassifications,
  type ProviderConfig,
} from '#shared/records/provider';

/** One agent as the editor holds it, before it is saved. */
export interface AgentForm extends ServiceConnection {
  /** None while the agent is new. */
  readonly id?: string;
  readonly allowInsecureTls: boolean;
  /** What was typed. Empty keeps the stored key, which never comes here. */
  readonly apiKey: string;
  /**
   * Null stands for no limit. recordOf sends a 0 as null as well.
   */
  readonly requestsPerMinute: number | null;
  readonly tokensPerMinute: number | null;
  /**
   * Unlike the two limits above, 0 is a value of its own here and is saved as 0, not as null.
   */
  readonly rateLimitMaxWaitMinutes: number | null;
  readonly agenticPolicy: AgentPolicy;
  readonly customRequestTemplate: string;
  readonly customResponseTextPath: string;
  /**
   * Empty means that no path was given. recordOf sends that as null, which replaces a stored path.
   */
  readonly customPromptTokensPath: string;
  readonly customCompletionTokensPath: string;
  /**
   * Keyed by model name. A model may have no entry, so lookups must allow for undefined.
   */
  readonly modelClassifications: ModelClassifications;
}

/** "local" is the runtime that the application looks after; "local-other" any other server here. */
export type AgentType = 'local' | 'local-other' | 'remote';

/**
 * A key is present only when its field has a problem, so an empty object means that nothing stands
 * in the way.
 */
export type FormProblems = Partial<
  Record<'providerName' | 'baseUrl' | 'modelClassification' | 'customProtocol', string>
>;

const DEFAULT_ANSWER_PATH = 'choices.0.message.content';

/**
 * The values of the Ollama preset are spread last and win over the defaults listed before them.
 * Were that preset not found, the spread would add nothing and the defaults would stand.
 */
export function blankForm(agenticPolicy: AgentPolicy): AgentForm {
  const providerName = 'OLLAMA';
  const apiProtocol = defaultProtocol(providerName);
  return {
    providerName,
    apiProtocol,
    baseUrl: '',
    chatPath: defaultChatPath(apiProtocol) ?? '',
    modelsPath: defaultModelsPath(apiProtocol) ?? '',
    extraHeaders: [],
    allowInsecureTls: false,
    models: [],
    apiKey: '',
    apiKeyHeader: DEFAULT_AUTH_HEADERS[providerName].header ?? '',
    apiKeyPrefix: DEFAULT_AUTH_HEADERS[providerName].prefix ?? '',
    requestsPerMinute: null,
    tokensPerMinute: null,
    rateLimitMaxWaitMinutes: null,
    agenticPolicy,
    customRequestTemplate: DEFAULT_CUSTOM_REQUEST_TEMPLATE,
    customResponseTextPath: DEFAULT_ANSWER_PATH,
    customPromptTokensPath: '',
    customCompletionTokensPath: '',
    modelClassifications: {},
    ...ProviderPresets.find(({ id }) => id === 'ollama-native')?.values,
  };
}

export function formOf(agent: ProviderConfig, defaultPolicy: AgentPolicy): AgentForm {
  // Settled first because the default chat and models paths below depend on the protocol. A record
  // without a protocol takes the one of its provider.
  const apiProtocol = agent.apiProtocol ?? defaultProtocol(agent.providerName);
  return {
    id: agent.id,
    providerName: agent.providerName,
    apiProtocol,
    baseUrl: agent.baseUrl,
    chatPath: agent.chatPath ?? defaultChatPath(apiProtocol) ?? '',
    modelsPath: agent.modelsPath ?? defaultModelsPath(apiProtocol) ?? '',
    extraHeaders: agent.extraHeaders,
    allowInsecureTls: agent.allowInsecureTls ?? false,
    models: providerModelsDefaultFirst(agent),
    apiKey: '',
    apiKeyHeader: agent.apiKeyHeader ?? '',
    apiKeyPrefix: agent.apiKeyPrefix ?? '',
    requestsPerMinute: agent.requestsPerMinute,
    tokensPerMinute: agent.tokensPerMinute,
    rateLimitMaxWaitMinutes: agent.rateLimitMaxWaitMinutes,
    agenticPolicy: agent.agenticPolicy ?? defaultPolicy,
    customRequestTemplate: agent.customRequestTemplate ?? DEFAULT_CUSTOM_REQUEST_TEMPLATE,
    customResponseTextPath: agent.customResponseTextPath ?? DEFAULT_ANSWER_PATH,
    customPromptTokensPath: agent.customPromptTokensPath ?? '',
    customCompletionTokensPath: agent.customCompletionTokensPath ?? '',
    modelClassifications: normalizeModelClassifications(agent.modelClassifications, agent.models),
  };
}

/** What is sent to be saved. What is missing there keeps its stored value. */
export function recordOf(form: AgentForm): InputOf<typeof IPC.provider.update> {
  // The key and the custom fields are taken out of the rest, so that spreading "plain" cannot send
  // them. They are put back below only where they apply.
  const {
    apiKey,
    customRequestTemplate,
    customResponseTextPath,
    customPromptTokensPath,
    customCompletionTokensPath,
    ...plain
  } = form;
  const models = [...form.models];
  // The first model is the default: ['o3', 'gpt-4o-mini'] gives 'o3'. With no models this is
  // undefined and the field is left out.
  const model = models[0]?.trim();
  // A key of blanks alone trims to nothing and is left out too, so the stored key survives.
  const key = apiKey.trim();
  // Entries for models that are no longer in the list are dropped here, and the purposes below are
  // worked out from what remains.
  const classifications = normalizeModelClassifications(form.modelClassifications, models);
  // A conditional spread leaves a field out altogether, which differs from sending null: left out
  // keeps the stored value, null overwrites it. The later fields must follow "plain" to replace
  // its raw values.
  return {
    ...plain,
    extraHeaders: [...form.extraHeaders],
    models,
    ...(model && { model }),
    ...(key && { apiKey: key }),
    requestsPerMinute: form.requestsPerMinute || null,
    tokensPerMinute: form.tokensPerMinute || null,
    purposes: AGENT_PURPOSES.filter((purpose) =>
      models.some((name) => modelMatchesPurpose(classifications, name, purpose)),
    ),
    declaredEmbeddingModel: hasEmbeddingModel(form),
    modelClassifications: Object.fromEntries(
      Object.entries(classifications).map(([name, capabilities]) => [name, [...capabilities]]),
    ),
    ...(form.apiProtocol === 'CUSTOM_JSON' && {
      customRequestTemplate,
      customResponseTextPath: customResponseTextPath.trim(),
      customPromptTokensPath: customPromptTokensPath.trim() || null,
      customCompletionTokensPath: customCompletionTokensPath.trim() || null,
    }),
  };
}

/** What must be put right before the agent can be saved, in the order of the fields. */
export function problemsOf(form: AgentForm, type: AgentType): FormProblems {
  const classification = classificationProblem(form);
  // The description of the endpoint counts only under the custom protocol. Under another one its
  // fields may be empty without blocking the save.
  const custom = form.apiProtocol === 'CUSTOM_JSON' ? customProtocolProblems(form) : [];
  // A false condition spreads to nothing, so its key stays absent. The address may be blank only
  // for the local runtime.
  return {
    ...(type !== 'local' && !form.baseUrl.trim() && { baseUrl: 'Enter the provider base URL.' }),
    ...(classification && { modelClassification: classification }),
    ...(custom.length > 0 && { customProtocol: custom.join(' ') }),
  };
}

/**
 * Gives one message at a time, or an empty string when all is well. A protocol that cannot embed
 * is reported before missing classifications.
 */
function classificationProblem(form: AgentForm): string {
  if (hasEmbeddingModel(form) && !canEmbed(form)) {
    return 'Embedding models require the OpenAI Compatible protocol.';
  }
  if (form.models.length === 0) {
    return 'Add at least one model and classify it before saving this Agent.';
  }
  // A model without an entry need not be open: 'nomic-embed-text' passes because its name tells
  // what it is for.
  const open = form.models.filter((model) => isUnclassifiedModel(form.modelClassifications, model));
  return open.length > 0
    ? `Classify every model before saving. Still required: ${open.join(', ')}.`
    : '';
}

/**
 * Also read by the custom protocol panel while the user types. The two token paths are optional
 * and are not checked.
 */
export function customProtocolProblems(form: AgentForm): string[] {
  return validateCustomProtocol({
    requestTemplate: form.customRequestTemplate,
    responseTextPath: form.customResponseTextPath,
  });
}

/**
 * Goes by the recorded classifications of models still in the list. Neither a telling name nor an
 * entry left from a removed model counts.
 */
function hasEmbeddingModel({ models, modelClassifications }: AgentForm): boolean {
  return models.some((model) => modelClassifications[model]?.includes('embedding'));
}

/** Whether the agent's service can be asked for embeddings. */
export function canEmbed({ apiProtocol }: AgentForm): boolean {
  return apiProtocol === 'OPENAI_COMPATIBLE' || apiProtocol === 'OLLAMA_NATIVE';
}

/** A runtime behind a key is like any other service: only there can the key be changed. */
export function typeOf({ providerName, apiKeyHeader, baseUrl }: ProviderConfig): AgentType {
  if (providerName === 'OLLAMA' && !apiKeyHeader) return 'local';
  return isOnThisComputer({ baseUrl }) ? 'local-other' : 'remote';
}
