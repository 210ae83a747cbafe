/*
 * Turns the written inputs of a build step into options for the build and a run context that
 * points at the folder to build. `readBuildStep` is the way in: it gathers commands, variables,
 * sandbox choices and toolchain paths, then derives the run through `buildFolder`. The commands
 * bring variables of their own, which are merged with those that `readVariables` takes from the
 * step.
 */
import { SANDBOX_ENGINES, SANDBOX_MODES } from '#shared/toolchains/sandbox';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { JsonRecord } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';
import { templateReference } from '#shared/workflow/step-inputs';

import { StepInputs } from '../../step-kit/step-inputs';
import type { StepSettings } from '../../step-kit/step-settings';
import { resolveWorkflowRepoDir } from '../support/run-repository';
import { resolveStepToolchainPaths } from '../support/toolchain-paths';
import type { BuildRunOptions } from './run-build';

const DEFAULT_REPAIR_ATTEMPTS = 5;
const MAX_REPAIR_ATTEMPTS = 20;

/** What a build step says: how to build, and the run in the folder that is built. */
export function readBuildStep(
  step: WorkflowStep,
  context: StepContext,
  activity: string,
): { readonly options: BuildRunOptions; readonly run: StepContext } {
  const inputs = new StepInputs(step.inputs, context);
  // An empty input counts as not given, so the build sees undefined and not an empty string.
  const given = (name: string) => inputs.text(name) || undefined;
  const build = inputs.command('buildCommand');
  const test = inputs.command('testCommand');
  // Later spreads win: a variable that a command brings replaces one of the same name from `env`.
  const env = { ...readVariables(inputs), ...build.variables, ...test.variables };
  const { nodePath, pythonPath, javaPath } = resolveStepToolchainPaths(step.inputs, context);
  const attempts = Math.trunc(inputs.number('maxRepairAttempts') ?? DEFAULT_REPAIR_ATTEMPTS);
  // Keeps the number within 0 and 20 after its fraction is cut off: 3.9 becomes 3, -2 becomes 0,
  // and 50 becomes 20.
  const maxRepairAttempts = Math.min(Math.max(attempts, 0), MAX_REPAIR_ATTEMPTS);
  // A sandbox mode or engine that is not in its list becomes undefined. The context is copied one
  // level deep, so its own settings stay as they were while the bag is still shared.
  return {
    options: {
      buildCommand: build.command || undefined,
      testCommand: test.command || undefined,
      env: Object.keys(env).length > 0 ? env : undefined,
      sandboxMode: SANDBOX_MODES.find((mode) => mode === inputs.written('sandboxMode')),
      sandboxEngine: SANDBOX_ENGINES.find((engine) => engine === inputs.written('sandboxEngine')),
      sandboxImage: given('sandboxImage'),
      sandboxMemory: given('sandboxMemory'),
      sandboxCpus: given('sandboxCpus'),
      toolchainPaths: [nodePath, pythonPath, javaPath].filter(Boolean),
    },
    run: {
      ...context,
      workspaceDir: buildFolder(context, activity),
      settings: { ...context.settings, maxRepairAttempts },
    },
  };
}

/** The folder of the run's code. The log names it when it is not the whole workspace. */
export function buildFolder(context: StepContext, activity: string): string {
  const folder = resolveWorkflowRepoDir(context);
  if (folder !== context.workspaceDir) {
    context.log.info(`${activity} workspace resolved to repository: ${folder}`);
  }
  return folder;
}

/** One variable a line, as NAME=VALUE. A value that is filled in never begins another one. */
function readVariables(inputs: StepInputs): Record<string, string> {
  const written = inputs.written('env');
  // A made text is filled in before it is split, so it may bring several variables. Otherwise the
  // lines are split first.
  const isMade = written.includes('{{#') || templateReference(written) !== undefined;
  const lines = (isMade ? inputs.text('env') : written).split('\n');
  const pairs = lines.flatMap((line) => {
    // Only the first equals sign divides: `A=b=c` gives `b=c` to A.
    const [, name, value] = /^([^=]+)=(.*)$/.exec(line.trim()) ?? [];
    if (!name?.trim() || value === undefined) return [];
    return [[name.trim(), (isMade ? value : inputs.render(value)).trim()]];
  });
  return Object.fromEntries(pairs);
}

/** The same for the record of the step. */
export const buildCommands = (settings: StepSettings): JsonRecord => ({
  buildCommand: settings.shown('buildCommand', 'auto-detect'),
  testCommand: settings.shown('testCommand', 'none'),
  sandbox: settings.shown('sandboxMode', 'automatic'),
});
