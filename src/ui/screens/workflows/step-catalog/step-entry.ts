/*
 * Defines what the editor knows of a step type and the groups under which types are offered. In
 * step-catalog.ts each group collects the types whose editor facts name its id, and each of these
 * becomes one StepCatalogEntry. The order of the groups, and of the types in first, thus decides
 * the order of the whole catalog.
 */
import type { StepType } from '#shared/step-types';
import type { StepEditor, StepGroupId } from '#shared/steps/step-editor';

import type { IconName } from '../../../kit/icon/icons';

/** The facts that the editor has of a type of step, with all that can be seen of it. */
export interface StepCatalogEntry extends StepEditor {
  readonly type: StepType;
  /**
   * The draft name of the step, or else the title of its contract. A label among the editor facts
   * replaces either, because those facts are spread over it.
   */
  readonly label: string;
  /**
   * Set after the editor facts are spread, so the name that iconNamed returns replaces the one
   * written there.
   */
  readonly icon: IconName;
  /** Any colour that a style sheet accepts. */
  readonly color: string;
}

/**
 * A type that first lists is not offered twice, since a Set joins that list with STEP_TYPES.
 * Listing it does not move it into the group either: the filter on the group still applies.
 */
interface StepGroup {
  /**
   * Has to equal the group in the editor facts of a type. A type whose group has no entry in
   * STEP_GROUPS gets no catalog entry, and stepMeta throws for it.
   */
  readonly id: StepGroupId;
  readonly label: string;
  readonly description: string;
  /** In which the icons of its types stand out. */
  readonly hue: number;
  /** The types that are offered before its others. */
  readonly first?: readonly StepType[];
}

/** In the order in which they are offered. */
export const STEP_GROUPS: readonly StepGroup[] = [
  {
    id: 'autonomous',
    label: 'Autonomous',
    description: 'Single-step AI agent that handles the entire goal end-to-end',
    hue: 300,
  },
  {
    id: 'pipeline',
    label: 'Structured Pipeline',
    description: 'Step-by-step orchestrated flow with full visibility at each stage',
    hue: 275,
  },
  {
    id: 'git',
    label: 'Source Control',
    description:
      'Inspect repositories, clone, branch, pull, commit & push, publish Pages, and open pull/merge requests',
    hue: 45,
    first: ['REPOSITORY_CLONE', 'GIT_INSPECT', 'GIT_BRANCH'],
  },
  {
    id: 'ai',
    label: 'AI & Intelligence',
    description: 'Custom AI prompts, routing and data transformation',
    hue: 325,
    first: [
      'AI_TRANSFORM',
      'SWARM_ORCHESTRATION',
      'AGENT_ROUTER',
      'RAG_GENERATE',
      'KNOWLEDGE_QUERY',
    ],
  },
  {
    id: 'code-quality',
    label: 'Code Quality',
    description: 'Build verification, bug repair and security analysis',
    hue: 150,
  },
  {
    id: 'communication',
    label: 'Communication',
    description: 'Send emails, chat replies and push notifications',
    hue: 220,
  },
  {
    id: 'data',
    label: 'Data & Documents',
    description: 'Map data, render templates and export finished files',
    hue: 190,
    first: [
      'TEMPLATE_RENDER',
      'DOCUMENT_EXPORT',
      'PDF_ANALYSIS',
      'DOCUMENT_CLASSIFY',
      'STRUCTURED_EXTRACT',
      'DATA_MAPPING',
      'DATA_VALIDATE',
      'TABLE_TRANSFORM',
      'DOCUMENT_COMPARE',
      'QR_CODE',
    ],
  },
  {
    id: 'integrations',
    label: 'Integrations',
    description: 'Call external APIs and web services',
    hue: 250,
  },
  {
    id: 'flow',
    label: 'Flow Control',
    description: 'Conditions, branching logic and custom actions',
    hue: 85,
    first: [
      'CONDITION',
      'SWITCH',
      'LOOP_STEPS',
      'FOREACH',
      'HUMAN_APPROVAL',
      'DELAY',
      'ERROR_HANDLER',
      'MERGE',
    ],
  },
];
