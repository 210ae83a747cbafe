import { join, win32 } from 'node:path';

import { APP_DOMAIN, SPLASH_PATH } from '#shared/page-address';

/** How the system starts Orvane: what `npm start` does, without npm. */
export interface StartCommand {
  /** The folder of the application. */
  readonly folder: string;
  /** The Node that runs it now. */
  readonly node: string;
}

/** The launcher `orvane` for a shell of Unix. Its arguments are folders and links. */
export function unixLauncher({ folder }: StartCommand): string {
  const quoted = (...names: string[]) => `'${join(folder, ...names).replaceAll("'", "'\\''")}'`;
  return [
    '#!/usr/bin/env sh',
    // Orvane's own Node comes first. It is missing until the packages are installed.
    `PATH=${quoted('node_modules/.bin')}:$PATH`,
    'export PATH',
    // In a shell of its own, so that this one looks for the Node that it may install.
    `(node ${quoted('scripts/setup.mjs')} --unless-open) && exec node ${quoted('scripts/start.mjs')} "$@"`,
    '',
  ].join('\n');
}

/**
 * The same for the command line of Windows. It reads the file in the encoding of an old system, so
 * the paths go from the place of the launcher on: the name of the user is not among them.
 */
export function windowsLauncher({ folder, node }: StartCommand, place: string): string {
  const quoted = (path: string) => {
    const way = win32.relative(place, path);
    const isNear = !win32.isAbsolute(way);
    return `"${isNear ? '%~dp0' : ''}${way.replaceAll('%', '%%')}"`;
  };
  const script = (name: string) => `${quoted(node)} ${quoted(win32.join(folder, 'scripts', name))}`;
  return `@echo off\r\n${script('setup.mjs')} --unless-open && ${script('start.mjs')} %*\r\n`;
}

/** What Chrome calls the window under Wayland. Under X11 it has the name of the entry. */
const WINDOW_NAME = `chrome-app.${APP_DOMAIN}_${SPLASH_PATH.replaceAll('/', '_')}-Default`;

/** The entry in the menus of Linux. */
export function desktopEntry(launcher: string, icon: string, opensFolders: boolean): string {
  const types = [...(opensFolders ? ['inode/directory'] : []), 'x-scheme-handler/orvane'];
  return [
    '[Desktop Entry]',
    'Type=Application',
    'Name=Orvane',
    'Comment=Open project folders with Orvane',
    `Exec=${entryText(programInEntry(launcher))} %U`,
    `Icon=${entryText(icon)}`,
    'Terminal=false',
    'Categories=Development;',
    `MimeType=${types.join(';')};`,
    'StartupNotify=true',
    `StartupWMClass=${WINDOW_NAME}`,
    '',
  ].join('\n');
}

/** Some programs that read entries take quotes for a part of the name, so only odd names have them. */
function programInEntry(path: string): string {
  const program = path.replaceAll('%', '%%');
  return /^[\w./%+@:,-]+$/.test(path) ? program : `"${program.replace(/["`$\\]/g, '\\$&')}"`;
}

const ESCAPES: Readonly<Record<string, string>> = { '\\': '\\\\', '\n': '\\n', '\r': '\\r' };
const entryText = (text: string): string =>
  text.replace(/[\\\n\r]/g, (character) => ESCAPES[character] ?? character);
