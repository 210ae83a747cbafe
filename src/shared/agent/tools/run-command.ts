/*
 * Declares the action that runs a command, and groups its approvals by the family that
 * commandFamily finds in the command rather than by the exact text.
 */
import { agentTool } from '../agent-tool';
import { commandFamily } from '../commands/command-family';
import { shorten, truncate } from '../texts';

export const runCommand = agentTool({
  fields: ['command', 'background', 'port'],
  effect: 'changes',
  needs: ['command'],
  isForFiles: false,
  offered: 'usually',
  label: 'Run commands',
  icon: 'terminal',
  forModel:
    '{"action":"run_command","command":"npm test"} runs one command in the workspace and waits for its end: no "&&", no pipes. For an application or server that keeps running add "background":true, and "port" if you know it; it goes on after you finish.',
  title: ({ command = '' }) => `Run ${truncate(command, 120)}`,
  describe: ({ command }) => `running command "${shorten(command)}"`,
  sameAs: ({ command }) => [command],
  approval: {
    icon: 'terminal',
    title: 'Run this command?',
    // The key is in lower case while the label keeps the spelling: a family "NPM" gives
    // "command:npm" and "`NPM` commands". Without a family there is no group to offer, hence
    // undefined.
    similar({ command = '' }) {
      const family = commandFamily(command);
      return family
        ? { key: `command:${family.toLowerCase()}`, label: `\`${family}\` commands` }
        : undefined;
    },
  },
});
