/*
 * Folds a verdict into the one assurance record that is kept for a spec. Without a gate error the
 * checks and the status stay as they are; with one, the status becomes failed and a mandatory
 * check for the gates is added.
 */
import type { SpecAssuranceResult } from '#shared/records/project';

import type { Verdict } from './judge-work';

/** The verdict as it stays with the spec, with all that speaks against the work in one place. */
export function decidedAssurance(
  { assurance, gateError, gateFailures }: Verdict,
  sessionEnd: string | undefined,
): SpecAssuranceResult {
  const hasFailed = gateError !== null || assurance.status === 'failed';
  const summary =
    sessionEnd && hasFailed
      ? `The agent's session ended before it finished (${sessionEnd}) ${assurance.summary}`
      : assurance.summary;
  if (!gateError) return { ...assurance, summary };
  const failures = gateFailures.map(({ gate, exitCode }) => {
    const exit = exitCode === null ? '' : ` with exit code ${exitCode}`;
    return `${gate.label} (\`${gate.command}\`) failed${exit}`;
  });
  // Joins the failed gates with semicolons, or takes the error's message when none is listed.
  const check = {
    id: 'quality_gates',
    label: 'Project quality checks passed',
    mandatory: true,
    passed: false,
    detail: failures.join('; ') || gateError.message,
  };
  return {
    ...assurance,
    status: 'failed',
    checks: [...assurance.checks, check],
    summary: gateError.message,
  };
}
