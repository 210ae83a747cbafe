import type { RunSettings } from '#shared/workflow/step-context';

import { standIn } from '../../../standin';
import type { SandboxResolution } from '../../tool';

/** A command for a container that has the workspace as its folder. */
export interface ContainerCommand {
  readonly workspaceDir: string;
  readonly command: string;
  readonly timeoutMs: number;
  readonly sandbox: SandboxResolution['info'];
  readonly resources: { readonly memory?: string | null; readonly cpus?: string | null };
  readonly signal: AbortSignal;
}

export interface ContainerOutcome {
  readonly ok: boolean;
  readonly output: string;
  readonly exitCode?: number;
}

const MISSING = 'Containers are not part of this version of Orvane yet.';

export const buildSandbox = standIn('Running commands in a container', (missing) => ({
  /** Where the commands of a project run. A run that asks for a container gets nothing else. */
  async resolve(
    _framework: string,
    { buildSandboxMode: requestedMode = 'auto' }: RunSettings,
  ): Promise<SandboxResolution> {
    const info = { mode: 'native', requestedMode } as const;
    if (requestedMode === 'native') return { info };
    if (requestedMode === 'auto') return { info: { ...info, fallbackReason: MISSING } };
    return {
      info,
      blocked: {
        kind: 'environment_setup',
        tool: 'container-runtime',
        title: 'Container sandbox required',
        summary: MISSING,
        detectedFrom: 'Orvane Sandbox engine detection',
        installSteps: ['Let commands run on this machine: set the sandbox to "native" or "auto".'],
        verifyCommand: 'docker version',
        tokenSavingReason: 'The build cannot start without a container.',
      },
    };
  },
  run: (_command: ContainerCommand): Promise<ContainerOutcome> => missing(),
}));
