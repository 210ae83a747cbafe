import { hasShellSigns } from '#shared/agent/commands/plain-words';

/** What an agent is about to do. */
export interface RuledAction {
  readonly action: string;
  readonly command?: string;
  readonly server?: string;
  readonly tool_name?: string;
}

/** The names that skills have for tools, with the actions that they stand for here. */
const TOOLS: ReadonlyMap<string, readonly string[]> = new Map([
  ['Read', ['read_file', 'list_files']],
  ['Grep', ['search']],
  ['Glob', ['list_files', 'search']],
  ['Write', ['write_file', 'create_directory']],
  ['Edit', ['patch_file', 'write_file']],
  ['MultiEdit', ['patch_file', 'write_file']],
  ['WebFetch', ['fetch_url']],
]);

const COMMAND_RULE = /^Bash(?:\(([^]*)\))?$/;
const MCP_RULE = /^mcp__(.+?)__(.+)$/;

/** Whether a rule such as "Edit", "Bash(git status:*)" or "mcp__files__read" allows an action. */
export function allowedToolCovers(rule: string, action: RuledAction): boolean {
  if (!rule) return false;
  if (rule === action.action || TOOLS.get(rule)?.includes(action.action)) return true;
  const command = COMMAND_RULE.exec(rule);
  if (command) return action.action === 'run_command' && coversCommand(command[1], action.command);
  const [, server, tool] = MCP_RULE.exec(rule) ?? [];
  return (
    action.action === 'call_mcp_tool' &&
    server !== undefined &&
    server === action.server &&
    (tool === '*' || tool === action.tool_name)
  );
}

/** A line that runs more than one program is never covered by how it begins. */
function coversCommand(pattern = '', line = ''): boolean {
  const prefix = pattern.replace(/:?\*$/, '').trim();
  if (!prefix) return true;
  const command = line.trim();
  return !hasShellSigns(command) && (command === prefix || command.startsWith(`${prefix} `));
}
