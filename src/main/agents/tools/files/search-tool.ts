/*
 * Searches the workspace, or one file or folder in it, for plain text or a /pattern/ and words the
 * findings for the model. The scope is resolved and checked here, while searchLines does the
 * search itself. Bad scopes, bad patterns and failed searches all come back as observations, so
 * the model can correct its next call.
 */
import { stat } from 'node:fs/promises';

import { truncate } from '#shared/agent/texts';
import { messageOf } from '#shared/errors';
import type { LineFindings } from '#shared/worker-calls/scan';

import { logAgent } from '../../log-agent';
import { safeResolve } from '../../safe-resolve';
import type { AgentTool } from '../../tool';
import { searchLines } from '../../../workspaces/files/folder-scans';
import { observe } from '../outcome';
import { isProtectedPlace, placesOf } from '../../../workspaces/files/protection';

const SHOWN_FILES_CHARS = 500;

export const search: AgentTool = async ({ context, root, action, policy }) => {
  const { query, path } = action;
  const { protectedPaths } = policy;
  if (!query) return observe('search requires "query".');
  logAgent(context, 'tool', 'Searching project', query);

  // Serves only the wording of the answers; the query is passed on as it came. For example, /foo/i
  // is labelled as a regex and foo as quoted text.
  const isExpression = /^\/.+\/[gimsuy]*$/s.test(query);
  let scope = root;
  try {
    if (path) scope = safeResolve(root, path);
  } catch {
    return observe(`search scope "${path}" is outside the workspace.`);
  }
  const isFile = (await stat(scope).catch(() => undefined))?.isFile() ?? false;
  // A protected file named directly gets a refusal, since "No matches" would mislead the model.
  if (isFile && (await isProtectedPlace(root, scope, protectedPaths))) {
    return observe(`"${path}" matches a protected path and cannot be searched.`);
  }
  try {
    const findings = await searchLines({
      root,
      scope: (await placesOf(root, scope)).at(-1) ?? '',
      fileName: path,
      query,
      protectedPaths,
    });
    const label = isExpression ? `regex ${query}` : `"${query}"`;
    const found = describe(findings, isFile ? `${label} in ${path}` : label);
    // A query such as foo|bar or a.*b without slashes was probably meant as a pattern. The advice
    // is given only when nothing was found.
    const isMeantAsExpression = !isExpression && /\w\|\w|\.[*+]|\\[bdsw]/.test(query);
    return observe(
      isMeantAsExpression && findings.lines.length === 0
        ? `${found} It was searched as plain text. For a pattern write /${query}/.`
        : found,
    );
  } catch (error) {
    if (error instanceof Error && error.name === 'SyntaxError') {
      return observe(`Invalid regex pattern: ${query}`);
    }
    return observe(`search failed: ${messageOf(error)}`);
  }
};

/**
 * The notes on slow files and on time follow the matches too, so the model can tell a partial
 * result from a complete one.
 */
function describe({ lines, slowFiles, stopped }: LineFindings, wanted: string): string {
  return [
    lines.join('\n') || `No matches for ${wanted}.`,
    ...(slowFiles.length > 0
      ? [
          `[Not searched, because the pattern takes too long there: ${truncate(slowFiles.join(', '), SHOWN_FILES_CHARS)}. Use plain text or a simpler pattern.]`,
        ]
      : []),
    ...(stopped
      ? ['[The time was up before all files were searched. Narrow it with "path".]']
      : []),
  ].join('\n\n');
}
