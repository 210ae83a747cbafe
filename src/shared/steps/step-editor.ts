import type { StepType } from '#shared/step-types';
import type { JsonRecord } from '#shared/workflow/json-value';

/** What the workflow editor shows of a type of step, and which of its inputs it edits. */
export interface StepEditor {
  /** New steps are named after it. Without, they are called like those that a model writes. */
  readonly label?: string;
  /** One sentence. */
  readonly description: string;
  readonly group: StepGroupId;
  /** The name of an icon of the kit. */
  readonly icon: string;
  /** Everyday words for what it does, separated by commas, by which a search finds it. */
  readonly alsoFoundAs?: string;
  /** Ready-made configurations. A new step starts from the first one. */
  readonly presets?: readonly StepPreset[];
  /** The type is retired: its steps can be shown and edited, but no new ones are made. */
  readonly supersededBy?: StepType;
  /** In display order. Without, there is nothing to configure. */
  readonly inputs?: readonly StepFieldDescriptor[];
  /** The type has an editor of its own in place of fields, which may also name the result. */
  readonly ownForm?: 'settings' | 'settings and result key';
  /** What a new step without a preset holds besides the first option of each choice. */
  readonly startInputs?: JsonRecord;
  /** Whether older steps get the start inputs that they lack: the editor expects every one. */
  readonly completesInputs?: true;
  /** How often a new step tries again, if not three times. Null leaves it to the work of the step. */
  readonly retryCount?: number | null;
  /** The values of the run that its steps use by themselves, separated by commas. */
  readonly reads?: string;
  /** What they can also read, separated by commas, and why. */
  readonly furtherReads?: Readonly<Record<string, string>>;
}

/** The headings under which types are offered. */
export type StepGroupId =
  | 'autonomous'
  | 'pipeline'
  | 'git'
  | 'ai'
  | 'code-quality'
  | 'communication'
  | 'data'
  | 'integrations'
  | 'flow';

export interface StepPreset {
  /** Stored with the steps that are made from it. */
  readonly id: string;
  readonly label: string;
  readonly description: string;
  /** Becomes the description of the new step. */
  readonly descriptionTemplate?: string;
  readonly inputs: JsonRecord;
  readonly outputs?: JsonRecord;
}

export type StepFieldKind =
  | 'text'
  | 'textarea'
  /** A plain name: no variable can stand in it. */
  | 'identifier'
  | 'select'
  /** Ids of knowledge documents. */
  | 'knowledge'
  /** The id of a saved template. */
  | 'template'
  /** Another workflow, with the version that was chosen. */
  | 'workflow'
  /** Notification channels. */
  | 'channels';

export interface StepFieldDescriptor {
  /** The input that the field edits. */
  readonly key: string;
  readonly label: string;
  readonly kind: StepFieldKind;
  readonly required?: boolean;
  readonly help?: string;
  readonly placeholder?: string;
  /** The values of a `select`, the default one first. Without, they come from live data. */
  readonly options?: readonly string[];
  /** By position. An option without one shows its value. */
  readonly optionLabels?: readonly string[];
  /** The field shows only while another input holds one of these texts. */
  readonly showWhen?: { readonly key: string; readonly equals: readonly string[] };
  /** The heading under which the field stands. */
  readonly section?: string;
}
