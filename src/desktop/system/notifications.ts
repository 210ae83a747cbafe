import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { DesktopNotification } from '../desktop';
import type { HostContext } from '../host-context';
import { runProgram } from './run-program';

const NAME = 'Orvane';
const PATIENCE_MS = 3000;
const ABSENCE_MS = 60_000;

/**
 * Shows notifications in the application's own name. Only where no program of the system can do
 * that, the browser shows them in its name. Once that has worked, nobody waits for the next one: if
 * it fails, the one after it tells.
 */
export function createNotifier({ runHidden }: Pick<HostContext, 'runHidden'>) {
  const iconFile = createIconFile();
  let works = false;
  /** When to look again for a program that was not there. */
  let askAgainAt = 0;
  let last: Promise<void> = Promise.resolve();

  async function show(notification: DesktopNotification): Promise<void> {
    if (process.platform === 'linux' && Date.now() >= askAgainAt) {
      for (const [program, args] of freedesktop(notification, iconFile(notification.icon))) {
        try {
          await runProgram(program, args, { timeoutMs: PATIENCE_MS });
          return;
        } catch {
          // The next one may be there.
        }
      }
      askAgainAt = Date.now() + ABSENCE_MS;
    }
    await runHidden(browserScript(notification));
  }

  return async (notification: DesktopNotification): Promise<void> => {
    const shown = last.then(() => show(notification));
    last = shown.then(
      () => void (works = true),
      () => void (works = false),
    );
    if (!works) await shown;
  };
}

type Command = readonly [program: string, args: readonly string[]];

const SERVICE = 'org.freedesktop.Notifications';
const OBJECT = `/${SERVICE.replaceAll('.', '/')}`;
const CALL = `call --session --dest ${SERVICE} --object-path ${OBJECT} --method ${SERVICE}.Notify --`;

function freedesktop({ title, body }: DesktopNotification, icon: string): Command[] {
  const texts = [icon, title, escaped(body)].map(variantText);
  return [
    [
      'gdbus',
      [...CALL.split(' '), variantText(NAME), 'uint32 0', ...texts, '@as []', '@a{sv} {}', '-1'],
    ],
    ['notify-send', ['--app-name', NAME, '--icon', icon, '--', title, escaped(body)]],
  ];
}

/** The text of a notification may hold markup. Ours has none. */
const escaped = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

/** A text as it is written among the values of a D-Bus call. JSON knows no escapes that this lacks. */
const variantText = (text: string): string =>
  JSON.stringify(text.replaceAll('\0', '').toWellFormed());

/** Puts an icon, given as a data URL, where other programs can read it as long as we run. */
function createIconFile(): (icon?: string) => string {
  let written = { icon: '', path: '' };
  return (icon = '') => {
    const png = /^data:image\/png;base64,(.+)$/s.exec(icon)?.[1];
    if (!png || icon === written.icon) return written.path;
    const folder = mkdtempSync(join(tmpdir(), 'orvane-icon-'));
    process.once('exit', () => rmSync(folder, { recursive: true, force: true }));
    const path = join(folder, 'orvane.png');
    writeFileSync(path, Buffer.from(png, 'base64'));
    written = { icon, path };
    return path;
  };
}

/** Some systems never tell that they show it, but all tell soon that they do not. */
function browserScript({ title, body, icon }: DesktopNotification): string {
  return `new Promise((resolve, reject) => {
    const notification = new Notification(${JSON.stringify(title)}, ${JSON.stringify({ body, icon })});
    notification.onshow = () => resolve();
    notification.onerror = () => reject(new Error('The system shows no notifications.'));
    setTimeout(resolve, 500);
  })`;
}
