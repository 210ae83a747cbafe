import { createLogger } from '../../core/logger';
import { secretsRepo } from '../../database/repos/secrets-repo';

const log = createLogger('templates');

/** The secrets of a workflow by name. None when they cannot be read: a step that needs one says so. */
export function readSecrets(workflowId: string): Record<string, string> {
  try {
    return secretsRepo.getForWorkflow(workflowId);
  } catch (error) {
    log.warn('The secrets of a workflow cannot be read', { workflowId, error });
    return {};
  }
}
