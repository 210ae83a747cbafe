/*
 * Checks the wording of the quit question for different mixes of running work, by comparing the
 * complete text or the whole returned object.
 */
import { expect, it } from 'vitest';

import { buildQuitPrompt } from '#shared/quit-prompt';

/**
 * Each case overrides only the counts it is about, so everything else is known to be zero.
 */
const idle = { agentRuns: 0, agentChats: 0, projectBuilds: 0, previews: 0, terminals: 0 };

it('says first which edits would be lost', () => {
  expect(buildQuitPrompt('quit-1', { ...idle, terminals: 1 }, '“Invoices”').message).toBe(
    '“Invoices” has edits that have not been saved. Quitting will discard them. 1 terminal is open — it will be stopped.',
  );
});

// The cases cover nothing running, one kind and several kinds. One kind is told in the message
// itself and leaves the activity list empty; two or more move into the list. Odd counts are
// cleaned first: 2.9 terminals become 2, and NaN previews count as none.
it.each([
  {
    running: {},
    message:
      'Orvane will close, and scheduled workflows, backups and connected services stop until you open it again.',
    activity: [],
  },
  {
    running: { terminals: 1 },
    message: '1 terminal is open — it will be stopped.',
    activity: [],
  },
  {
    running: { terminals: 2.9, previews: Number.NaN },
    message: '2 terminals are open — they will be stopped.',
    activity: [],
  },
  {
    running: { agentRuns: 1 },
    message:
      '1 agent run is still working — it will be stopped. Interrupted runs resume the next time you open Orvane.',
    activity: [],
  },
  {
    running: { agentChats: 1 },
    message: '1 agent is still working in a chat — it will be stopped.',
    activity: [],
  },
  {
    running: { agentRuns: 2, projectBuilds: 1 },
    message:
      'The work below is still in progress and will be stopped. Interrupted runs resume the next time you open Orvane.',
    activity: ['2 agent runs are still working', '1 project build is in progress'],
  },
])('asks with what would be stopped: $running', ({ running, message, activity }) => {
  expect(buildQuitPrompt('quit-1', { ...idle, ...running })).toEqual({
    id: 'quit-1',
    title: 'Quit Orvane?',
    message,
    activity,
    confirmText: 'Quit',
    cancelText: 'Cancel',
  });
});
