import type { AgentAction, AgentActionName } from '#shared/agent/actions';

/** "./src/a/" and "src\a" name the same place. */
export const normalizeActionPath = (path = ''): string =>
  path
    .trim()
    .replaceAll('\\', '/')
    .replace(/^\.\/+/, '')
    .replace(/\/(?:\.\/)+/g, '/')
    .replace(/\/$/, '');

export const inSingleBlanks = (text = ''): string => text.trim().replace(/\s+/g, ' ');

/** Letter case counts in neither form of a query, nor does the order of flags. */
function normalizeSearchQuery(query = ''): string {
  const [, pattern, flags = ''] = /^\/(.+)\/([gimsuy]*)$/s.exec(query.trim()) ?? [];
  if (pattern === undefined) return inSingleBlanks(query).toLowerCase();
  const sorted = [...new Set(flags.replaceAll('g', ''))].sort().join('');
  return `/${pattern.replace(/\s+/g, ' ').toLowerCase()}/${sorted}`;
}

const size = (text = ''): number => text.length;

type Part = string | number | undefined;

/** What makes two actions of a kind the same. Long texts count by their length. */
const PARTS: Partial<Record<AgentActionName, (action: AgentAction) => readonly Part[]>> = {
  search: ({ path, query }) => [normalizeActionPath(path), normalizeSearchQuery(query)],
  read_file: ({ path, line_start, line_end }) => [normalizeActionPath(path), line_start, line_end],
  list_files: ({ path }) => [normalizeActionPath(path)],
  delete_file: ({ path }) => [normalizeActionPath(path)],
  create_directory: ({ path }) => [normalizeActionPath(path)],
  run_command: ({ command }) => [command],
  fetch_url: ({ url }) => [url],
  rename_file: ({ path, new_path }) => [path, new_path],
  call_mcp_tool: ({ server, tool_name }) => [server, tool_name],
  use_skill: ({ name, arguments: args }) => [name, args],
  ask_user: ({ question }) => [question],
  write_file: ({ path, contents }) => [path, size(contents)],
  patch_file: ({ path, old_str, new_str }) => [path, size(old_str), size(new_str)],
};

/** Two actions with the same fingerprint want the same. */
export const agentActionFingerprint = (action: AgentAction): string =>
  [action.action, ...(PARTS[action.action]?.(action) ?? [])].join(':');

/** The whole of a file change, to know it again when it can only fail again. */
export const exactActionKey = (action: AgentAction): string =>
  [
    action.action,
    normalizeActionPath(action.path),
    normalizeActionPath(action.new_path),
    action.old_str,
    action.new_str,
    action.contents,
  ].join('\0');

const SIGNATURE_CHARS = 2000;

/** Two observations with the same signature tell the same. */
export const observationSignature = (observation: string): string =>
  inSingleBlanks(observation.replaceAll('\r', '')).toLowerCase().slice(0, SIGNATURE_CHARS);
