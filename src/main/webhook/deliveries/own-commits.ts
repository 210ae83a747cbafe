import type { WebhookRequest } from '#shared/records/webhook';
import { plainText, recordOf } from '#shared/workflow/json-value';

import { safeParse } from '../../database/client';
import { settingsRepo } from '../../database/repos/settings-repo';

const KEY = 'webhook.ownCommits.v1';
const MAX_COMMITS = 500;

/**
 * The commits that each workflow pushed. What a repository tells of them starts the same workflow no
 * second time: it would push again, without end.
 */
export const ownCommits = {
  /** Call it before the push: the repository may tell of it before the push has ended. */
  remember(workflowId: string, commit: string): void {
    const entry = `${workflowId}:${commit}`;
    const others = read().filter((each) => each !== entry);
    settingsRepo.set(KEY, JSON.stringify([entry, ...others].slice(0, MAX_COMMITS)));
  },

  /** Whether a push or a pull request ends in a commit that the workflow pushed itself. */
  areIn({ body }: WebhookRequest, workflowId: string): boolean {
    const { after, pull_request: request } = recordOf(body);
    const commit = plainText(after) || plainText(recordOf(recordOf(request)['head'])['sha']);
    return commit !== '' && read().includes(`${workflowId}:${commit}`);
  },
};

const read = () => safeParse<string[]>(settingsRepo.get(KEY), []);
