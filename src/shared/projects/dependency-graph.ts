import type { ProjectSpec } from '#shared/records/project';

/** Which spec of a project needs which other one first. */
export interface ProjectDependencyGraph {
  readonly version: 1;
  readonly projectId: string;
  /** One more each time that it is worked out anew. */
  readonly revision: number;
  readonly fingerprint: string;
  readonly generatedAt: string;
  /** It has no cycle. */
  readonly valid: boolean;
  readonly nodes: readonly SpecNode[];
  readonly edges: readonly SpecEdge[];
  readonly conflicts: readonly FileConflict[];
  /** Each begins and ends with the same spec. */
  readonly cycles: readonly (readonly string[])[];
  readonly criticalPath: readonly string[];
  readonly parallelGroups: readonly (readonly string[])[];
  /** The order of building. */
  readonly orderedSpecIds: readonly string[];
}

export interface SpecNode {
  readonly specId: string;
  readonly title: string;
  readonly order: number;
  readonly status: ProjectSpec['status'];
  readonly expectedPaths: readonly string[];
  readonly requiredSymbols: readonly string[];
  readonly rulesApplied: number;
  readonly skillsApplied: number;
  readonly ruleHashes: readonly string[];
  readonly skillFiles: readonly string[];
  readonly critical: boolean;
  readonly depth: number;
}

export interface SpecEdge {
  readonly id: string;
  /** The one that has to be done first. */
  readonly fromSpecId: string;
  readonly toSpecId: string;
  readonly kind: 'explicit' | 'architecture' | 'file_conflict' | 'manual';
  readonly reason: string;
  readonly path?: string;
  readonly editable: boolean;
}

/** A file that several specs write. */
export interface FileConflict {
  readonly id: string;
  readonly path: string;
  readonly specIds: readonly string[];
  readonly resolution: 'serialized';
  readonly reason: string;
}
