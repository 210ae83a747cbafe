/*
 * Runs real line diffs through computeGitLineChanges and checks which lines of the new text count
 * as added, modified or next to a removal.
 */
import { computeDiff } from '#shared/text/line-diff';

import { computeGitLineChanges } from './git-line-changes';

const TYPES = { same: 'normal', add: 'added', del: 'deleted' } as const;

/** Each letter is a line. */
const changesOf = (original: string, modified: string) => {
  const rows = computeDiff([...original].join('\n'), [...modified].join('\n')).unified;
  return computeGitLineChanges(
    rows.map(({ type, content, lineNumOld, lineNumNew }) => ({
      type: TYPES[type],
      content,
      originalLineNum: lineNumOld,
      modifiedLineNum: lineNumNew,
    })),
  );
};

it.each([
  ['abc', 'abc', {}],
  ['abc', 'aXc', { modified: [2] }],
  ['abc', 'XYabc', { added: [1, 2] }],
  ['abcd', 'ad', { removed: [2] }],
  ['abcd', 'ab', { removed: [2] }],
  ['abc', '', {}],
  ['', 'ab', { added: [1, 2] }],
  ['abcdef', 'aXYdf', { modified: [2, 3], removed: [5] }],
])('tells what has changed from %j to %j', (original, modified, changes) => {
  expect(changesOf(original, modified)).toEqual({
    added: [],
    modified: [],
    removed: [],
    ...changes,
  });
});
