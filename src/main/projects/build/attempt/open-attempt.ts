/*
 * Gathers all that an attempt at a spec starts from: the current text, the contract derived from
 * it, the state of the folder, the files that still count from before, the goal, the context and
 * the policy. The order matters. Earlier output is worked out before a new checkpoint attempt
 * begins, and the spec is marked as being implemented only once the checkpoint allows it. A number
 * shared with the running attempt then ties each recorded action to its session.
 */
import { hash } from 'node:crypto';

import type { AgentPermissionPolicy } from '#shared/agent/permissions';
import type { AgentActionCheckpoint } from '#shared/agent/run-hooks';
import { serviceName } from '#shared/ai/provider-label';
import type { Project, ProjectSpec, SpecCompletionContract } from '#shared/records/project';
import type { WorkspaceOutputState } from '#shared/worker-calls/scan';
import type { StepContext } from '#shared/workflow/step-context';

import { checkpointActionFingerprint } from '../../../agents/session/checkpoint';
import { fileChangeRepo } from '../../../database/repos/file-change-repo';
import { projectRepo } from '../../../database/repos/project-repo';
import { projectSpecRepo } from '../../../database/repos/project-spec-repo';
import { captureWorkspaceOutputState } from '../../../workspaces/output-state';
import { SpecCheckpointCorruptError, SpecCheckpointDivergedError } from '../../build-errors';
import { lastSpecFailures } from '../../build-registry';
import { describeDivergence } from '../../checkpoints/describe-divergence';
import type { CheckpointResumeAssessment } from '../../checkpoints/spec-checkpoint';
import { specCheckpointService } from '../../checkpoints/spec-checkpoint-service';
import { durableContinuation, previousAttempt } from '../../specs/goal/goal-additions';
import { buildSpecGoal } from '../../specs/goal/spec-goal';
import { projectDependencyGraphService } from '../../specs/project-dependency-graph-service';
import { readDocument } from '../../specs/project-texts';
import { updateSpecAssurance } from '../../specs/spec-status';
import { deriveSpecCompletionContract } from '../../texts/completion-contract';
import { normalizeRelativePath } from '../../texts/expected-paths';
import { specContentHash } from '../../texts/spec-files';
import { agentContext, buildPolicy } from '../agent-context';
import { type Build, traceBuild } from '../build';
import type { SpecStream } from '../spec-stream';

/** What an attempt begins with. */
export interface OpenAttempt {
  readonly project: Project;
  readonly spec: ProjectSpec;
  /** The text from which the spec is built. */
  readonly text: string;
  /**
   * As derived at the opening. The running attempt keeps its own copy, which may be replaced when
   * the spec's file list is reconciled.
   */
  readonly contract: SpecCompletionContract;
  /**
   * Stays the same for the whole attempt, and each repair goal starts from it again.
   */
  readonly goal: string;
  /**
   * One object for all rounds, so what is put into its bag is seen by later ones.
   */
  readonly context: StepContext;
  readonly policy: AgentPermissionPolicy;
  /** What the folder held before the agent came. */
  readonly initial: WorkspaceOutputState;
  /** What earlier attempts at the same text have written. */
  readonly retained: readonly string[];
  /** What builds of the spec have written, whatever its text was. */
  readonly builtBefore: readonly string[];
  /** Numbers the sessions of the attempt for what its agent records. */
  readonly session: { current: number };
}

