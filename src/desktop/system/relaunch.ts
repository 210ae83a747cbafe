import { spawn } from 'node:child_process';

/** Starts this program again, with the same arguments, as soon as this process ends. */
export function relaunchAtExit(): void {
  process.once('exit', () => {
    spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], {
      detached: true,
      stdio: 'ignore',
    }).unref();
  });
}
