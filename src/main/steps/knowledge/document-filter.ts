import type { RagQuery } from '../../knowledge/rag-service';
import type { StepInputs } from '../../step-kit/step-inputs';

const SOURCES = ['any', 'manual', 'file', 'url', 'lesson'] as const;

/** Which documents a step may search. */
export function documentFilter(inputs: StepInputs): Pick<RagQuery, 'tags' | 'source'> {
  // Without one of its tags, a search would find the documents of others, too.
  inputs.assertLeftEmpty('tags', 'Tags');
  return { tags: inputs.list('tags'), source: inputs.choice('source', SOURCES, 'any') };
}
