import { execFile, execFileSync } from 'node:child_process';
import { promisify } from 'node:util';

const LIST = ['-A', '-o', 'pid=,ppid=,pgid=,sess=,stat='];
const LIST_OPTIONS = { encoding: 'utf8', timeout: 1500, windowsHide: true } as const;

const killTrees = (pids: readonly number[]): string[] => [
  '/T',
  '/F',
  ...pids.flatMap((pid) => ['/PID', String(pid)]),
];
const KILL_OPTIONS = { timeout: 3000, windowsHide: true } as const;

const startTimesOnWindows = (pids: readonly number[]): string =>
  `Get-Process -Id ${pids.join()} -ErrorAction Ignore | ForEach-Object { "$($_.Id) $($_.StartTime.ToUniversalTime().ToString('o'))" }`;

/**
 * What the system is asked about other processes. The operations that end with "Now" hold up the
 * caller: they are for a process that is about to end. Tests put their own answers in place.
 */
export const processSystem = {
  platform: process.platform,

  /** A negative id addresses a process group. Throws when nobody can be signalled. */
  signal(pid: number, signal: NodeJS.Signals | 0): void {
    process.kill(pid, signal);
  },

  /** One line for each process: its id, its parent, the leaders of its group and session, its state. */
  async list(): Promise<string> {
    return (await promisify(execFile)('ps', LIST, LIST_OPTIONS)).stdout;
  },
  listNow: (): string => execFileSync('ps', LIST, { ...LIST_OPTIONS, stdio: 'pipe' }),

  /** One line for each of the processes that runs, with its id and when it started. */
  async startTimes(pids: readonly number[]): Promise<string> {
    const [program, args] =
      processSystem.platform === 'win32'
        ? (['powershell', ['-NoProfile', '-Command', startTimesOnWindows(pids)]] as const)
        : (['ps', ['-o', 'pid=,lstart=', '-p', pids.join()]] as const);
    const options = { ...LIST_OPTIONS, timeout: 10_000, env: { ...process.env, LC_ALL: 'C' } };
    return (await promisify(execFile)(program, args, options)).stdout;
  },

  /** Windows only: one line for each child, without the window that a console has. */
  async childrenOnWindows(pid: number): Promise<string> {
    const filter = `ParentProcessId=${pid} AND Name<>'conhost.exe'`;
    const script = `Get-CimInstance Win32_Process -Filter "${filter}" | ForEach-Object ProcessId`;
    const options = { ...LIST_OPTIONS, timeout: 10_000 };
    const args = ['-NoProfile', '-Command', script];
    return (await promisify(execFile)('powershell', args, options)).stdout;
  },

  /** Windows only: ends processes with all that they started. */
  async killTrees(pids: readonly number[]): Promise<void> {
    await promisify(execFile)('taskkill', killTrees(pids), KILL_OPTIONS);
  },
  killTreesNow(pids: readonly number[]): void {
    execFileSync('taskkill', killTrees(pids), { ...KILL_OPTIONS, stdio: 'ignore' });
  },
};
