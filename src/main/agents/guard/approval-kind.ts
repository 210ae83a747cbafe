import type { AgentAction } from '#shared/agent/actions';

/** What one approval can cover until the run ends. */
export interface ApprovalKind {
  readonly key: string;
  readonly label: string;
}

const SUBCOMMAND_RE = /^\w[\w.:/@-]*$/;

/** The program of a command with its subcommand: `go run` for `go run main.go`. */
export function commandFamily(command: string): string {
  const [program = '', next = ''] = command.trim().split(/\s+/);
  return SUBCOMMAND_RE.test(next) ? `${program} ${next}` : program;
}

export function approvalKind({
  action,
  command = '',
  server = '',
  tool_name: tool = '',
}: AgentAction): ApprovalKind {
  if (action === 'run_command') {
    const family = commandFamily(command);
    return { key: `command:${family.toLowerCase()}`, label: `\`${family}\` commands` };
  }
  if (action === 'call_mcp_tool') {
    return { key: `mcp:${server}:${tool}`, label: `the ${tool || 'MCP'} tool` };
  }
  return { key: 'files', label: 'all file changes' };
}
