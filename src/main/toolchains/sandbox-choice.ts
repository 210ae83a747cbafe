import type { RunSettings } from '#shared/workflow/step-context';

import { getSettings } from '../settings/settings';

type SandboxChoice = Pick<
  RunSettings,
  | 'buildSandboxMode'
  | 'buildSandboxEngine'
  | 'buildSandboxImage'
  | 'buildSandboxMemory'
  | 'buildSandboxCpus'
>;

/**
 * Where the commands of a step run: as it says itself, and else as the user's settings do. "Always in
 * a container" holds for every step, as its workflow may come from somebody else.
 */
export function chooseSandbox(given: SandboxChoice) {
  const own = getSettings();
  const { buildSandboxMode: mode = 'auto', buildSandboxEngine: engine = 'auto' } = given;
  const isFree = mode === 'auto' || own.buildSandboxMode === 'container';
  return {
    mode: isFree ? own.buildSandboxMode : mode,
    engine: engine === 'auto' ? own.buildSandboxEngine : engine,
    image: given.buildSandboxImage || own.buildSandboxImage || undefined,
    memory: given.buildSandboxMemory || own.buildSandboxMemory || undefined,
    cpus: given.buildSandboxCpus || own.buildSandboxCpus || undefined,
  };
}
