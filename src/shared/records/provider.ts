import type { AgentPolicy } from '#shared/agent/policy';
import type { ProviderApiProtocol, ProviderName } from '#shared/providers';

/** What the user lets an agent do. */
export const AGENT_PURPOSES = [
  'assistant',
  'project_build',
  'automation',
  'knowledge_retrieval',
] as const;
export type AgentPurpose = (typeof AGENT_PURPOSES)[number];

export const MODEL_CAPABILITIES = [
  'general',
  'coding',
  'reasoning',
  'vision',
  'embedding',
] as const;
export type ModelCapability = (typeof MODEL_CAPABILITIES)[number];

/** What each model may be used for, by its exact name. */
export type ModelClassifications = Readonly<Record<string, readonly ModelCapability[]>>;

export interface ExtraHeader {
  readonly key: string;
  readonly value: string;
}

/** An AI provider as the user set it up; screens call it an agent. Its key never leaves the main process. */
export interface StoredProvider {
  readonly id: string;
  readonly providerName: ProviderName;
  readonly apiProtocol: ProviderApiProtocol | null;
  readonly baseUrl: string;
  readonly chatPath: string | null;
  readonly modelsPath: string | null;
  readonly extraHeaders: readonly ExtraHeader[];
  readonly allowInsecureTls: boolean | null;
  readonly hasApiKey: boolean;
  readonly apiKeyHeader: string | null;
  readonly apiKeyPrefix: string | null;
  /** The default model, one of `models`. */
  readonly model: string | null;
  readonly models: readonly string[];
  /** Limits of the user's plan; null means none. */
  readonly requestsPerMinute: number | null;
  readonly tokensPerMinute: number | null;
  readonly rateLimitMaxWaitMinutes: number | null;
  readonly customRequestTemplate: string | null;
  readonly customResponseTextPath: string | null;
  readonly customPromptTokensPath: string | null;
  readonly customCompletionTokensPath: string | null;
  /** Whether it is the user's default provider. */
  readonly active: boolean;
  readonly purposes: readonly AgentPurpose[];
  readonly declaredEmbeddingModel: boolean;
  readonly modelClassifications: ModelClassifications;
}

/** A provider as lists show it, with what is known about it beside its settings. */
export interface ProviderConfig extends StoredProvider {
  /** Milliseconds since the epoch. */
  readonly rateLimitedUntil: number | null;
  readonly agenticPolicy: AgentPolicy;
  /** Of the default model. */
  readonly capabilityProfile?: ModelCapabilityProfile | null;
  readonly modelCapabilityProfiles?: Readonly<Record<string, ModelCapabilityProfile>>;
  /** Then the user cannot change it. */
  readonly managedByOrganization?: boolean;
  readonly organizationName?: string | null;
}

/** What a model was measured to be good for. */
export interface ModelCapabilityProfile {
  readonly schemaVersion: number;
  readonly model: string;
  /** Both say "remote" for a hosted model. */
  readonly modelDigest: string;
  readonly runtimeVersion: string;
  readonly endpointFingerprint: string;
  readonly classifiedAt: string;
  readonly capabilities: readonly CapabilityGrant[];
  readonly checks: readonly ModelProbeCheck[];
  /** The passed checks, in percent. */
  readonly score: number;
  readonly recommendation: string;
}

export interface CapabilityGrant {
  readonly capability: ModelCapability;
  /** "declared" by the model's name or catalogue, and not measured. */
  readonly status: 'verified' | 'declared' | 'failed';
  readonly detail: string;
  readonly failedChecks?: readonly ModelProbeCheck['id'][];
}

export interface ModelProbeCheck {
  readonly id:
    | 'structured_output'
    | 'context_retention'
    | 'tool_action'
    | 'file_edit'
    | 'error_recovery'
    | 'multi_step_reasoning';
  readonly passed: boolean;
  readonly latencyMs: number;
  readonly detail: string;
}

/** How a provider answered a trial call. */
export interface ProviderTestResult {
  readonly ok: boolean;
  readonly message?: string;
  readonly latencyMs?: number;
  /** The models that answered. */
  readonly models?: readonly string[];
  readonly unavailableModels?: readonly string[];
  readonly diagnostics?: readonly {
    readonly label: string;
    readonly value: string;
    readonly status?: 'ok' | 'warn' | 'error';
  }[];
  readonly suggestions?: readonly string[];
}

/** How much an agent worked, and what went wrong. */
export interface ProviderStats {
  readonly id: string;
  readonly providerName: ProviderName;
  readonly baseUrl: string;
  readonly active: boolean;
  readonly runs: number;
  readonly tokensInput: number;
  readonly tokensOutput: number;
  readonly tokensTotal: number;
  readonly rateLimits: number;
  readonly errors: number;
  /** Newest first. */
  readonly recentErrors: readonly {
    readonly providerId: string;
    readonly providerName: ProviderName;
    readonly op: string;
    readonly message: string;
    readonly at: string;
  }[];
}
