/*
 * Checks on a real folder that the watcher announces a new skill, and then an edit inside that
 * skill's folder.
 */
import { appendFileSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';

import { eventBus } from '../core/event-bus';
import { useTemporaryDatabase } from '../database/database.fixture';
import { globalSkillsDir } from './skill-folders';
import { watchGlobalSkills } from './skills-watcher';

useTemporaryDatabase();

test('what other programs write to a skill is told, a new one included', async () => {
  // Comes before the `mkdirSync` below, which is not recursive: starting the watch creates the
  // global folder that it needs as a parent.
  const stop = watchGlobalSkills();
  const heard = vi.fn();
  eventBus.on(IPC_EVENTS.skillsChanged, heard);
  const folder = join(globalSkillsDir(), 'new');
  mkdirSync(folder);
  writeFileSync(join(folder, 'SKILL.md'), 'One');
  await vi.waitFor(() => expect(heard).toHaveBeenCalled(), 5000);
  // Longer than the 300 ms in which the watcher gathers changes, so that a late announcement of
  // the first write is not counted for the append.
  await new Promise((resolve) => setTimeout(resolve, 500));
  heard.mockClear();
  appendFileSync(join(folder, 'SKILL.md'), 'Two');
  await vi.waitFor(() => expect(heard).toHaveBeenCalledTimes(1), 5000);
  stop();
});