/** Reads what a spec asks for, and opens an attempt that goes on where the last one was paused. */
export async function openAttempt(
  build: Build,
  queued: ProjectSpec,
  stream: SpecStream,
): Promise<OpenAttempt> {
  const { projectId, rules, skills } = build;
  const project = projectRepo.get(projectId);
  if (!project) throw new Error(`Project ${projectId} not found`);
  const allSpecs = projectSpecRepo.listByProject(projectId);
  // The queued record may be out of date by the time its turn comes, so the stored one is
  // preferred.
  const spec = allSpecs.find(({ id }) => id === queued.id) ?? queued;
  const text = (await readDocument(project, spec.fileName)) ?? '';
  // A text of nothing but blanks counts as empty. This fails before a checkpoint is opened or a
  // status is changed.
  if (!text.trim()) {
    throw new Error(
      `The specification file "${spec.fileName}" is missing or empty. Add clear requirements to the spec before retrying; Orvane will not invent implementation requirements.`,
    );
  }
  const sources = { spec, allSpecs, rules, skills };
  const contract = contractOf(build, { ...sources, content: text });
  // The baseline of the attempt: files count as its work only where they differ from this state at
  // the end.
  const initial = await captureWorkspaceOutputState(project.workspaceRoot);
  const isThere = (path: string) => initial.has(path);
  const builtBefore = builtOutput(spec).filter(isThere);
  // Has to be read before the checkpoint is opened below, because it looks at the latest
  // checkpoint, which must still be that of the attempt before. Files that are gone from the
  // folder drop out.
  const retained = earlierOutput(spec, text, contract, builtBefore).filter(isThere);
  // Throws when the checkpoint is corrupt or has diverged, so the spec's contract and last result
  // are not replaced in that case.
  const resumed = await openCheckpoint(build, project, spec, contract, stream);
  updateSpecAssurance(spec.id, {
    assuranceStatus: 'implementing',
    completionContract: contract,
    assuranceResult: null,
  });
  // With another decision the agent hears nothing of the last checkpoint, neither in its goal nor
  // through the actions it has done.
  const goesOn = resumed.decision === 'continue' || resumed.decision === 'reconciled';
  const failure = lastSpecFailures.get(spec.id);
  // The parts are joined without a separator, and those that do not apply are empty.
  const goal = [
    buildSpecGoal({
      ...sources,
      project,
      content: text,
      contract,
      existingFiles: [...initial.keys()],
    }),
    failure ? previousAttempt(failure) : '',
    goesOn ? durableContinuation(resumed) : '',
  ].join('');

  // The same object goes into the recorder of actions and into the attempt. A copy would leave the
  // recorder at session 1 for good.
  const session = { current: 1 };
  // The third of five specs is told as "3 of 5". A queued spec that is not in the list gives -1 +
  // 1 = 0, which is shown as "?".
  const place = allSpecs.indexOf(spec) + 1;
  tellBeginning(build, stream, spec, `${place || '?'} of ${allSpecs.length}`, allSpecs.length);
  return {
    project,
    spec,
    text,
    contract,
    goal,
    context: {
      ...agentContext(build, project, spec, stream),
      ...memoryOfActions(project, spec, goesOn ? resumed : null, session),
    },
    policy: buildPolicy(build),
    initial,
    retained,
    builtBefore,
    session,
  };
}

/**
 * Derives the contract from whatever text it is given, so it serves both the opening and the check
 * of a reconciled text. A prerequisite without a node in the graph goes by its id instead of a
 * title.
 */
export function contractOf(
  { graph }: Build,
  sources: Omit<Parameters<typeof deriveSpecCompletionContract>[0], 'dependencies'>,
): SpecCompletionContract {
  const titles = new Map(graph.nodes.map(({ specId, title }) => [specId, title]));
  const dependencies = projectDependencyGraphService
    .prerequisites(graph, sources.spec.id)
    .map((specId) => ({ specId, title: titles.get(specId) ?? specId }));
  return deriveSpecCompletionContract({ ...sources, dependencies });
}

/**
 * Empty for a spec that was never built. What its failed attempts wrote is considered separately
 * in earlierOutput.
 */
const builtOutput = ({ id, builtHash }: ProjectSpec): string[] =>
  builtHash ? fileChangeRepo.listByTask(id).map(({ file }) => normalizeRelativePath(file)) : [];

/**
 * The files that came from the same text: nobody has to write them again. Those of another text prove
 * nothing by themselves.
 */
function earlierOutput(
  { id, builtHash, completionContract, assuranceResult }: ProjectSpec,
  text: string,
  { contractId }: SpecCompletionContract,
  builtBefore: readonly string[],
): string[] {
  // Two hashes are in play. The stored contract is compared by plain SHA-256 of the text, while
  // builtHash was written with specContentHash and has to be compared with the same function.
  const isFailedText = completionContract?.specContentHash === hash('sha256', text);
  const built = builtHash === specContentHash(text) ? builtBefore : [];
  const failed = isFailedText ? (assuranceResult?.changedFiles ?? []) : [];
  const last = specCheckpointService.latest(id);
  // openCheckpoint stores the contract's id as the guidance fingerprint, so an equal id means that
  // the checkpoint was made for the same contract.
  const written = last?.guidanceFingerprint === contractId ? last.touchedPaths : [];
  // The same path can come from more than one source here. Duplicates go when the attempt puts its
  // changed files together.
  return [...built, ...failed.map(({ path }) => path), ...written].map(normalizeRelativePath);
}

