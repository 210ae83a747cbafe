/*
 * Renders the delivery report template for made-up runs and checks that the Markdown tells the
 * reader of each outcome. A row of the table gives the step results that differ from an ordinary
 * run and whether a site was asked for; `report` builds a context from them and renders it.
 */
import { expect, it } from 'vitest';

import type { JsonRecord } from '#shared/workflow/json-value';

import { sampleContext } from '../../step-kit/step-context.fixture';
import { renderTemplate } from '../../step-kit/templates/render-template';
import { sdlcDeliveryTemplate } from './delivery-report';

const gitPush = { branch: 'develop', commit: 'abc123', files: ['a.ts', 'b.ts'] };

function report(results: JsonRecord, publishGithubPages = false): string {
  // The row's results are spread last, so they replace a step's default result as a whole: the row
  // without changes brings its own `gitPush`, and nothing of commit abc123 or its two files is
  // left.
  const context = sampleContext({ gitBranch: { branch: 'develop' }, gitPush, ...results });
  context.bag.input.params = { brd: 'A page that greets.', publishGithubPages };
  return renderTemplate(sdlcDeliveryTemplate(), context);
}

// Expected texts that run on into the next heading or rule also pin the blank lines and that
// nothing stands in between.
it.each<[string, JsonRecord, boolean, string]>([
  ['an existing branch', {}, false, '**New branch:** No — an existing branch'],
  [
    'a new one',
    { gitBranch: { branch: 'x', created: true } },
    false,
    '**New branch:** Yes — created by this run',
  ],
  [
    'the changed files',
    {},
    false,
    '- **Commit:** abc123\n- **Files changed:** 2\n  - `a.ts`\n  - `b.ts`\n\n## Published site',
  ],
  [
    'that nothing was changed',
    { gitPush: { branch: 'x', files: [], skipped: true, reason: 'No changes to commit' } },
    false,
    '- **Branch:** x\n- **Files changed:** 0\n\nNothing was committed: the agent made no file changes. The reason recorded was\n"No changes to commit".\n\n##',
  ],
  ['that no site was wanted', {}, false, 'Publishing was not requested for this run.\n\n---'],
  [
    'where the site is',
    { githubPages: { url: 'https://a.example/', targetBranch: 'gh-pages' } },
    true,
    '- **Address:** https://a.example/\n- **Branch:** gh-pages\n\nIf the address',
  ],
  ['that the site failed', { githubPages: null }, true, '**The site could not be published.**'],
])('tells of %s', (_, results, publishes, text) => {
  expect(report(results, publishes)).toContain(text);
});
