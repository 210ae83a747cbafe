import { execFile } from 'node:child_process';
import { setTimeout as delay } from 'node:timers/promises';
import { promisify } from 'node:util';

const GRACE_MS = 500;
const LIST_LIMIT = { timeout: 5000 };

/**
 * Ends what a command has left in the background, where nobody could stop it later, and answers
 * whether there was anything. Services that leave the command's process group on purpose live on.
 */
export async function endLeftBehind(group: number | undefined): Promise<boolean> {
  if (group === undefined || process.platform === 'win32' || !signal(group, 0)) return false;
  if (!(await isRunning(group))) return false;
  signal(group, 'SIGTERM');
  await delay(GRACE_MS);
  signal(group, 'SIGKILL');
  return true;
}

/** Answers whether the group has anybody left. */
function signal(group: number, name: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(-group, name);
  } catch {
    return false;
  }
}

/** Some members may have ended, and only wait for somebody to ask for their exit code. */
async function isRunning(group: number): Promise<boolean> {
  const list = promisify(execFile)('ps', ['-A', '-o', 'pgid=,stat='], LIST_LIMIT);
  const { stdout } = await list.catch(() => ({ stdout: '' }));
  return stdout.split('\n').some((line) => {
    const [pgid, state = 'Z'] = line.trim().split(/\s+/);
    return Number(pgid) === group && !state.startsWith('Z');
  });
}
