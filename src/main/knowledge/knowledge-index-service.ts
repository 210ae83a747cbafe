import { standIn } from '../standin';

export const knowledgeIndexService = standIn('The knowledge index', () => ({
  /** The number of documents released from an interrupted build. */
  recover: (): number => 0,
}));

export const { reconcileIndexStateForProfile } = standIn('The knowledge index', () => ({
  reconcileIndexStateForProfile(): void {},
}));
