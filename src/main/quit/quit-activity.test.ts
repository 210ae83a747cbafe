/*
 * Checks with real locks in a temporary database that the quit count of chats follows the locks
 * held.
 */
import { expect, test } from 'vitest';

import { useTemporaryDatabase } from '../database/database.fixture';
import { lockOwner, workspaceLockService } from '../tasks/workspace-lock-service';
import { currentQuitActivity } from './quit-activity';

useTemporaryDatabase();

test('agents at work in chats and refinements would be stopped too', () => {
  // Three kinds of owner take a lock, but the workflow one must not count as a chat, hence 2
  // below.
  const unlock = [lockOwner.vibe('TK1'), lockOwner.refine('TK2'), lockOwner.workflow('TK3')].map(
    (owner, index) => workspaceLockService.acquire(`/quit-activity/${index}`, owner),
  );
  expect(currentQuitActivity()).toMatchObject({ agentRuns: 0, agentChats: 2 });
  unlock.forEach((release) => release());
  expect(currentQuitActivity().agentChats).toBe(0);
});
