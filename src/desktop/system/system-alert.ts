import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

interface Command {
  readonly program: string;
  readonly args: readonly string[];
}

type Alert = (title: string, text: string) => readonly Command[];

const APPLE_SCRIPT = [
  'on run argv',
  'display alert (item 1 of argv) message (item 2 of argv) as critical',
  'end run',
];

/** Programs that show a message, the best first. Few systems have all of theirs, and some have none. */
const alerts: Partial<Record<NodeJS.Platform, Alert>> = {
  darwin: (title, text) => [
    {
      program: 'osascript',
      args: [...APPLE_SCRIPT.flatMap((line) => ['-e', line]), title, text],
    },
  ],
  win32: (title, text) => [
    {
      program: 'powershell.exe',
      args: [
        '-NoProfile',
        '-NonInteractive',
        '-Command',
        'Add-Type -AssemblyName System.Windows.Forms; ' +
          `[Windows.Forms.MessageBox]::Show(${quoted(text)}, ${quoted(title)}, 'OK', 'Error')`,
      ],
    },
  ],
};

const freedesktop: Alert = (title, text) => [
  { program: 'zenity', args: ['--error', '--no-markup', '--title', title, '--text', text] },
  { program: 'kdialog', args: ['--title', title, '--error', escaped(text)] },
  { program: 'xmessage', args: ['-center', '-title', title, inShortLines(text)] },
];

const inShortLines = (text: string): string => text.replace(/(.{60}\S*) /g, '$1\n');

/** A text of PowerShell in which nothing is special: it knows several characters as quotes. */
const quoted = (text: string): string => `'${text.replaceAll(/['‘’‚‛]/g, '$&$&')}'`;

/** As text of a page. */
const escaped = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('\n', '<br>');

/**
 * Shows a message without the application's own browser, which may be what is wrong. It stays on the
 * screen when this process ends. Where no program is there for it, a fresh browser shows it.
 */
export async function showSystemAlert(title: string, text: string): Promise<void> {
  const commands = (alerts[process.platform] ?? freedesktop)(title, text);
  for (const { program, args } of [...commands, ...browserAlert(title, text)]) {
    try {
      const child = spawn(program, args, { detached: true, stdio: 'ignore', windowsHide: true });
      await once(child, 'spawn');
      child.unref();
      return;
    } catch {
      // The next one may be there.
    }
  }
}

function browserAlert(title: string, text: string): Command[] {
  const program = process.env['ORVANE_BROWSER'];
  if (!program) return [];
  const page = `<meta charset=utf-8><meta name=color-scheme content="dark light"><title>${escaped(title)}</title>
    <body style="font: 15px/1.5 system-ui; padding: 16px; overflow-wrap: anywhere">${escaped(text)}`;
  const args = [
    `--app=data:text/html,${encodeURIComponent(page)}`,
    `--user-data-dir=${mkdtempSync(join(tmpdir(), 'orvane-message-'))}`,
    '--window-size=520,260',
    '--no-first-run',
    '--no-default-browser-check',
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ];
  return [{ program, args }];
}
