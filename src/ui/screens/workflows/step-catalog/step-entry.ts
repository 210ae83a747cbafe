import type { StepType } from '#shared/step-types';
import type { JsonRecord } from '#shared/workflow/json-value';
import type { IconName } from '../../../kit/icon/icons';

/** What the editor shows of a type of step, and which of its inputs it edits. */
export interface StepCatalogEntry {
  readonly type: StepType;
  /** New steps are named after it. */
  readonly label: string;
  /** One sentence. */
  readonly description: string;
  readonly group: StepGroupId;
  readonly icon: IconName;
  /** Any colour that a style sheet accepts. */
  readonly color: string;
  /** Ready-made configurations. A new step starts from the first one. */
  readonly presets?: readonly StepPreset[];
  /** The type is retired: its steps can be shown and edited, but no new ones are made. */
  readonly supersededBy?: StepType;
  /** The values of the run that its steps use by themselves, separated by commas. */
  readonly reads?: string;
  /** In display order. Without, there is nothing to configure. */
  readonly inputs?: readonly StepFieldDescriptor[];
}

/** What the file of a group says of a type. The catalogue adds the rest. */
export interface StepDescription extends Omit<StepCatalogEntry, 'label' | 'group' | 'color'> {
  /** Without, its steps are called like those that a model writes. */
  readonly label?: string;
}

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

/** In the order in which they are offered. */
export const STEP_GROUPS = [
  {
    id: 'autonomous',
    label: 'Autonomous',
    description: 'Single-step AI agent that handles the entire goal end-to-end',
  },
  {
    id: 'pipeline',
    label: 'Structured Pipeline',
    description: 'Step-by-step orchestrated flow with full visibility at each stage',
  },
  {
    id: 'git',
    label: 'Source Control',
    description:
      'Inspect repositories, clone, branch, pull, commit & push, publish Pages, and open pull/merge requests',
  },
  {
    id: 'ai',
    label: 'AI & Intelligence',
    description: 'Custom AI prompts, routing and data transformation',
  },
  {
    id: 'code-quality',
    label: 'Code Quality',
    description: 'Build verification, bug repair and security analysis',
  },
  {
    id: 'communication',
    label: 'Communication',
    description: 'Send emails, chat replies and push notifications',
  },
  {
    id: 'data',
    label: 'Data & Documents',
    description: 'Map data, render templates and export finished files',
  },
  {
    id: 'integrations',
    label: 'Integrations',
    description: 'Call external APIs and web services',
  },
  {
    id: 'flow',
    label: 'Flow Control',
    description: 'Conditions, branching logic and custom actions',
  },
] as const;
export type StepGroupId = (typeof STEP_GROUPS)[number]['id'];
