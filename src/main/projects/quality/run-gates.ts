/*
 * Runs the chosen gates in order, turns the text that each command leaves behind into an evidence
 * record, and draws one status for the whole run from those records. Success is read from the exit
 * code found in the text, so a command that could not start and one that failed take the same
 * path. Before a gate's command runs, the dependencies of the project folder and of the gate's
 * module are restored, at most once per folder in a run. A cancelled run keeps the evidence
 * gathered so far but does not pass while gates are left without a record.
 */
import { randomUUID } from 'node:crypto';
import { stripVTControlCharacters } from 'node:util';

import type { AgentPermissionPolicy } from '#shared/agent/permissions';
import { messageOf } from '#shared/errors';
import type {
  QualityGate,
  QualityGateEvidence,
  QualityGateRun,
} from '#shared/projects/quality-gates';
import type { StepContext } from '#shared/workflow/step-context';

import { runPolicyCheckedCommand } from '../../agents/tools/commands/policy-checked-command';
import { DEPENDENCY_RESTORE_TIMEOUT_MS, exitCodeIn } from '../../agents/tools/commands/run-command';
import { createLogger } from '../../core/logger';
import { resolveInWorkspace } from '../../security/path-guard';
import { dependencyRestoreCommand } from '../../toolchains/dependency-restore';
import { toolchainProvisioningService } from '../../toolchains/toolchain-provisioning-service';
import { runService } from '../../workspaces/run/run-service';
import { storeEvidence } from './gate-evidence';
import { classifyQualityGateFailure, gateOutputSummary } from './gate-output';
import { missingTool } from './missing-tool';
import type { GateSelection } from './select-gates';

/**
 * The same object can serve to select the gates and to run them; of the selection part, only the
 * stage and the spec id are read here.
 */
export interface QualityGateRunInput extends GateSelection {
  readonly projectId: string;
  readonly workspaceRoot: string;
  readonly ctx: StepContext;
  readonly policy: AgentPermissionPolicy;
}

const log = createLogger('quality-gates');

/** Some of them watch for changes otherwise, and never end. */
const TEST = /test/i;

/**
 * Text without an exit code, such as an error message, gives null, which is not 0 and so does not
 * pass.
 */
const parseExitCode = (output: string): number | null => exitCodeIn(output) ?? null;

/** Runs one gate after the other, also after failures, and keeps what each said. */
export async function runGates(
  gates: readonly QualityGate[],
  input: QualityGateRunInput,
): Promise<QualityGateRun> {
  const { projectId, specId = null, stage, ctx } = input;
  const runId = randomUUID();
  // A function and not a value, because a cancel can arrive while a command runs; it is asked
  // again before each gate, after it, and for the final status.
  const hasEnded = () => ctx.signal.aborted || ctx.isCancelled();
  // A server that the agent has started may hold the port that the tests need.
  if (gates.length > 0) await runService.stop(ctx.task.id);

  // Made anew for each run, so a restore that failed in an earlier run is tried again.
  const modules = new Modules(input);
  const evidence: QualityGateEvidence[] = [];
  for (const gate of gates) {
    if (hasEnded()) break;
    const started = Date.now();
    const output = await modules.run(gate);
    const exitCode = parseExitCode(output);
    // The cancel state is read after the command has ended, so that a cancel during the command
    // reaches the classification.
    const failureClass = classifyQualityGateFailure(output, exitCode, hasEnded(), gate.command);
    const completed = Date.now();
    // Exit code 0 means passed, whatever the failure class says. Otherwise the class decides, and
    // one that STATUS does not list becomes failed. The output is redacted before it is
    // summarized, so the summary is drawn from redacted text.
    const item: QualityGateEvidence = {
      id: randomUUID(),
      runId,
      projectId,
      specId,
      gate,
      status: exitCode === 0 ? 'passed' : (STATUS[failureClass] ?? 'failed'),
      failureClass,
      exitCode,
      outputSummary: gateOutputSummary(ctx.redact(output)),
      startedAt: new Date(started).toISOString(),
      completedAt: new Date(completed).toISOString(),
      durationMs: completed - started,
    };
    // Stored within the loop, so what earlier gates showed is already kept when a later one is
    // cancelled.
    storeEvidence(item);
    evidence.push(item);
  }

  // With three gates and a cancel after two have passed, 2 is not 3 and the run does not pass. An
  // empty list of gates does pass. Failing advisory gates are ignored, but they too need a record.
  const mandatoryPassed =
    evidence.length === gates.length &&
    evidence.every(({ gate, status }) => gate.severity === 'advisory' || status === 'passed');
  // The order matters: a cancel after the last gate does not undo a pass, and a blocked gate
  // outweighs a cancel.
  const statusOfRun = () => {
    if (mandatoryPassed) return 'passed';
    if (evidence.some(({ status }) => status === 'blocked')) return 'blocked';
    return hasEnded() ? 'cancelled' : 'failed';
  };
  return { runId, projectId, specId, stage, status: statusOfRun(), mandatoryPassed, evidence };
}

