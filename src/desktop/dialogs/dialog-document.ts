import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

import { z } from 'zod';

import type { DesktopWindow } from '../desktop';
import { withinTime } from '../system/time-limit';
import type { DialogSetup, PageData } from './dialog-messages';

/** The properties of the application's theme that a dialog takes over from its parent window. */
const THEME = [
  'color-scheme',
  ...['bg', 'surface', 'surface-2', 'surface-3', 'border', 'border-strong'].map(property),
  ...['text', 'text-muted', 'text-faint', 'accent', 'fill', 'fill-hover', 'on-fill'].map(property),
  ...['danger', 'warning', 'info', 'font-sans'].map(property),
];

function property(name: string): string {
  return `--qx-${name}`;
}

/** The whole page of a dialog, ready to draw. */
export async function dialogDocument(
  pageFolder: string,
  setup: DialogSetup,
  parent: DesktopWindow | undefined,
): Promise<string> {
  const [script, style, theme] = await Promise.all([
    readFile(join(pageFolder, 'dialog-page.js'), 'utf8'),
    readFile(join(pageFolder, 'dialog-page.css'), 'utf8'),
    themeOf(parent),
  ]);
  const data = JSON.stringify({ theme, setup } satisfies PageData).replaceAll('<', '\\u003c');
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<style>${style}</style>
<body>
<script>const pageData = ${data};</script>
<script>${script}</script>
</body>
</html>`;
}

/** Without a parent, or when it does not answer, the dialog follows the colours of the system. */
async function themeOf(parent: DesktopWindow | undefined): Promise<Record<string, string>> {
  if (!parent) return {};
  const script = `(() => {
    const style = getComputedStyle(document.body);
    return Object.fromEntries(${JSON.stringify(THEME)}.map((name) => [name, style.getPropertyValue(name)]));
  })()`;
  try {
    const theme = await withinTime(300, 'The window is busy.', parent.run<unknown>(script));
    return z.record(z.string(), z.string()).parse(theme);
  } catch {
    return {};
  }
}
