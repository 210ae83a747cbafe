import { stat } from 'node:fs/promises';
import { basename, dirname, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';

import { launchProgram, runPowerShell, runProgram } from './run-program';

/** How a system opens an address or a path in the program it has for it, and shows a file. */
interface Opener {
  open(target: string): Promise<unknown>;
  reveal(path: string): Promise<unknown>;
}

const openers: Partial<Record<NodeJS.Platform, Opener>> = {
  darwin: {
    open: (target) => launchProgram('open', [target]),
    reveal: (path) => launchProgram('open', ['-R', path]),
  },
  win32: {
    open: (target) =>
      runPowerShell(
        '$start = New-Object Diagnostics.ProcessStartInfo $env:ORVANE_TARGET; ' +
          '$start.UseShellExecute = $true; [void][Diagnostics.Process]::Start($start)',
        target,
      ),
    // Explorer reads its own command line, in which a path holds no quotes, and always ends with 1.
    reveal: (path) =>
      launchProgram('explorer.exe', [`/select,"${path}"`], { verbatim: true, anyExitCode: true }),
  },
};

const freedesktop: Opener = {
  open: (target) => launchProgram('xdg-open', [target]),
  async reveal(path) {
    // A comma would start a second entry of the list.
    const address = pathToFileURL(path).href.replaceAll(',', '%2C');
    const service = 'org.freedesktop.FileManager1';
    try {
      await runProgram(
        'dbus-send',
        [
          '--session',
          '--print-reply',
          '--reply-timeout=3000',
          `--dest=${service}`,
          '/org/freedesktop/FileManager1',
          `${service}.ShowItems`,
          `array:string:${address}`,
          'string:',
        ],
        { timeoutMs: 5000 },
      );
    } catch {
      // No file manager listens: the folder is the next best thing to show.
      await freedesktop.open(dirname(path));
    }
  },
};

const opener = openers[process.platform] ?? freedesktop;

export async function openAddress(address: string): Promise<void> {
  if (!URL.canParse(address)) throw new Error(`"${address}" is not an address that can be opened.`);
  try {
    await opener.open(new URL(address).href);
  } catch (cause) {
    throw new Error(`The system has no program that opens ${address}.`, { cause });
  }
}

export async function openPath(path: string): Promise<void> {
  const target = await existing(path);
  try {
    await opener.open(target);
  } catch (cause) {
    throw new Error(`The system has no program that opens "${basename(target)}".`, { cause });
  }
}

export async function revealFile(path: string): Promise<void> {
  const target = await existing(path);
  try {
    await opener.reveal(target);
  } catch (cause) {
    throw new Error(`No file manager could show "${basename(target)}".`, { cause });
  }
}

async function existing(path: string): Promise<string> {
  const target = resolve(path);
  await stat(target).catch((cause: unknown) => {
    throw new Error(`"${target}" does not exist any more, or may not be read.`, { cause });
  });
  return target;
}
