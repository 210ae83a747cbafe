import { lstatSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import type { AgentAction } from '#shared/agent/actions';
import { type AgentPermissionPolicy, toPermissionPolicy } from '#shared/agent/permissions';
import type { StepContext } from '#shared/workflow/step-context';

import { Id } from '../../core/ids';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { sampleContext } from '../../step-kit/step-context.fixture';
import type { ToolOutcome } from '../tool';
import { createLazySandboxResolver } from './commands/run-command';
import { executeTool } from './execute-tool';
import { SeenFiles } from './files/seen-files';

export type Files = Readonly<Record<string, string | Uint8Array>>;

/** Gives the tests of a file a database and the threads that read folders. */
export function useToolWorkspaces(): { readonly create: (files?: Files) => string } {
  const folder = useTemporaryDatabase();
  useWorkerPrograms(folder, { scan: './scan/entry.ts' });
  return {
    /** Answers the path of a new workspace that holds these files. */
    create(files = {}) {
      const root = join(folder, 'workspaces', Id.task());
      mkdirSync(root, { recursive: true });
      for (const [path, contents] of Object.entries(files)) {
        mkdirSync(dirname(join(root, path)), { recursive: true });
        writeFileSync(join(root, path), contents);
      }
      return root;
    },
  };
}

/** The contents of all files in a folder. */
export function contentsOf(root: string): Record<string, string> {
  const paths = readdirSync(root, { recursive: true, encoding: 'utf8' }).sort();
  const files = paths.filter((path) => lstatSync(join(root, path)).isFile());
  return Object.fromEntries(files.map((path) => [path, readFileSync(join(root, path), 'latin1')]));
}

/** Carries out an action under the default policy, with commands on this machine. */
export function act(
  root: string,
  action: AgentAction,
  more: {
    readonly context?: Partial<StepContext>;
    readonly policy?: Partial<AgentPermissionPolicy>;
    readonly seenFiles?: SeenFiles;
  } = {},
): Promise<ToolOutcome> {
  const settings = { maxRepairAttempts: 5, maxContextTokens: 100_000 };
  const context = sampleContext({}, {}, { settings, ...more.context });
  const policy = { ...toPermissionPolicy(), ...more.policy };
  const resolveSandboxOnce = createLazySandboxResolver(context);
  const { seenFiles = new SeenFiles() } = more;
  return executeTool({ context, root, action, policy, resolveSandboxOnce, seenFiles });
}
