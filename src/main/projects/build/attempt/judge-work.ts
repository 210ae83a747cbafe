import type { CommandEvidence } from '#shared/agent/run-hooks';
import type { QualityGateEvidence, QualityGateRun } from '#shared/projects/quality-gates';
import type { SpecAssuranceResult, SpecCompletionContract } from '#shared/records/project';
import type { WorkspaceOutputState } from '#shared/worker-calls/scan';

import { isCommandPermitted } from '../../../agents/tools/commands/policy-checked-command';
import { metricsRepo } from '../../../database/repos/metrics-repo';
import { projectSpecRepo } from '../../../database/repos/project-spec-repo';
import { ProjectQualityGateError } from '../../build-errors';
import { implementationGateFailures, isEnvironmentOnlyFailure } from '../../quality/gate-failures';
import { projectQualityGateService } from '../../quality/project-quality-gate-service';
import { unrunnableVerificationCommands } from '../../quality/spec-repair';
import { pathsToRemove } from '../../texts/expected-paths';
import { verifySpecCompletion } from '../../texts/verify-spec-completion';
import { type Build, failIfPausing } from '../build';
import type { OpenAttempt } from './open-attempt';

/** What was found out about the work of an agent, whatever it says itself. */
export interface Verdict {
  readonly assurance: SpecAssuranceResult;
  readonly gateError: ProjectQualityGateError | null;
  /** What the agent can put right of it. */
  readonly gateFailures: readonly QualityGateEvidence[];
  readonly gateEvidence: readonly QualityGateEvidence[];
}

export interface Work {
  readonly contract: SpecCompletionContract;
  readonly after: WorkspaceOutputState;
  readonly changedFiles: readonly string[];
  /** Whether these are from the build of an older text, and the agent changed nothing. */
  readonly isUnchanged?: boolean;
  readonly agentCommands: readonly CommandEvidence[];
}

export const hasPassed = ({ gateError, assurance }: Verdict): boolean =>
  !gateError && (assurance.status === 'verified' || assurance.status === 'partially_verified');

/** Runs the checks of the project for a spec, and compares its files with what it asks for. */
export async function judgeWork(build: Build, attempt: OpenAttempt, work: Work): Promise<Verdict> {
  const { run, gateError } = await runGates(build, attempt, work);
  // Checks that were stopped say nothing about the work.
  failIfPausing(build);
  return {
    gateError,
    gateFailures: gateError ? implementationGateFailures(run.evidence) : [],
    gateEvidence: run.evidence,
    assurance: await inspect(attempt, work, run.evidence),
  };
}

async function runGates(
  { projectId }: Build,
  { project: { workspaceRoot }, spec, context, policy }: OpenAttempt,
  { contract, changedFiles }: Work,
): Promise<{ run: QualityGateRun; gateError: ProjectQualityGateError | null }> {
  try {
    const run = await projectQualityGateService.run({
      projectId,
      workspaceRoot,
      stage: 'spec',
      ctx: context,
      policy,
      specId: spec.id,
      contract,
      changedFiles,
    });
    return { run, gateError: null };
  } catch (error) {
    if (!(error instanceof ProjectQualityGateError) || isEnvironmentOnlyFailure(error.result)) {
      throw error;
    }
    return { run: error.result, gateError: error };
  }
}

/**
 * Not every new text needs new code. When the agent leaves everything as it is, the files of the last
 * build count if they are all that the spec asks for.
 */
export async function acceptUnchanged(
  attempt: OpenAttempt,
  verdict: Verdict,
  work: Work,
): Promise<Verdict> {
  const { builtBefore: changedFiles } = attempt;
  if (verdict.gateError || work.changedFiles.length > 0 || changedFiles.length === 0) {
    return verdict;
  }
  const unchanged = { ...work, changedFiles, isUnchanged: true };
  const assurance = await inspect(attempt, unchanged, verdict.gateEvidence);
  const accepted = { ...verdict, assurance };
  return hasPassed(accepted) ? accepted : verdict;
}

/** Compares the files with the contract, given what the commands said. */
export async function inspect(
  { project, spec, policy, text }: OpenAttempt,
  { contract, after, changedFiles, isUnchanged, agentCommands }: Work,
  evidence: readonly QualityGateEvidence[],
): Promise<SpecAssuranceResult> {
  const startedAt = performance.now();
  const gateCommands = evidence.map(({ gate, exitCode, outputSummary }) => ({
    command: gate.command,
    exitCode: exitCode ?? 1,
    outputSummary,
  }));
  const result = await verifySpecCompletion({
    contract,
    workspaceRoot: project.workspaceRoot,
    after,
    changedFiles,
    filesToRemove: pathsToRemove(text),
    isUnchanged,
    commandEvidence: [...agentCommands, ...gateCommands],
    dependencyStatuses: new Map(
      projectSpecRepo.listByProject(project.id).map(({ id, status }) => [id, status]),
    ),
    unrunnableCommands: unrunnableVerificationCommands({
      required: contract.verificationCommands,
      isPermitted: (command) => isCommandPermitted(policy, command),
      agentEvidence: agentCommands,
      gateEvidence: evidence,
    }),
  });
  const took = Math.round(performance.now() - startedAt);
  metricsRepo.record('project.spec.assurance.duration.ms', took, spec.id);
  return result;
}
