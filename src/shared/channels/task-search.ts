/*
 * Declares searching a workspace and replacing in it. Both commands build on one input schema, so
 * a field added there reaches both.
 */
import { commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { WorkspaceSearchHit } from '#shared/records/workspace';
import type { WorkspaceReplaceResult } from '#shared/worker-calls/text';

export const events = eventGroup({});

/** Search in a workspace. */
export const commands = commandGroup('task', {
  search: {},
  replaceAll: {},
});

/**
 * Checks shape and glob length only: an empty `query`, or a malformed pattern with `isRegex` set,
 * passes here and is left to the code that runs the search.
 */
const searchSchema = () =>
  z.object({
    id: z.string(),
    query: z.string(),
    caseSensitive: z.boolean().optional(),
    isRegex: z.boolean().optional(),
    wholeWord: z.boolean().optional(),
    /** Globs, separated by commas. */
    include: z.string().max(500).optional(),
    exclude: z.string().max(500).optional(),
  });

export const contracts = () => ({
  search: takes(searchSchema).answers<readonly WorkspaceSearchHit[]>(),
  replaceAll: takes(() =>
    searchSchema().extend({
      replacement: z.string(),
      /** Writes nothing, and answers the files that would change. */
      isTrial: z.boolean().optional(),
    }),
  ).answers<WorkspaceReplaceResult>(),
});
