import {
  MODEL_CAPABILITIES,
  type AgentPurpose,
  type CapabilityGrant,
  type ModelCapability,
  type ModelClassifications,
  type ModelProbeCheck,
  type StoredProvider,
} from '#shared/records/provider';

export const MODEL_CAPABILITY_SHORT_LABELS: Readonly<Record<ModelCapability, string>> = {
  general: 'Chat',
  coding: 'Coding',
  reasoning: 'Reasoning',
  vision: 'Vision',
  embedding: 'Embeddings',
};

/** The checks that a model must pass for a capability. Without any, its name alone decides. */
export const CAPABILITY_REQUIREMENTS: Readonly<
  Record<ModelCapability, readonly ModelProbeCheck['id'][]>
> = {
  general: ['structured_output', 'context_retention'],
  coding: ['structured_output', 'context_retention', 'tool_action', 'file_edit', 'error_recovery'],
  reasoning: ['context_retention', 'multi_step_reasoning', 'error_recovery'],
  vision: [],
  embedding: [],
};

export const STRUCTURAL_CAPABILITIES = ['embedding', 'vision'] as const satisfies ModelCapability[];

export const MEASURABLE_CAPABILITIES = MODEL_CAPABILITIES.filter(
  (capability) => CAPABILITY_REQUIREMENTS[capability].length > 0,
);

/** A model serves a purpose when it has one of these capabilities. */
export const PURPOSE_CAPABILITIES: Readonly<Record<AgentPurpose, readonly ModelCapability[]>> = {
  assistant: ['general'],
  project_build: ['coding'],
  automation: ['general', 'reasoning'],
  knowledge_retrieval: ['embedding'],
};

/** Beginnings of words, and whole words, that tell what a model is made for. */
export const NAME_HINTS: readonly {
  readonly capability: ModelCapability;
  readonly stems: readonly string[];
  readonly tokens: readonly string[];
}[] = [
  {
    capability: 'embedding',
    stems: ['embed', 'nomic-embed', 'text-embedding', 'minilm'],
    tokens: ['bge', 'gte', 'e5'],
  },
  { capability: 'coding', stems: ['code', 'starcoder', 'devstral'], tokens: [] },
  {
    capability: 'vision',
    stems: ['vision', 'llava', 'bakllava', 'moondream', 'minicpm-v', 'pixtral', 'multimodal'],
    tokens: ['vl'],
  },
  {
    capability: 'reasoning',
    stems: ['reason', 'thinking', 'qwq'],
    tokens: ['r1', 'o1', 'o3', 'o4'],
  },
];

/** What a model's name says that it can do. Every chat model counts as a general one. */
export function declaredCapabilitiesFromModelName(model: string): ModelCapability[] {
  const name = model.trim().toLowerCase();
  if (!name) return [];
  const hinted = NAME_HINTS.filter(({ stems, tokens }) => {
    const words = [...stems, ...tokens.map((token) => `${token}(?![a-z0-9])`)];
    return new RegExp(`(?<![a-z0-9])(?:${words.join('|')})`).test(name);
  }).map(({ capability }) => capability);
  return hinted.includes('embedding') ? ['embedding'] : ['general', ...hinted];
}

/** Such a model has no chat, whatever else is said of it. */
export function isEmbeddingOnly(declared: readonly ModelCapability[]): boolean {
  return declared.includes('embedding');
}

/** What a model of the local catalogue can do. */
export function capabilitiesFromCatalogCategory(category: string): ModelCapability[] {
  switch (category) {
    case 'coder':
      return ['general', 'coding'];
    case 'reasoning':
    case 'vision':
      return ['general', category];
    case 'embedding':
      return ['embedding'];
    default:
      return ['general'];
  }
}

export function structuralCapabilitiesOf(model: string): ModelCapability[] {
  const declared = declaredCapabilitiesFromModelName(model);
  return STRUCTURAL_CAPABILITIES.filter((capability) => declared.includes(capability));
}

/** What the user approved the model for, or else what its name alone decides. */
export function effectiveModelCapabilities(
  classifications: ModelClassifications,
  model: string,
): ModelCapability[] {
  const approved = classifications[model] ?? [];
  return approved.length > 0 ? [...approved] : structuralCapabilitiesOf(model);
}