const STATUS: Partial<Record<QualityGateEvidence['failureClass'], QualityGateEvidence['status']>> =
  { policy: 'blocked', cancelled: 'cancelled' };

/** The folders that gates run in, each made ready once. */
class Modules {
  /** What was said when the dependencies of a folder could not be had; empty when they could. */
  readonly #restored = new Map<string, string>();

  constructor(private readonly input: QualityGateRunInput) {}

  /** Answers what the gate's command wrote, or why it could not run. */
  async run({ command, moduleRoot }: QualityGate): Promise<string> {
    const { workspaceRoot } = this.input;
    try {
      const folder = resolveInWorkspace(workspaceRoot, moduleRoot);
      // The packages of a module may lie with those of the whole project.
      const project = resolveInWorkspace(workspaceRoot, '.');
      // One after the other, so that for a gate in the project folder itself the second call finds
      // the first one's result. Both notes are then the same text, and the Set below keeps one of
      // them.
      const notes = [await this.#restore(project), await this.#restore(folder)];
      const env: Record<string, string> = TEST.test(command) ? { CI: 'true' } : {};
      const output = await this.#execute(command, folder, undefined, env);
      // Failed restores are mentioned only when the gate fails too, ahead of its output, since
      // they may be the cause.
      return parseExitCode(output) === 0 ? output : [...new Set(notes), output].join('');
    } catch (error) {
      // Errors become text, for instance from a folder that cannot be resolved, so one gate that
      // cannot run does not end the loop over the others.
      return messageOf(error);
    }
  }

  async #restore(folder: string): Promise<string> {
    const known = this.#restored.get(folder);
    // Compared with undefined because the empty text is a result as well; a truthiness test would
    // restore a folder again for each gate.
    if (known !== undefined) return known;
    const command = dependencyRestoreCommand(folder);
    const failure = command ? await this.#failureOf(command, folder) : '';
    this.#restored.set(folder, failure);
    return failure;
  }

  async #failureOf(command: string, folder: string): Promise<string> {
    // A restore that throws is treated like one that fails: its message becomes the output, and
    // the gate still gets its try.
    const output = await this.#execute(command, folder, DEPENDENCY_RESTORE_TIMEOUT_MS).catch(
      messageOf,
    );
    const exitCode = parseExitCode(output);
    if (exitCode === 0) return '';
    log.warn('Could not restore the dependencies of a project', { command, folder });
    // What the machine lacks, the gate says itself.
    if (missingTool(command, output, exitCode)) return '';
    return `Before this, \`${command}\` failed:\n${output}\n\n`;
  }

  async #execute(
    command: string,
    folder: string,
    timeoutMs?: number,
    env?: Record<string, string>,
  ): Promise<string> {
    const { ctx, policy } = this.input;
    // Done for restore commands and gate commands alike, before the command starts.
    await toolchainProvisioningService.ensureRuntimeFor(command);
    return stripVTControlCharacters(
      await runPolicyCheckedCommand(command, folder, ctx, policy, timeoutMs, env),
    );
  }
}