async function openCheckpoint(
  build: Build,
  { id: projectId, workspaceRoot, memory }: Project,
  { id: specId }: ProjectSpec,
  contract: SpecCompletionContract,
  { traceId }: SpecStream,
): Promise<CheckpointResumeAssessment> {
  const { agents, options } = build;
  const { providerName, id, model } = agents.providers[0];
  const { rules, skills } = contract.guidance;
  const ruleHashes = rules.map((rule) => rule.hash);
  // Begins the new attempt and assesses the last one in a single call. The provider, model and
  // hashes describe what this attempt works with.
  const assessment = await specCheckpointService.beginAttempt({
    projectId,
    specId,
    workspaceRoot,
    provider: providerName || id,
    model,
    protocol: agents.protocol,
    // Other specs may change while this one is paused: that is what people pause for.
    guidanceFingerprint: contract.contractId,
    verificationState: 'implementing',
    resolution: options.checkpointResolution,
    provenance: {
      ruleHashes,
      skillHashes: skills.map(({ fileName, contentHash }) => `${fileName}:${contentHash}`),
      memoryHash: hash('sha256', memory ?? ''),
      modelDigest: agents.profile?.modelDigest ?? null,
      runtimeVersion: agents.profile?.runtimeVersion ?? null,
    },
  });
  const { decision, changedPaths, conflictingPaths, safeUserPaths } = assessment;
  const isBlocked = decision === 'diverged' || decision === 'corrupt';
  // Traced before the throws below, so a resume that was blocked can be found in the trace too.
  // Without an earlier checkpoint there is nothing to report.
  if (decision !== 'none') {
    traceBuild(build, {
      category: 'checkpoint',
      name: 'Durable checkpoint resume assessed',
      status: isBlocked ? 'blocked' : 'ok',
      parentId: traceId,
      specId,
      attributes: {
        decision,
        changedPaths: changedPaths.length,
        conflictingPaths: conflictingPaths.length,
        safeUserPaths: safeUserPaths.length,
      },
    });
  }
  if (decision === 'corrupt') throw new SpecCheckpointCorruptError();
  if (decision === 'diverged') {
    // The assessment travels with the error, along with its description.
    throw new SpecCheckpointDivergedError(describeDivergence(assessment), assessment);
  }
  return assessment;
}

/** Keeps what the agent changes, and lets it know what an attempt before has done. */
function memoryOfActions(
  { workspaceRoot }: Project,
  { id: specId }: ProjectSpec,
  resumed: CheckpointResumeAssessment | null,
  session: OpenAttempt['session'],
): Pick<StepContext, 'checkpointAgentAction' | 'hasCheckpointedAgentAction'> {
  // Without a checkpoint to go on from the argument is undefined, which makes an empty set.
  const done = new Set(resumed?.checkpoint?.completedActionIds.map(checkpointActionFingerprint));
  // When the set is empty the function is left out altogether, as spreading false adds nothing.
  return {
    ...(done.size > 0 && { hasCheckpointedAgentAction: (fingerprint) => done.has(fingerprint) }),
    async checkpointAgentAction({
      id,
      action,
      paths,
      openEndedMutation,
      summary,
    }: AgentActionCheckpoint) {
      // The session number keeps equal ids of different sessions apart: action "a7" of session 2
      // is kept as "2:a7". It is read at the time of the call, not when the context is made.
      const isKept = await specCheckpointService.recordAction({
        specId,
        workspaceRoot,
        actionId: `${session.current}:${id}`,
        action,
        paths,
        openEndedMutation,
        summary,
        verificationState: 'implementing',
      });
      // An attempt that has been overtaken by a newer one must not go on as if its actions were
      // kept.
      if (!isKept) throw new Error('This attempt is no longer the latest one of its spec.');
    },
  };
}

/**
 * Sends the opening messages with progress 8, 12 and 16, below the values that the rounds report
 * later.
 */
function tellBeginning(
  { agents, rules, skills }: Build,
  { emit }: SpecStream,
  { title, fileName }: ProjectSpec,
  place: string,
  specCount: number,
): void {
  const [agent] = agents.providers;
  emit('running', `Starting spec ${place}: ${title}`, 'status', fileName, { progress: 8 });
  emit(
    'running',
    `Using ${serviceName(agent)} / ${agent.model || 'no verified model'}`,
    'model',
    'This selected provider and model will be used for every agent turn in this spec.',
    { progress: 12 },
  );
  emit(
    'running',
    'Loaded project guidance',
    'thought',
    `${rules.length} cascading rule(s), ${skills.length} skill document(s), ${specCount} ordered spec file(s).`,
    { progress: 16 },
  );
}
