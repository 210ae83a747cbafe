/*
 * Describes the step that previews or deletes stored knowledge documents: its contract, its input
 * checks, its defaults and its form in the editor. Single inputs are checked against allowed words
 * and a number range, while the scope check shared with the other knowledge code looks at ids,
 * tags, source and age together. That shared check returns keyed issues, of which only the message
 * is kept here, with the step name put in front. The input names have to match across the
 * contract, the defaults, the form and that shared check.
 */
import { resultKeyField, yesNoField } from '#shared/steps/editor-fields';
import { option, rules, whole } from '#shared/steps/input-rules';
import { documentSourceField, tagsField } from '#shared/steps/knowledge/knowledge-fields';
import { validateCleanKnowledgeStep } from '#shared/steps/knowledge/rag-step-config';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * A step that holds nothing but defaultInputs is refused: source 'any' limits nothing, and no ids,
 * tags or age are set. Adding olderThanDays '30' gives it a scope, because 30 > 0, but a template
 * such as '{{ days }}' becomes NaN and does not count.
 */
export const facts: StepFacts = {
  contract: {
    type: 'KNOWLEDGE_CLEANUP',
    title: 'Knowledge Cleanup',
    category: 'knowledge',
    description: 'Previews or removes stale Knowledge documents.',
    inputs: { olderThanDays: '365', dryRun: 'true', outputKey: 'knowledgeCleanup' },
    requiredInputs: [],
    outputs: [
      { key: 'knowledgeCleanup', type: 'object', description: 'Cleanup summary' },
      { key: 'knowledgeCleanupMatched', type: 'number', description: 'Matched document count' },
      { key: 'knowledgeCleanupRemoved', type: 'number', description: 'Removed document count' },
    ],
  },
  destructive: true,
  taskStatus: 'ANALYZING',
  capability: 'delete matching knowledge documents',
  draftName: 'Clean Knowledge',
  spellings: ['CLEANKNOWLEDGE', 'KNOWLEDGECLEANUP'],
  namesItsResult: true,
  resultKeys: byOutputKey('knowledgeCleanup', 'Matched', 'Removed'),
  validate: rules(
    'Knowledge cleanup',
    option('source', 'any', 'file', 'manual', 'lesson', 'url'),
    option('dryRun', 'true', 'false'),
    whole('olderThanDays', 1, 36_500),
    (step) =>
      validateCleanKnowledgeStep(step.inputs).map(({ message }) => ({
        message: `Clean Knowledge step "${step.name}": ${message}`,
      })),
  ),
  defaultInputs: { source: 'any', dryRun: 'true', outputKey: 'knowledgeCleanup' },
  forModels: {
    does: 'preview or remove stale knowledge documents by tag, source or age; dry run by default',
    inputs: {
      tags: '',
      source: '',
      olderThanDays: '365',
      dryRun: 'true',
      outputKey: 'knowledgeCleanup',
    },
    briefInputs: { olderThanDays: '365', dryRun: 'true' },
  },
  editor: {
    group: 'ai',
    description: 'Shows which documents are out of date, and removes them if you say so.',
    icon: 'trash',
    inputs: [
      yesNoField('dryRun', 'What to do', ['true', 'Only show what would go', 'Remove for good']),
      { key: 'knowledgeIds', label: 'These documents', kind: 'knowledge' },
      { ...tagsField, label: 'Documents with these tags' },
      documentSourceField,
      {
        key: 'olderThanDays',
        label: 'Older than (days)',
        kind: 'text',
        placeholder: '365',
      },
      resultKeyField('knowledgeCleanup'),
    ],
  },
};
