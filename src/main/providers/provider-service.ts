import { standIn } from '../standin';

interface Provider {
  readonly id: string;
}

export const providerService = standIn('The AI agent', () => ({
  /** The usable agents, the preferred first. */
  resolveFailoverChain: (): Provider[] => [],
}));
