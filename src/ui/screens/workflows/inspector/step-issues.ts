import type { KnowledgeDocument } from '#shared/records/knowledge';
import type { NotificationSettings } from '#shared/settings/notification-accounts';
import {
  parseKnowledgeIds,
  validateCleanKnowledgeStep,
  validateRagAnswerStep,
} from '#shared/steps/knowledge/rag-step-config';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { StepInputIssue } from '#shared/workflow/step-inputs';

import { stepMeta } from '../step-catalog/step-catalog';
import { notificationIssues } from './notification/destinations';

/** What the check of a step looks at beside the step. What is still unknown is not judged. */
export interface StepSurroundings {
  readonly settings: NotificationSettings | null;
  /** The documents that can be searched. */
  readonly documentIds: ReadonlySet<string>;
}

/** Whether steps can search a document. */
export const isIndexed = ({ index }: KnowledgeDocument): boolean =>
  index.status === 'indexed' && index.activeIndexVersion !== null;

/** What the user should correct in the inputs of a step. */
export function stepIssues(
  step: WorkflowStep,
  { settings, documentIds }: StepSurroundings,
): StepInputIssue[] {
  const { type, inputs } = step;
  const documentKeys = (stepMeta(type).inputs ?? [])
    .filter(({ kind }) => kind === 'knowledge')
    .map(({ key }) => key);
  return [
    ...(type === 'RAG_GENERATE' ? validateRagAnswerStep(inputs) : []),
    ...(type === 'KNOWLEDGE_CLEANUP' ? validateCleanKnowledgeStep(inputs) : []),
    ...(type === 'NOTIFICATION' && settings ? notificationIssues(step, settings) : []),
    ...documentKeys.flatMap((key) =>
      parseKnowledgeIds(inputs[key])
        .filter((id) => !documentIds.has(id))
        .map((id) => ({
          key,
          message: `Selected knowledge "${id}" is no longer indexed or no longer exists.`,
        })),
    ),
  ];
}
