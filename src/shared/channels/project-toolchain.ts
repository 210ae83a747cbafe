import { MINUTE, answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';

export const events = eventGroup({});

/** The tools that builds need on this computer. */
export const commands = commandGroup('project', {
  toolchainStatus: {},
  provisionNodeToolchain: { timeLimit: 10 * MINUTE },
});

/** A runtime that Orvane keeps in a folder of its own. */
export interface ProvisionedToolchain {
  readonly tool: 'node' | 'java';
  readonly version: string;
  /** The folder of its programs. */
  readonly binDirectory: string;
}

export const contracts = () => ({
  toolchainStatus: answers<{ nodeAvailable: boolean; javaAvailable: boolean }>(),
  provisionNodeToolchain: takes(() =>
    z.object({
      tool: z.enum(['node', 'java']).default('node'),
      /** Missing runtimes may be installed without a question from then on. */
      remember: z.boolean().default(true),
    }),
  ).answers<ProvisionedToolchain>(),
});