/** The user has yet to say what the model is for. */
export function isUnclassifiedModel(classifications: ModelClassifications, model: string): boolean {
  return effectiveModelCapabilities(classifications, model).length === 0;
}

export function modelHasClassification(
  classifications: ModelClassifications,
  model: string,
  capability: ModelCapability,
): boolean {
  return effectiveModelCapabilities(classifications, model).includes(capability);
}

/** Whether the user approved the model for a purpose. Its name does not count. */
export function modelMatchesPurpose(
  classifications: ModelClassifications,
  model: string,
  purpose: AgentPurpose,
): boolean {
  const approved = classifications[model] ?? [];
  return PURPOSE_CAPABILITIES[purpose].some((capability) => approved.includes(capability));
}

type ProviderModels = Pick<StoredProvider, 'model' | 'models'>;

/** The saved model if it is listed, or if nothing is; else the first listed one. */
export function defaultProviderModel(provider: ProviderModels | null | undefined): string | null {
  if (!provider) return null;
  const { models } = provider;
  const saved = provider.model?.trim() ?? '';
  return (models.length === 0 || models.includes(saved) ? saved : models[0]) || null;
}

/** The default model, then the other listed ones. */
export function providerModelsDefaultFirst(provider: ProviderModels | null | undefined): string[] {
  const first = defaultProviderModel(provider);
  return first ? [first, ...(provider?.models ?? []).filter((name) => name !== first)] : [];
}

/** The models that the user approved for a purpose, the default one first. */
export function modelsForPurpose(
  provider: Pick<StoredProvider, 'model' | 'models' | 'modelClassifications'>,
  purpose: AgentPurpose,
): string[] {
  return providerModelsDefaultFirst(provider).filter((model) =>
    modelMatchesPurpose(provider.modelClassifications, model, purpose),
  );
}

/** False before the first model was classified: purposes then rule nothing out. */
export function classificationInUse(
  providers: readonly { readonly modelClassifications: ModelClassifications }[],
): boolean {
  return providers.some(({ modelClassifications }) =>
    Object.values(modelClassifications).some((capabilities) => capabilities.length > 0),
  );
}

/** The entries that name a model and at least one capability; with a list of models, only those. */
export function normalizeModelClassifications(
  value: unknown,
  allowedModels?: readonly string[],
): ModelClassifications {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return {};
  const entries = Object.entries(value)
    .map(([model, names]) => [model.trim(), knownCapabilities(names)] as const)
    .filter(([model, capabilities]) => model && capabilities.length > 0)
    .filter(([model]) => !allowedModels || allowedModels.includes(model));
  return Object.fromEntries(entries);
}

export function isCodingVerified(grants: readonly CapabilityGrant[]): boolean {
  return grants.some(({ capability, status }) => capability === 'coding' && status === 'verified');
}

const STATUS_ORDER: readonly CapabilityGrant['status'][] = ['verified', 'declared', 'failed'];

/** What was measured and passed first. */
export function sortGrants<Grant extends Pick<CapabilityGrant, 'capability' | 'status'>>(
  grants: readonly Grant[],
): Grant[] {
  const rank = ({ capability, status }: Grant) =>
    STATUS_ORDER.indexOf(status) * MODEL_CAPABILITIES.length +
    MODEL_CAPABILITIES.indexOf(capability);
  return grants.toSorted((one, other) => rank(one) - rank(other));
}

/** "Chat (verified), Coding (failed)" */
export function summarizeCapabilities(
  grants: readonly Pick<CapabilityGrant, 'capability' | 'status'>[],
): string {
  if (grants.length === 0) return 'Not classified yet.';
  return sortGrants(grants)
    .map(({ capability, status }) => `${MODEL_CAPABILITY_SHORT_LABELS[capability]} (${status})`)
    .join(', ');
}

function knownCapabilities(list: unknown): ModelCapability[] {
  if (!Array.isArray(list)) return [];
  const names = list.flatMap((item) => MODEL_CAPABILITIES.filter((name) => name === item));
  return [...new Set(names)];
}
