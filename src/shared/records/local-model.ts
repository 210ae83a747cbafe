import type { ModelCapabilityProfile } from '#shared/records/provider';

/** In the order in which they are listed. */
export const MODEL_CATEGORIES = [
  'general',
  'coder',
  'reasoning',
  'vision',
  'embedding',
  'lightweight',
] as const;
export type ModelCategory = (typeof MODEL_CATEGORIES)[number];

/** How well a model fits the memory of this machine. */
export type CompatibilityRating = 'optimal' | 'moderate' | 'exceeds_ram';

/** The memory of this machine in whole gigabytes. */
export interface MachineMemory {
  readonly systemRamGb: number;
  /** That of the graphics card; null when it cannot be told. */
  readonly vramGb: number | null;
}

/** What is known of a model before anybody has installed it. */
export interface KnownModel {
  readonly name: string;
  /** What the runtime calls it. */
  readonly tag: string;
  readonly description: string;
  /** 0 when no size is known. */
  readonly sizeBytes: number;
  /** "7B" */
  readonly parameterSize: string;
  readonly minRamGb: number;
  readonly category: ModelCategory;
  /** Good to begin with. */
  readonly isDefault: boolean;
}

export interface OllamaCatalogModel extends KnownModel {
  readonly isInstalled: boolean;
  readonly compatibilityRating: CompatibilityRating;
  /** The runtime's digest of an installed model. */
  readonly digest?: string;
  /** What the model was measured to be good for, as long as that still holds. */
  readonly capabilityProfile?: ModelCapabilityProfile;
}

/** The models that a runtime has or could have. */
export interface OllamaCatalog extends MachineMemory {
  readonly models: readonly OllamaCatalogModel[];
  readonly targetBaseUrl: string;
  /** Null when the runtime does not tell. */
  readonly runtimeVersion: string | null;
}

/** How a model that no catalogue knows fits this machine. All is null when its size is unknown. */
export interface CustomTagEstimate extends MachineMemory {
  readonly sizeBytes: number | null;
  readonly minRamGb: number | null;
  readonly compatibilityRating: CompatibilityRating | null;
}

export interface OllamaPullProgress {
  /** As the pull was asked for. */
  readonly tag: string;
  readonly status: string;
  readonly percent: number | null;
}

export interface OllamaRuntimeStatus {
  readonly reachable: boolean;
  /** Whether its address is on this machine. Only then the other two are known. */
  readonly isLocalTarget: boolean;
  readonly installed?: boolean;
  readonly running?: boolean;
}

/** One moment of an installation. "ready", "error" and "cancelled" end it. */
export interface OllamaRuntimeProgress {
  readonly status:
    'checking' | 'downloading' | 'installing' | 'starting' | 'ready' | 'error' | 'cancelled';
  readonly percent: number | null;
  readonly message: string;
}

/** The models that are being measured, one after another. */
export interface QualificationQueue {
  readonly running: string | null;
  readonly pending: readonly string[];
}

/** What came of measuring a local model: a profile or an error. */
export interface QualificationOutcome {
  readonly tag: string;
  readonly baseUrl: string;
  readonly profile: ModelCapabilityProfile | null;
  readonly error: string | null;
}
