/*
 * The input of compileProjectIntake and its checks, which pair each text with the spec or source
 * it came from so that findings can name it.
 */
import type { ProjectDependencyGraph } from '#shared/projects/dependency-graph';
import type { ProjectSpec } from '#shared/records/project';

/** What a project is judged by. */
export interface IntakeSources {
  readonly projectId: string;
  /** In the order of building. */
  readonly specs: readonly SpecText[];
  /**
   * Only reported and fingerprinted; no finding depends on it.
   */
  readonly skillCount: number;
  readonly rules: readonly IntakeRule[];
  /**
   * Edges are only counted, while cycles and conflicts become findings.
   */
  readonly graph: Pick<ProjectDependencyGraph, 'edges' | 'cycles' | 'conflicts'>;
}

export interface SpecText {
  readonly spec: Pick<ProjectSpec, 'id' | 'title' | 'fileName'>;
  readonly content: string;
}

export interface IntakeRule {
  readonly text: string;
  readonly source: string;
}
