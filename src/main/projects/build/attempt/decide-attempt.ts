/*
 * Settles an attempt at a spec once its rounds are over. The verdict is folded into one assurance
 * record, which is stored and audited first, so that a failure leaves its evidence behind too.
 * After that the attempt either throws the reason that comes first in a fixed order, or is
 * completed: the spec is marked as built, its checkpoint closed, its remembered failure dropped,
 * and the result added to the project's memory and reported.
 */
import { inSingleBlanks } from '#shared/agent/texts';
import type { ProjectSpec, SpecAssuranceResult } from '#shared/records/project';
import { redactSensitiveData } from '#shared/redaction/sensitive-text';
import { startOf } from '#shared/text/start-of';

import { recordAudit } from '../../../audit/audit';
import { ProjectAssuranceError } from '../../build-errors';
import { lastSpecFailures } from '../../build-registry';
import { specCheckpointService } from '../../checkpoints/spec-checkpoint-service';
import { appendSpecMemory } from '../../specs/project-memory';
import { updateSpecAssurance } from '../../specs/spec-status';
import { specContentHash } from '../../texts/spec-files';
import { type Build, traceBuild } from '../build';
import { endAttempt } from '../endings';
import { unlessProcessEnds } from '../process-end';
import type { SpecStream } from '../spec-stream';
import type { Verdict } from './judge-work';
import type { OpenAttempt } from './open-attempt';

/**
 * Limits only the agent's own words. The assurance summary in front of them is kept whole.
 */
const MAX_REMEMBERED_SUMMARY = 500;

/** Why a session ended before its agent had finished. */
export interface SessionEnd {
  /**
   * Thrown again when the work has failed, so that the caller learns why the session stopped.
   */
  readonly error: unknown;
  /** For the next session. */
  readonly guidance: string;
}

/** What all rounds of an attempt came to. */
interface AttemptResult {
  readonly verdict: Verdict;
  /**
   * Null when the agent finished by itself. A session that ended early does not fail the attempt
   * if the work passes.
   */
  readonly ended: SessionEnd | null;
  /** What the agent says it has done. */
  readonly summary: string;
  /** The text that was built. */
  readonly text: string;
  readonly sessions: number;
  /**
   * Includes files kept from earlier attempts at the same text, not just those of this one.
   */
  readonly changedFiles: readonly string[];
  readonly startedAt: number;
}

/** Keeps the last verdict on a spec. Fails with the reason unless the spec is built. */
export async function decideAttempt(
  build: Build,
  { spec }: OpenAttempt,
  stream: SpecStream,
  result: AttemptResult,
): Promise<void> {
  // Comes before the first write, so nothing below is recorded if it throws.
  await unlessProcessEnds();
  const { projectId } = build;
  const { id: specId } = spec;
  const { verdict, ended } = result;
  const assurance = wholeAssurance(verdict, ended?.guidance);
  const { status, contractId, workspaceFingerprint } = assurance;
  updateSpecAssurance(specId, { assuranceStatus: status, assuranceResult: assurance });
  specCheckpointService.verification(specId, status);
  recordAudit({
    action: 'Project Spec Assurance Decided',
    newValue: {
      projectId,
      specId,
      status,
      contractId,
      workspaceFingerprint,
      mandatoryFailures: failedChecks(assurance, true),
      advisoryFailures: failedChecks(assurance, false),
    },
  });
  // The order decides which reason the caller sees. With failed gates and an ended session the
  // gate error is thrown, and the session's guidance survives only in the stored summary. A
  // blocked spec gets the assurance error even if its session ended early.
  if (verdict.gateError) throw verdict.gateError;
  if (status === 'failed' && ended) throw ended.error;
  if (status === 'failed' || status === 'blocked') throw new ProjectAssuranceError(assurance);
  complete(build, spec, stream, result, assurance);
}

const failedChecks = ({ checks }: SpecAssuranceResult, isMandatory: boolean): string[] =>
  checks
    .filter(({ passed, mandatory }) => !passed && mandatory === isMandatory)
    .map(({ id }) => id);

/** The verdict as it stays with the spec, with all that speaks against the work in one place. */
function wholeAssurance(
  { assurance, gateError, gateFailures }: Verdict,
  sessionEnd: string | undefined,
): SpecAssuranceResult {
  const hasFailed = gateError !== null || assurance.status === 'failed';
  const reason = gateError?.message ?? assurance.summary;
  // Work that did not fail keeps its plain summary, even when the session ended early.
  const summary =
    sessionEnd && hasFailed
      ? `The agent's session ended before it finished (${sessionEnd}) ${reason}`
      : reason;
  if (!gateError) return { ...assurance, summary };
  // A gate "Tests" that runs `npm test` and exits with 1 reads "Tests (`npm test`) failed with
  // exit code 1". A null exit code leaves the last part out.
  const failures = gateFailures.map(({ gate, exitCode }) => {
    const exit = exitCode === null ? '' : ` with exit code ${exitCode}`;
    return `${gate.label} (\`${gate.command}\`) failed${exit}`;
  });
  // Being mandatory and not passed, this check shows up among the mandatory failures of the audit
  // record. The error's own message fills the detail when no failure is listed.
  const check = {
    id: 'quality_gates',
    label: 'Project quality checks passed',
    mandatory: true,
    passed: false,
    detail: failures.join('; ') || gateError.message,
  };
  // The status is failed here whatever the comparison of the files came to.
  return { ...assurance, status: 'failed', checks: [...assurance.checks, check], summary };
}

function complete(
  build: Build,
  { id: specId, title }: ProjectSpec,
  { emit, traceId }: SpecStream,
  { summary, text, sessions, changedFiles, startedAt }: AttemptResult,
  assurance: SpecAssuranceResult,
): void {
  const { status, contractId, workspaceFingerprint, checks } = assurance;
  const durableFiles = changedFiles.length;
  // The hash is taken from the text that was built, possibly a reconciled one. A later attempt
  // compares it with the current text to see whether the files still count.
  endAttempt(build, specId, 'built', {
    message: null,
    builtHash: specContentHash(text),
    facts: {
      sessions,
      durableFiles,
      assuranceStatus: status,
      contractId,
      workspaceFingerprint,
      checksPassed: checks.filter(({ passed }) => passed).length,
      checksTotal: checks.length,
    },
  });
  specCheckpointService.complete(specId, status);
  // Otherwise the next attempt would be told about a failure that is over.
  lastSpecFailures.delete(specId);
  const files = assurance.changedFiles.map(({ path }) => path);
  // Redaction comes before the cut: a secret cut in half might no longer be recognised.
  const told = startOf(inSingleBlanks(redactSensitiveData(summary)), MAX_REMEMBERED_SUMMARY);
  appendSpecMemory(build.projectId, title, `${assurance.summary} ${told}`, files);
  // A spec that is only partially verified is built as well, but is reported as a warning that
  // asks for a look.
  const isVerified = status === 'verified';
  emit(
    'done',
    isVerified ? `Verified ${title}.` : `Implemented ${title} — assurance review requested.`,
    isVerified ? 'success' : 'warning',
    `${assurance.summary} ${summary}`.trim(),
    { progress: 100 },
  );
  traceBuild(build, {
    category: 'spec',
    name: `${title} ${isVerified ? 'completed' : 'implemented — assurance review requested'}`,
    status: isVerified ? 'ok' : 'info',
    parentId: traceId,
    specId,
    durationMs: Date.now() - startedAt,
    attributes: {
      sessions,
      durableFiles,
      assuranceStatus: status,
      advisoryReviews: failedChecks(assurance, false),
    },
  });
}
