import { readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

/**
 * Writes the address at which test programs reach the browser into a file, as soon as the browser
 * has opened its port.
 */
export async function announceDebuggingPort(dataFolder: string, file: string): Promise<void> {
  for (;;) {
    const [port] = (
      await readFile(join(dataFolder, 'DevToolsActivePort'), 'utf8').catch(() => '')
    ).split('\n');
    if (port) {
      // In one step, so that nobody reads half of it.
      await writeFile(`${file}.new`, `http://127.0.0.1:${port}`);
      return rename(`${file}.new`, file);
    }
    await delay(20, undefined, { ref: false });
  }
}
