import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import type { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js';

import { endProcessTrees } from '#node/processes/end-process-trees';
import { processSystem } from '#node/processes/process-system';
import { familyOf, readProcessTable } from '#node/processes/process-table';
import { trackProcessTree } from '#node/processes/process-trees';
import { messageOf } from '#shared/errors';
import type { McpServerConfig } from '#shared/records/mcp-server';
import { redactWith } from '#shared/redaction/known-secrets';

import { getAppPaths } from '../../core/paths';
import { mcpChildEnv, shellTokenize } from './command-line';
import type { Link } from './link';
import { ProgramMessages } from './program-messages';

/** Quitting waits no longer than 1.5 s for everything. */
const LEAVE_LIMIT_MS = 400;
const END_GRACE_MS = 400;

/** How much is kept of what a program wrote last. */
const MOST_NOTES = 2000;

/** By the code of the failure. */
const REASONS: Readonly<Record<string, (program: string) => string>> = {
  ENOENT: (program) =>
    `The program "${program}" was not found. Install it, or enter its full path.`,
  EACCES: (program) => `The program "${program}" may not be run by you.`,
  '-32000': (program) => `The program "${program}" ended.`,
  '-32001': (program) => `The program "${program}" did not answer as an MCP server in time.`,
};

/**
 * Where the well-known server for memories keeps them. By itself it does so inside its own package,
 * and they would go with it.
 */
const memoryFile = () => join(getAppPaths().data, 'agent-memory.jsonl');

/** Starts the program of a local server once a client connects over it. */
export async function localProgram(server: McpServerConfig): Promise<Link> {
  const [{ StdioClientTransport: Program }, { deserializeMessage }] = await Promise.all([
    import('@modelcontextprotocol/sdk/client/stdio.js'),
    import('@modelcontextprotocol/sdk/shared/stdio.js'),
  ]);
  const [program, ...words] = shellTokenize(server.command);
  const transport = new Program({
    command: program,
    args: [...words, ...server.arguments],
    env: { MEMORY_FILE_PATH: memoryFile(), ...mcpChildEnv(server.environmentVariables) },
    cwd: homedir(),
    stderr: 'pipe',
  });
  Object.assign(transport, { _readBuffer: new ProgramMessages(deserializeMessage) });

  let notes = '';
  transport.stderr?.on('data', (chunk: Buffer) => {
    notes = (notes + chunk.toString()).slice(-MOST_NOTES);
  });
  const redact = redactWith(Object.values(server.environmentVariables));

  // The transport forgets its program when it begins to close.
  let pid: number | null = null;
  let untrack = () => {};
  const start = transport.start.bind(transport);
  transport.start = async () => {
    await start();
    ({ pid } = transport);
    untrack = trackProcessTree(pid ?? undefined, 'MCP server');
  };

  return {
    transport,
    explain(error) {
      const { code } = Object(error);
      const reason = REASONS[String(code)]?.(program) ?? messageOf(error);
      const written = redact(notes.trim());
      return written ? `${reason} The program wrote:\n${written}` : reason;
    },
    async end() {
      if (pid !== null) await endProgram(transport, pid);
      untrack();
    },
  };
}

/** A server leaves when its input ends. Whoever does not is ended, with all that it started. */
async function endProgram(transport: StdioClientTransport, pid: number): Promise<void> {
  // Afterwards nobody knows any more what the program had started.
  const table = await processSystem.list().catch(() => '');
  const family = new Set([pid, ...familyOf([pid], readProcessTable(table))]);
  const left = transport.close().catch(() => {});
  await Promise.race([left, delay(LEAVE_LIMIT_MS, undefined, { ref: false })]);
  await endProcessTrees(
    [...family].map((member) => ({ pid: member, group: false })),
    END_GRACE_MS,
  );
}
