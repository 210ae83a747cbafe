import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { ProjectDependencyGraph } from '#shared/projects/dependency-graph';
import type { ModelCapabilityProfile } from '#shared/records/provider';
import { WorkflowCancelledError } from '#shared/workflow/errors';

import {
  agentRunObservatoryService,
  type TraceEventInput,
} from '../../observability/agent-run-observatory-service';
import { cancellations, type ProjectRunOptions } from '../build-registry';
import type { SkillDocument } from '../texts/completion-contract';
import type { TracedBuild } from './endings';

/** One build of a project, as all of its steps know it. */
export interface Build extends TracedBuild {
  readonly options: ProjectRunOptions;
  readonly graph: ProjectDependencyGraph;
  readonly rules: readonly string[];
  readonly skills: readonly SkillDocument[];
  readonly agents: BuildAgents;
  /** Ends the build and all that it has started. */
  readonly controller: AbortController;
  /** What the user lets the agent do without asking, until the build ends. */
  readonly approvedKinds: Set<string>;
  /** Files that define scripts, as they were before the agent changed them, by their paths. */
  readonly scriptsBefore: Map<string, string>;
  /** Specs that were tried again without a word from the user. */
  readonly retried: Set<string>;
}

export interface BuildAgents {
  /** The first does all the work. */
  readonly providers: readonly [ResolvedProvider, ...ResolvedProvider[]];
  /** How its model was measured, if it was. */
  readonly profile: ModelCapabilityProfile | undefined;
  readonly protocol: 'schema_actions' | 'provider-default';
}

export const isPausing = ({ projectId, controller }: Build): boolean =>
  cancellations.has(projectId) || controller.signal.aborted;

export function failIfPausing(build: Build): void {
  if (isPausing(build)) throw new WorkflowCancelledError();
}

export const traceBuild = (
  { traceRunId }: TracedBuild,
  event: Omit<TraceEventInput, 'runId'>,
): string => agentRunObservatoryService.event({ runId: traceRunId, ...event }).id;
