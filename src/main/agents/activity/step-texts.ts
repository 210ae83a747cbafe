import type { AgentAction, AgentActionName } from '#shared/agent/actions';
import { truncate } from '#shared/agent/texts';

import type { ToolOutcome } from '../tool';

type Title = (action: AgentAction) => string;

const TITLES: Readonly<Record<AgentActionName, Title>> = {
  list_files: ({ path }) => (path ? `List ${path}` : 'List the workspace'),
  read_file: ({ path = '' }) => `Read ${path}`,
  search: ({ query = '', path }) => `Search “${truncate(query, 80)}”${path ? ` in ${path}` : ''}`,
  write_file: ({ path = '' }) => `Write ${path}`,
  patch_file: ({ path = '' }) => `Edit ${path}`,
  delete_file: ({ path = '' }) => `Delete ${path}`,
  rename_file: ({ path = '', new_path: newPath = '' }) => `Rename ${path} → ${newPath}`,
  create_directory: ({ path = '' }) => `Create folder ${path}`,
  run_command: ({ command = '' }) => `Run ${truncate(command, 120)}`,
  fetch_url: ({ url = '' }) => `Fetch ${truncate(url, 100)}`,
  call_mcp_tool: ({ tool_name: tool, server }) =>
    `Use ${tool || 'tool'}${server ? ` (${server})` : ''}`,
  use_skill: ({ name = '' }) => `Load skill ${name}`,
  ask_user: ({ question = '' }) => `Ask you: ${truncate(question, 100)}`,
  finish: () => 'Finish',
};

/** What an action does, as the screens head it. */
export const activityTitle = (action: AgentAction): string => TITLES[action.action](action);

/** What came of an action, in a line. */
export function activityResultSummary(
  { action, summary }: AgentAction,
  { observation, edits, commandExitCode }: ToolOutcome,
): string {
  if (commandExitCode !== undefined) return `Exited ${commandExitCode}`;
  if (edits > 0) return edits === 1 ? '1 change saved' : `${edits} changes saved`;
  if (action === 'finish') return truncate(summary || 'Done', 240);
  return truncate(/^.*\S.*$/m.exec(observation)?.[0].trim() ?? '', 200);
}
