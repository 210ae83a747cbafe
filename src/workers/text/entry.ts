/*
 * Gives runThread the handlers for work on texts and workspace entries. All but one are passed on
 * unchanged; comparing lines answers with just the unified part of the diff.
 */
import { readApiDocument } from '#shared/connectors/documents/read-api-document';
import { computeDiff } from '#shared/text/line-diff';
import type { TextCalls } from '#shared/worker-calls/text';

import { runThread } from '../runtime/run-thread';
import { replaceAll } from './replace-all';
import { search } from './search';
import { listEntries, searchEntries } from './workspace-entries';

runThread<TextCalls>({
  search,
  replaceAll,
  readApiDocument,
  listEntries,
  searchEntries,
  compareLines: ({ original, modified }) => computeDiff(original, modified).unified,
});
