/*
 * Judges a spec's failed verification and words the next task for its agent. The mandatory checks
 * that failed, together with the failed gates, decide whether another round makes sense, and the
 * same two lists become the sections of the goal text. A separate function explains which required
 * commands cannot run here. Nothing is stored or run: results come from the arguments alone, and
 * counting the rounds is left to the caller.
 */
import type { CommandEvidence } from '#shared/agent/run-hooks';
import type { QualityGateEvidence } from '#shared/projects/quality-gates';
import type { SpecAssuranceResult, SpecCompletionContract } from '#shared/records/project';

import { commandSatisfies } from '../texts/verification-commands';

type Check = SpecAssuranceResult['checks'][number];

/** Of one spec, after its first attempt. */
export const MAX_ASSURANCE_REPAIR_ROUNDS = 3;
/** These fail when the right work lies in other files. */
const PLACEMENT_CHECKS: readonly string[] = ['expected_deliverables', 'declared_file_ownership'];
/**
 * In characters, taken from the end of the output summary; a shorter summary is used whole.
 */
const MAX_OUTPUT_IN_GOAL = 1500;

/**
 * A missing result gives an empty list, so callers then decide by the gates alone.
 */
export const failedMandatoryChecks = (result: SpecAssuranceResult | null | undefined): Check[] =>
  result?.checks.filter(({ mandatory, passed }) => mandatory && !passed) ?? [];

/** Whether another round of the agent can help. */
export function isRepairable(
  result: SpecAssuranceResult | null | undefined,
  gateFailures: readonly QualityGateEvidence[],
): boolean {
  const failed = failedMandatoryChecks(result);
  // Comes before the counting, so a blocked verdict or a failed dependency check rules out a
  // repair even when other checks or gates failed too.
  if (result?.status === 'blocked' || failed.some(({ id }) => id === 'dependencies')) return false;
  return failed.length > 0 || gateFailures.length > 0;
}

/** Whether the work is there, and only not where the spec wants it. */
export function onlyPlacementFailed(
  result: SpecAssuranceResult | null | undefined,
  gateFailures: readonly QualityGateEvidence[],
): boolean {
  const failed = failedMandatoryChecks(result);
  // The length test is needed because `every` is true for an empty list. The last condition looks
  // through all checks, not just the mandatory ones, and a verdict without a `non_empty_output`
  // check does not count as placement only.
  return (
    gateFailures.length === 0 &&
    failed.length > 0 &&
    failed.every(({ id }) => PLACEMENT_CHECKS.includes(id)) &&
    result?.checks.find(({ id }) => id === 'non_empty_output')?.passed === true
  );
}

/** The commands that a spec asks for and that cannot run here, each with the reason. */
export function unrunnableVerificationCommands({
  required,
  isPermitted,
  agentEvidence,
  gateEvidence,
}: {
  readonly required: readonly string[];
  readonly isPermitted: (command: string) => boolean;
  readonly agentEvidence: readonly Pick<CommandEvidence, 'command' | 'exitCode'>[];
  readonly gateEvidence: readonly QualityGateEvidence[];
}): Map<string, string> {
  // Exit code 127 is what a shell reports for a command it cannot find. Gates show the same
  // through their failure class.
  const withoutTool = [
    ...agentEvidence.filter(({ exitCode }) => exitCode === 127).map(({ command }) => command),
    ...gateEvidence
      .filter(({ failureClass }) => failureClass === 'environment')
      .map(({ gate }) => gate.command),
  ];
  // The policy is asked first, so a command that is both forbidden and without its tool is
  // reported as forbidden.
  const reasonFor = (command: string): string | undefined => {
    if (!isPermitted(command)) return 'the project command policy does not permit it';
    // What was run comes first, what is required second: `go test ./...` with code 127 also
    // explains why `go test` cannot run.
    return withoutTool.some((actual) => commandSatisfies(actual, command))
      ? 'the tool it needs is not installed on this machine'
      : undefined;
  };
  // Commands without a reason are dropped. The map keeps the order of the required list, and a
  // command listed twice appears once.
  return new Map(
    required.flatMap((command) => {
      const reason = reasonFor(command);
      return reason ? [[command, reason] as const] : [];
    }),
  );
}

