/** Whether a project can be built, and what stands in the way. */
export interface ProjectIntakeContract {
  readonly version: 1;
  readonly projectId: string;
  readonly specCount: number;
  readonly skillCount: number;
  readonly ruleCount: number;
  readonly dependencyCount: number;
  readonly findings: readonly IntakeFinding[];
  /** Changes with any finding, and never because of a waiver. */
  readonly fingerprint: string;
  readonly compiledAt: string;
  /** No blocker is left without a waiver. */
  readonly ready: boolean;
  /** Without those that are waived. */
  readonly blockerCount: number;
  readonly warningCount: number;
  readonly waivedCount: number;
  readonly glossary: readonly {
    readonly term: string;
    readonly occurrences: number;
    readonly specIds: readonly string[];
  }[];
  readonly effectiveRuleSources: readonly { readonly text: string; readonly source: string }[];
}

export interface IntakeFinding {
  readonly id: string;
  /** Changes with the text that the finding is about. */
  readonly fingerprint: string;
  readonly category:
    | 'acceptance_criteria'
    | 'deliverable_ownership'
    | 'ambiguous_requirement'
    | 'duplicate_specification'
    | 'guidance_conflict'
    | 'dependency_cycle'
    | 'file_ownership_conflict';
  readonly severity: 'blocker' | 'warning' | 'info';
  readonly title: string;
  readonly detail: string;
  readonly recommendation: string;
  readonly specIds: readonly string[];
  readonly sources: readonly string[];
  readonly waiver: IntakeWaiver | null;
}

/** The user's word that a project may be built in spite of a finding. */
export interface IntakeWaiver {
  readonly findingId: string;
  readonly findingFingerprint: string;
  readonly reason: string;
  readonly actor: string;
  readonly createdAt: string;
}

/** What was done to the specs of a project before its build, by their titles. */
export interface BuildPreparation {
  readonly contract: ProjectIntakeContract;
  readonly repaired: readonly string[];
  /** Drafts that AI completed. */
  readonly drafted: readonly string[];
}
