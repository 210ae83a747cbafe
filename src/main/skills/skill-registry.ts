import { standIn } from '../standin';

/** A skill that works: valid, switched on, and not hidden by another of its name. */
export interface ActiveSkill {
  readonly name: string;
  readonly description: string;
  /** The model that it was written for. */
  readonly model: string | null;
  readonly userInvocable: boolean;
  readonly modelInvocable: boolean;
  /** What comes with it, as paths relative to its folder. */
  readonly files: readonly string[];
  /** Its instructions. */
  readonly body: string;
}

export const skillRegistry = standIn('Skills', () => ({
  /** The skills that count in a workspace. */
  active: (_workspaceRoot: string): readonly ActiveSkill[] => [],
}));