/** What an agent does about a failed check, by the check's id. */
const INSTRUCTIONS: Readonly<Record<string, (contract: SpecCompletionContract) => string>> = {
  expected_deliverables: placeFiles,
  declared_file_ownership: placeFiles,
  verification_commands: ({ verificationCommands }) =>
    `Run each of these commands with \`run_command\`, and fix the implementation until it exits 0: ${inBackticks(verificationCommands)}.`,
  structured_file_syntax: () =>
    'Rewrite the listed files so that they parse as valid JSON, YAML or XML.',
  non_empty_output: writeFiles,
  persisted_changes: writeFiles,
};

/**
 * A function declaration, because INSTRUCTIONS refers to it while the module is still loading; a
 * const arrow at this place would not be ready then. The same holds for `writeFiles`.
 */
function placeFiles({ expectedPaths }: SpecCompletionContract): string {
  const paths = inBackticks(expectedPaths.map(({ path }) => path));
  return `Create or complete the files at exactly these paths: ${paths}. Where the behaviour exists under another name, move it to the listed path or make the listed file the real implementation. Do not duplicate it.`;
}

function writeFiles(): string {
  return 'Nothing lasting was produced. Write the implementation to files with `write_file` or `patch_file`.';
}

/**
 * Can be a const, since it is called only once an instruction is built. Two texts a and b become
 * `a`, `b`.
 */
const inBackticks = (texts: readonly string[]): string =>
  texts.map((text) => `\`${text}\``).join(', ');

/** What is added to the goal of a spec when its agent gets another round. */
export function assuranceRepairGoal({
  assurance,
  gateFailures,
  contract,
  round,
  maxRounds,
}: {
  readonly assurance: SpecAssuranceResult | null | undefined;
  readonly gateFailures: readonly QualityGateEvidence[];
  readonly contract: SpecCompletionContract;
  /**
   * Only shown in the heading; it is not compared with `maxRounds` here.
   */
  readonly round: number;
  readonly maxRounds: number;
}): string {
  // The leading empty entry starts the text on a new line after the goal it is added to. Checks
  // come before gates, and a check whose id has no instruction is told by its label and detail
  // alone.
  return [
    '',
    `# Verification repair (round ${round} of ${maxRounds})`,
    'Your implementation was checked independently and has not passed yet. The work in the workspace is kept.',
    'Fix exactly the problems below, then call `finish`. Do not rewrite files that are already correct.',
    '',
    ...failedMandatoryChecks(assurance).flatMap(({ id, label, detail }) => [
      `## Failed: ${label}`,
      detail,
      ...(INSTRUCTIONS[id] ? [INSTRUCTIONS[id](contract)] : []),
      '',
    ]),
    ...gateFailures.flatMap((failure) => [
      `## Failed quality check: ${failure.gate.label}`,
      describeCommand(failure),
      ...fenced(failure.outputSummary.slice(-MAX_OUTPUT_IN_GOAL)),
      'Correct the code so that this check passes. You may run the same command to confirm it.',
      '',
    ]),
  ].join('\n');
}

/**
 * A gate `npm test` in `web` with code 1 gives "`npm test` in `web` exited with code 1. Output
 * (tail):". The project folder is not named, and without an exit code that part is left out.
 */
export function describeCommand({ gate, exitCode }: QualityGateEvidence): string {
  const exit = exitCode === null ? '' : ` exited with code ${exitCode}`;
  const where = gate.moduleRoot === '.' ? '' : ` in \`${gate.moduleRoot}\``;
  return `\`${gate.command}\`${where}${exit}. Output (tail):`;
}

/**
 * Lines rather than one text, so that callers can spread them into the list they join.
 */
export const fenced = (text: string): string[] => ['```', text, '```'];
