/*
 * Declares the action that searches files, and reduces each query to a normal form so that
 * trivially different spellings compare as equal.
 */
import { normalizeActionPath } from '../action-path';
import { agentTool } from '../agent-tool';
import { inSingleBlanks, shorten, truncate } from '../texts';

export const search = agentTool({
  fields: ['query', 'path'],
  effect: 'explores',
  isForFiles: true,
  offered: 'usually',
  label: 'Search',
  icon: 'search',
  forModel:
    '{"action":"search","query":"text or /regex/i","path":"src"} finds lines in the files of a folder, or of the whole workspace without "path".',
  title: ({ query = '', path }) => `Search “${truncate(query, 80)}”${path ? ` in ${path}` : ''}`,
  describe: ({ query }) => `searching for "${shorten(query)}"`,
  sameAs: ({ path, query }) => [normalizeActionPath(path), normalizeSearchQuery(query)],
});

/** Letter case counts in neither form of a query, nor does the order of flags. */
function normalizeSearchQuery(query = ''): string {
  // The greedy pattern runs to the last slash that only flags follow: "/a/b/i" gives "a/b" and
  // "i". Anything else, "//" included, leaves the pattern undefined and counts as plain text.
  const [, pattern, flags = ''] = /^\/(.+)\/([gimsuy]*)$/s.exec(query.trim()) ?? [];
  if (pattern === undefined) return inSingleBlanks(query).toLowerCase();
  // Drops "g" and repeated flags, then sorts: "/Foo  Bar/mig" becomes "/foo bar/im".
  const sorted = [...new Set(flags.replaceAll('g', ''))].sort().join('');
  return `/${pattern.replace(/\s+/g, ' ').toLowerCase()}/${sorted}`;
}
