import type { AgentAction, AgentActionName } from './actions';

/** The text, or its first `max` characters and a line that says how much is missing. */
export const truncate = (text: string, max: number): string =>
  text.length > max ? `${text.slice(0, max)}\n…[truncated ${text.length - max} chars]` : text;

export const indent = (text: string): string => text.replace(/^/gm, '  | ');

const SHOWN_CHARS = 160;
const short = (text = '') => truncate(text, SHOWN_CHARS);
const size = (text = '') => text.length;

const DESCRIPTIONS: Partial<Record<AgentActionName, (action: AgentAction) => string>> = {
  run_command: ({ command }) => `running command "${short(command)}"`,
  write_file: ({ path = '', contents }) => `writing "${path}" (${size(contents)} chars)`,
  patch_file: ({ path = '', old_str, new_str }) =>
    `patching "${path}" (${size(old_str)}→${size(new_str)} chars)`,
  delete_file: ({ path = '' }) => `deleting "${path}"`,
  rename_file: ({ path = '', new_path = '' }) => `renaming "${path}" to "${new_path}"`,
  create_directory: ({ path = '' }) => `creating directory "${path}"`,
  read_file: ({ path = '' }) => `reading "${path}"`,
  list_files: ({ path = '.' }) => `listing "${path}"`,
  search: ({ query }) => `searching for "${short(query)}"`,
  fetch_url: ({ url }) => `fetching URL "${short(url)}"`,
  call_mcp_tool: ({ tool_name = '', server = '' }) =>
    `calling MCP tool "${tool_name}" on server "${server}"`,
  use_skill: ({ name = '' }) => `loading skill "${name}"`,
  ask_user: ({ question }) => `asking "${short(question)}"`,
};

/** What an action does, in a few words that go on a sentence. */
export const describeAgentAction = (action: AgentAction): string =>
  DESCRIPTIONS[action.action]?.(action) ?? action.action;

const IMMUTABLE_REFUSAL_MARKER = 'is permanently read-only';

/** What the agent reads when it tries to change the requirements of its work. */
export function immutablePathRefusal({ path = '' }: AgentAction, described: string): string {
  const kind = /(^|[\\/])specs?[\\/]|^specs/i.test(path) ? 'specification' : 'skill';
  return [
    `Agentic coding blocked ${described} because "${path}" is a ${kind} document and ${IMMUTABLE_REFUSAL_MARKER}.`,
    'This will never succeed — retrying it with a different action (patch_file, delete_file, rename_file) will be refused the same way.',
    `The ${kind} states the requirements; your job is to implement them in the project's canonical source files.`,
    'Use patch_file on the relevant existing implementation file (normally under "src/"), or write_file only when that declared deliverable does not exist. Never create a parallel copy of the app. Do not edit, tick off, or annotate the requirements.',
  ].join(' ');
}

export const isImmutableRefusal = (message: string): boolean =>
  message.includes(IMMUTABLE_REFUSAL_MARKER);
