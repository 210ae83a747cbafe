import {
  MINUTE,
  SECOND,
  answers,
  carries,
  commandGroup,
  eventGroup,
  takes,
} from '#shared/commands/declare';
import { agenticPolicySchema } from '#shared/commands/inputs/agent-policy';
import { idSchema } from '#shared/commands/inputs/record-id';
import { z } from '#shared/commands/schema-language';
import { PROVIDER_API_PROTOCOLS, PROVIDER_NAMES } from '#shared/providers';
import {
  AGENT_PURPOSES,
  MODEL_CAPABILITIES,
  type CapabilityGrant,
  type ProviderConfig,
  type ProviderTestResult,
} from '#shared/records/provider';

export const events = eventGroup({
  /** An agent takes no calls until then, in milliseconds since the epoch. */
  providerRateLimited: carries<{ readonly providerId: string; readonly until: number }>(),
  /** The AI agents changed, or the list of models of the one that is named. */
  providersUpdated: carries<{ readonly id: string }>(),
});

/** The AI providers that the user set up; screens call them agents. */
export const commands = commandGroup('provider', {
  list: {},
  test: { timeLimit: 90 * SECOND, slowAfter: 15 * SECOND },
  testDraft: { timeLimit: 90 * SECOND, slowAfter: 15 * SECOND },
  activate: {},
  update: {},
  remove: {},
  classify: { timeLimit: 10 * MINUTE, slowAfter: 10 * MINUTE },
  setModelClassifications: {},
});

const capabilitiesSchema = () => z.array(z.enum(MODEL_CAPABILITIES)).max(5);

/** An agent as its form sends it. What is left out keeps its stored value, the key above all. */
function draftSchema() {
  const limit = z.int().min(0).nullish();
  const answerPath = z.string().max(500).nullish();
  return z.object({
    id: z.string().optional(),
    providerName: z.enum(PROVIDER_NAMES),
    apiProtocol: z.enum(PROVIDER_API_PROTOCOLS).optional(),
    baseUrl: z.string(),
    chatPath: z.string().optional(),
    modelsPath: z.string().optional(),
    extraHeaders: z.array(z.object({ key: z.string(), value: z.string() })).optional(),
    allowInsecureTls: z.boolean().optional(),
    apiKey: z.string().optional(),
    apiKeyHeader: z.string().optional(),
    apiKeyPrefix: z.string().optional(),
    model: z.string().optional(),
    models: z.array(z.string()).optional(),
    requestsPerMinute: limit,
    tokensPerMinute: limit,
    rateLimitMaxWaitMinutes: limit,
    customRequestTemplate: z.string().max(20_000).nullish(),
    customResponseTextPath: answerPath,
    customPromptTokensPath: answerPath,
    customCompletionTokensPath: answerPath,
    active: z.boolean().optional(),
    purposes: z.array(z.enum(AGENT_PURPOSES)).max(4).optional(),
    declaredEmbeddingModel: z.boolean().optional(),
    modelClassifications: z.record(z.string().min(1).max(200), capabilitiesSchema()).optional(),
    agenticPolicy: agenticPolicySchema().optional(),
  });
}

function agentSchema() {
  return draftSchema().superRefine(({ models, model, modelClassifications = {} }, { addIssue }) => {
    const named = (models ?? [model?.trim() ?? '']).filter((name) => name.trim());
    if (named.length === 0) {
      addIssue({
        code: 'custom',
        path: ['models'],
        message: 'Add at least one model before saving this Agent.',
      });
    }
    for (const name of named) {
      if (modelClassifications[name]?.length) continue;
      addIssue({
        code: 'custom',
        path: ['modelClassifications', name],
        message: `Classify ${name} before saving this Agent.`,
      });
    }
  });
}

export const contracts = () => ({
  list: answers<readonly ProviderConfig[]>(),
  /** Also stores the models that it found. */
  test: takes(idSchema).answers<ProviderTestResult>(),
  /** Tries out what the form holds, before it is saved. Nothing is stored. */
  testDraft: takes(draftSchema).answers<ProviderTestResult>(),
  /** Makes it the user's default agent. */
  activate: takes(idSchema).answers<readonly ProviderConfig[]>(),
  /** Without an id it adds an agent. */
  update: takes(agentSchema).answers<ProviderConfig | undefined>(),
  remove: takes(idSchema).answers<readonly ProviderConfig[]>(),
  /** Measures what the model, or else the agent's default one, is good for. This takes minutes. */
  classify: takes(() =>
    idSchema().extend({ model: z.string().min(1).max(300).optional() }),
  ).answers<{ readonly capabilities: readonly CapabilityGrant[]; readonly model: string }>(),
  /** An empty list takes the model's classification away. */
  setModelClassifications: takes(() =>
    idSchema().extend({
      model: z.string().min(1).max(300),
      classifications: capabilitiesSchema(),
    }),
  ).answers<ProviderConfig>(),
});
