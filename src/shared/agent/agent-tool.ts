import type { ActionFieldName, ActionFields } from './action-fields';

/** All that is known of a tool of the coding agent. Its work is done in the main process. */
export type ToolFacts<
  Field extends ActionFieldName = ActionFieldName,
  Icon extends string = string,
> = CommonFacts<Field, Icon> & (LeavesAlone | Changes<Field, Icon>);

interface CommonFacts<Field extends ActionFieldName, Icon extends string> {
  /** What its actions carry. */
  readonly fields: readonly Field[];
  /** Whether all that it reads or changes are the files at its paths. */
  readonly isForFiles: boolean;
  /** Whether the model can always choose it, or until it is withheld, or only in such a session. */
  readonly offered: 'always' | 'usually' | 'in coding sessions' | 'in sessions with skills';
  /** What the policy editor calls it. Without a label, no policy can take it away. */
  readonly label: string | null;
  /** The name of an icon of the screens. */
  readonly icon: Icon;
  /** Tells the model how it is called, and what it is for. */
  readonly forModel: string;
  /** What an action does, as the screens head it. */
  title(action: Pick<ActionFields, Field>): string;
  /** The same in a few words that go on a sentence. */
  describe(action: Pick<ActionFields, Field>): string;
  /** What makes two actions the same. Long texts count by their length. */
  sameAs(action: Pick<ActionFields, Field>): readonly (string | number | undefined)[];
}

interface LeavesAlone {
  /**
   * "explores" and "reads" only find something out, so doing it again gets nowhere. An agent that
   * does not get on loses first what explores: it looks at more than one thing.
   */
  readonly effect: 'explores' | 'reads' | 'ends the work';
  readonly approval?: undefined;
}

interface Changes<Field extends ActionFieldName, Icon extends string> {
  /** It may change files or more. */
  readonly effect: 'changes';
  /** Without these it does nothing, so nobody needs to allow it. */
  readonly needs: readonly Field[];
  /** How the user is asked about it. */
  readonly approval: {
    readonly icon: Icon;
    readonly title: string;
    /** Without a kind, the user is asked each time. */
    similar(action: Pick<ActionFields, Field>): ApprovalKind | undefined;
  };
}

/** What one approval can cover until the run ends. */
export interface ApprovalKind {
  readonly key: string;
  readonly label: string;
}

export const ALL_FILE_CHANGES: ApprovalKind = { key: 'files', label: 'all file changes' };

/** Types the functions of a tool by its fields. */
export const agentTool = <const Field extends ActionFieldName, const Icon extends string>(
  facts: ToolFacts<Field, Icon>,
): ToolFacts<Field, Icon> => facts;
