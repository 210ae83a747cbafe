import { blockingIssues } from '#shared/apps/compatibility';
import type { GeneratedAppBundle } from '#shared/apps/generated-app';
import { messageOf } from '#shared/errors';
import { recordOf } from '#shared/workflow/json-value';

import { createLogger } from '../../core/logger';
import type { DraftWait } from '../../workflows/drafting/draft-request';
import { APP_BUNDLE_JSON_SCHEMA } from './answer-schemas';
import type { AskModel } from './ask-model';
import { APP_REPAIR_PROMPT } from './prompts/app-prompts';
import { readAppBundle } from './read-app';

const log = createLogger('app-drafting');

const MAX_APP_REPAIR_ATTEMPTS = 2;

/**
 * Has the model mend what keeps its app from being stored, as long as that helps. Answers the best app
 * so far, which may still have faults.
 */
export async function repairGeneratedApp(
  ask: AskModel,
  prompt: string,
  generated: GeneratedAppBundle,
  { signal }: DraftWait = {},
): Promise<GeneratedAppBundle> {
  let best = generated;
  let issues = blockingIssues(best);
  for (let attempt = 1; issues.length > 0 && attempt <= MAX_APP_REPAIR_ATTEMPTS; attempt++) {
    log.info('Mending a generated app', { attempt, issues: issues.map(({ title }) => title) });
    try {
      const answer = await ask({
        system:
          'You are Orvane, which corrects Orvane app bundles. Return ONLY the corrected JSON bundle, without commentary or Markdown fences.',
        request: APP_REPAIR_PROMPT(prompt, best, issues),
        schema: APP_BUNDLE_JSON_SCHEMA,
      });
      // What the model did not write again was fine.
      const candidate = readAppBundle({ ...best, ...recordOf(answer) }, prompt);
      const left = blockingIssues(candidate);
      if (left.length >= issues.length) break;
      best = candidate;
      issues = left;
    } catch (error) {
      signal?.throwIfAborted();
      log.warn('A generated app could not be mended', { attempt, error: messageOf(error) });
      break;
    }
  }
  return best;
}
