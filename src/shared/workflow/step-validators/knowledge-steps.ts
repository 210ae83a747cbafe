/*
 * Maps each knowledge step type to the checks on its inputs. Limits and choices use the common
 * rule builders, while answers and cleanup also hand the inputs to validators from the step
 * configuration and put the step name before each message they return.
 */
import { validateCleanKnowledgeStep, validateRagAnswerStep } from '#shared/steps/rag-step-config';
import { stringInput } from '#shared/workflow/step-inputs';
import { option, required, rules, whole } from '#shared/workflow/step-validators/rules';

/**
 * A query is checked on `topK` when that is filled and on `k` otherwise, so with topK "5" a `k` of
 * "500" goes unnoticed.
 */
export const knowledgeStepValidators = {
  KNOWLEDGE_INGEST: rules(
    'Knowledge ingest',
    required(['paths', 'filePaths'], 'requires at least one file or folder path.'),
    whole('maxFiles', 1, 1000),
    whole('maxDepth', 1, 20),
  ),
  KNOWLEDGE_QUERY: rules('Knowledge query', required('query', 'requires a query.'), (step, label) =>
    whole(stringInput(step, 'topK') ? 'topK' : 'k', 1, 100)(step, label),
  ),
  RAG_GENERATE: rules('RAG Answer', (step, label) => {
    // `question` stands in for an empty `query`. The result must come after the spread below, or
    // the original empty `query` would win.
    const query = stringInput(step, 'query') || stringInput(step, 'question');
    return validateRagAnswerStep({ ...step.inputs, query }).map(({ message }) => ({
      message: `${label} step "${step.name}": ${message}`,
    }));
  }),
  KNOWLEDGE_CLEANUP: rules(
    'Knowledge cleanup',
    option('source', 'any', 'file', 'manual', 'lesson', 'url'),
    option('dryRun', 'true', 'false'),
    whole('olderThanDays', 1, 36_500),
    (step) =>
      validateCleanKnowledgeStep(step.inputs).map(({ message }) => ({
        message: `Clean Knowledge step "${step.name}": ${message}`,
      })),
  ),
};
