import type { RagQuery } from '../../knowledge/rag-service';
import type { StepInputs } from '../../step-kit/step-inputs';

const SOURCES = ['any', 'manual', 'file', 'url', 'lesson'] as const;

/** Which documents a step may search. */
export const documentFilter = (inputs: StepInputs): Pick<RagQuery, 'tags' | 'source'> => ({
  tags: inputs.list('tags'),
  source: inputs.choice('source', SOURCES, 'any'),
});
