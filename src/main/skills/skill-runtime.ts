import type { SkillRuntime } from '#shared/agent/run-hooks';

import { standIn } from '../standin';

const NO_SKILLS = { ok: false, error: 'No skills are available in this session.' } as const;

export const { createSkillRuntime } = standIn('Skills', () => ({
  /** The skills that an agent can use in a folder. */
  createSkillRuntime: (_options: {
    readonly workspaceRoot: string;
    /** The names of skills that the user has started already. */
    readonly preActivated?: readonly string[];
  }): SkillRuntime => ({
    catalog: [],
    catalogSection: () => '',
    autoLoad: () => ({ names: [], text: '' }),
    load: () => NO_SKILLS,
    readFile: () => NO_SKILLS,
    preApproves: () => false,
    expandCommand: (command) => command,
  }),
}));
