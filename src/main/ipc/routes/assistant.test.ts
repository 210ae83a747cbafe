/*
 * Drives the assistant routes through a fake desktop and a temporary database, following one
 * conversation from creation to clearing. The steps build on each other: later checks rely on the
 * conversation, the message and the ended run made earlier, so their order matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';

import type { CommandChannel } from '#shared/channels';

import { installDesktop } from '../../../desktop/desktop';
import { createFakeDesktop } from '../../../desktop/fake-desktop';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { taskRepo } from '../../database/repos/task-repo';
import { assistantRoutes } from './assistant';

useTemporaryDatabase();
const fake = createFakeDesktop();
// The fake desktop goes in before the routes are registered, so that commands played on it reach
// these handlers.
beforeAll(() => {
  installDesktop(fake);
  assistantRoutes();
});
afterAll(() => installDesktop(undefined));

/**
 * Gives back the data of a successful reply or the bare error code of a failed one, so a test can
 * compare a refusal with a plain string such as BAD_INPUT. Object() makes the untyped reply open
 * to destructuring.
 */
const command = async (channel: CommandChannel, input?: object) => {
  const { ok, data, error } = Object(await fake.play.command(channel, input));
  return ok ? data : error.code;
};

test('conversations keep their context, their names and what was made of their messages', async () => {
  const context = { contextKind: 'app', contextId: 'a1' };
  // A title of one space counts as no name, which leaves room for the first message to name the
  // conversation below.
  const { id } = await command('assistant:session:create', { title: ' ', ...context });
  expect(await command('assistant:session:update', { id, isPinned: true })).toMatchObject(context);
  // An explicit null clears the context, whereas the update above left it out and kept it. The pin
  // set there survives this patch too.
  expect(
    await command('assistant:session:update', { id, contextKind: null, contextId: null }),
  ).toMatchObject({ isPinned: true, contextKind: null, contextId: null });
  expect(await command('assistant:session:update', { id, projectPath: '/shop' })).toMatchObject({
    isPinned: true,
    projectPath: '/shop',
  });
  // An unknown id yields null, not an error.
  expect(await command('assistant:session:update', { id: 'gone', title: 'x' })).toBeNull();

  // This run has ended before its question comes.
  taskRepo.create({ id: 'T1', name: 'T1', workflowId: 'w', status: 'CREATED' });
  taskRepo.update('T1', { status: 'CANCELLED', completedAt: new Date().toISOString() });
  const line = { sessionId: id, role: 'user', content: 'Run it', taskId: 'T1', title: 'My app' };
  const { message } = await command('assistant:session:append', line);
  // Without a task id this line draws no run answer, and its title Other must not replace My app,
  // the name already given.
  await command('assistant:session:append', { ...line, taskId: null, title: 'Other' });
  await command('assistant:message:update', { id: message.id, content: 'Ran' });
  const messages = await command('assistant:session:messages', { sessionId: id });
  // The first message was edited to Ran, the ended run added its own line right after it, and the
  // second append comes last: two appends, three messages.
  expect(messages.map(({ content }: { content: string }) => content)).toEqual([
    'Ran',
    'Run cancelled.',
    'Run it',
  ]);
  expect(await command('assistant:sessions:list')).toMatchObject({
    sessions: [{ title: 'My app' }],
    total: 1,
    hasMore: false,
  });
  // One above the accepted limit, so the request is refused as bad input.
  expect(await command('assistant:sessions:list', { limit: 101 })).toBe('BAD_INPUT');

  // Clears first by conversation, then without an id, which removes the conversations themselves
  // as well.
  await command('assistant:clearHistory', { sessionId: id });
  expect(await command('assistant:history')).toEqual([]);
  await command('assistant:clearHistory');
  expect(await command('assistant:sessions:list')).toMatchObject({ total: 0 });
  // The message went with the history, so editing it finds nothing and gives null.
  expect(await command('assistant:message:update', { id: message.id, content: 'x' })).toBeNull();
});
