/*
 * Checks which answers get a fence and which stay as they are; a fence is longer than any run of
 * backticks inside.
 */
import { expect, it } from 'vitest';

import { answerAsMarkdown } from '#shared/text/code-block';

it.each([
  ['{"a": "```"}', '````\n{"a": "```"}\n````'],
  ['<!-- c -->\n<a/>', '```\n<!-- c -->\n<a/>\n```'],
  ['[The report](report.md)', '[The report](report.md)'],
  ['<https://example.org> has it', '<https://example.org> has it'],
])('shows the answer %s as %s', (answer, shown) => {
  expect(answerAsMarkdown(answer)).toBe(shown);
});
