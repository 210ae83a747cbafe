/*
 * Puts a fake gdbus first on the PATH, sends one notification and reads back the arguments that
 * the program received. The browser fallback is a mock that must stay unused.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterEach, expect, test, vi } from 'vitest';

import { createNotifier } from './notifications';

const folder = mkdtempSync(join(tmpdir(), 'orvane-notifier-'));
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

test.runIf(process.platform === 'linux')(
  'the system shows our name, icon and plain text',
  async () => {
    const told = join(folder, 'told');
    const program = join(folder, 'gdbus');
    // Prints each argument on a line of its own, so the test can tell them apart by splitting.
    writeFileSync(program, `#!/bin/sh\nprintf '%s\\n' "$@" > ${told}\n`);
    chmodSync(program, 0o700);
    vi.stubEnv('PATH', `${folder}:${process.env['PATH']}`);
    const runHidden = vi.fn();
    const icon = `data:image/png;base64,${btoa('picture')}`;
    await createNotifier({ runHidden })({ title: '-- "Done"', body: 'a < b\nc', icon });
    expect(runHidden).not.toHaveBeenCalled();
    // What follows the bare "--" argument is name, "uint32 0", icon file, title and body; the
    // second is skipped. The line break in the body arrives escaped and does not split it.
    const [name, , file = '', title, body] =
      readFileSync(told, 'utf8').split('--\n')[1]?.split('\n') ?? [];
    expect([name, title, body]).toEqual(['"Orvane"', '"-- \\"Done\\""', '"a &lt; b\\nc"']);
    expect(readFileSync(JSON.parse(file), 'utf8')).toBe('picture');
  },
);
