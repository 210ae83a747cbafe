/*
 * Reads and writes the settings of the MCP server as strings under fixed keys, and turns what it
 * finds there back into usable values. Nothing is cached here, so a change counts from the next
 * read. Missing or unusable values fall back to off, the default port, no token or an empty list.
 */
import { randomBytes } from 'node:crypto';

import { z } from 'zod';

import { EXPOSED_KINDS, type McpExposedItem } from '#shared/records/own-mcp-server';
import { parseJson } from '#shared/workflow/json-value';

import { encryptSecret } from '../core/crypto';
import { readToken } from '../database/repos/read-token';
import { settingsRepo } from '../database/repos/settings-repo';

const KEYS = {
  enabled: 'mcpServer.enabled',
  port: 'mcpServer.port',
  token: 'mcpServer.token',
  exposed: 'mcpServer.exposed',
  exposeKnowledge: 'mcpServer.exposeKnowledge',
  runs: 'mcpServer.runs',
} as const;

const DEFAULT_MCP_SERVER_PORT = 42_110;
const MAX_EXPOSED = 200;
const MAX_REMEMBERED_RUNS = 200;

const exposedItem = z.object({ kind: z.enum(EXPOSED_KINDS), id: z.string() });

export const isPort = (port: number): boolean =>
  Number.isInteger(port) && port >= 1024 && port <= 65_535;

/** What the user settled for the server, and the runs that it started. */
export const serverSettings = {
  enabled: (): boolean => settingsRepo.get(KEYS.enabled) === 'true',
  setEnabled: (enabled: boolean): void => settingsRepo.set(KEYS.enabled, String(enabled)),

  port(): number {
    // Text that is no number becomes NaN, and a missing value 0 or NaN; `isPort` turns down both.
    const port = Number(settingsRepo.get(KEYS.port));
    return isPort(port) ? port : DEFAULT_MCP_SERVER_PORT;
  },
  setPort: (port: number): void => settingsRepo.set(KEYS.port, String(port)),

  /** Null when there is none, or none that can be read. */
  token(): string | null {
    const sealed = settingsRepo.get(KEYS.token);
    return sealed ? readToken(sealed, KEYS.token) : null;
  },
  ensureToken(): void {
    // Keeps a token that can be read, so clients need no new one after a restart.
    if (!serverSettings.token()) serverSettings.renewToken();
  },
  renewToken(): void {
    // 32 random bytes give 43 characters, so 47 with the prefix.
    const token = `qxm_${randomBytes(32).toString('base64url')}`;
    settingsRepo.set(KEYS.token, encryptSecret(token));
  },

  // Checked one by one: an entry that doesn't fit is dropped and the others stay.
  exposed: (): McpExposedItem[] =>
    storedList(KEYS.exposed).flatMap((item) => exposedItem.safeParse(item).data ?? []),
  setExposed: (items: readonly McpExposedItem[]): void =>
    settingsRepo.set(KEYS.exposed, JSON.stringify(items.slice(0, MAX_EXPOSED))),

  exposeKnowledge: (): boolean => settingsRepo.get(KEYS.exposeKnowledge) === 'true',
  setExposeKnowledge: (expose: boolean): void =>
    settingsRepo.set(KEYS.exposeKnowledge, String(expose)),

  /** Clients may ask for these runs, and for no others. */
  isOwnRun: (taskId: string): boolean => storedList(KEYS.runs).includes(taskId),
  rememberRun(taskId: string): void {
    // Newest first and each id once: with `[a, b, c]` stored, remembering `c` gives `[c, a, b]`.
    // Beyond 200 the oldest fall out.
    const runs = [taskId, ...storedList(KEYS.runs).filter((id) => id !== taskId)];
    settingsRepo.set(KEYS.runs, JSON.stringify(runs.slice(0, MAX_REMEMBERED_RUNS)));
  },
};

function storedList(key: string): readonly unknown[] {
  const list = parseJson(settingsRepo.get(key) ?? '');
  return Array.isArray(list) ? list : [];
}
