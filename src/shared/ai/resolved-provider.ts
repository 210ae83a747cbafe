import type { ProviderApiProtocol } from '#shared/providers';
import type { StoredProvider } from '#shared/records/provider';

/**
 * An AI provider ready to be called: every default is filled in and its key is readable. It goes
 * from the main process to the AI worker and nowhere else.
 */
export interface ResolvedProvider extends Omit<StoredProvider, 'hasApiKey' | 'active'> {
  readonly apiProtocol: ProviderApiProtocol;
  readonly allowInsecureTls: boolean;
  readonly apiKey: string | null;
  /** Why its stored key cannot be read. It is not called then. */
  readonly keyFault?: string;
}
