import type {
  ApiIntegrationInput,
  StoredApiIntegration,
} from '../../database/repos/api-integration-repo';

/** What an editor or an installer saves. */
export interface ApiIntegrationChange extends ApiIntegrationInput {
  readonly authType: StoredApiIntegration['authType'];
  readonly endpoints: StoredApiIntegration['endpoints'];
  /** Removes the stored credential, which an empty one keeps. */
  readonly clearCredential?: boolean;
}
