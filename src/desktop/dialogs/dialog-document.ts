import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

import { z } from 'zod';

import { withinTime } from '#node/within-time';

import type { DesktopWindow } from '../desktop';
import type { DialogSetup, PageData } from './dialog-messages';

/** The properties of the application's theme that a dialog takes over from its parent window. */
const THEME = [
  'color-scheme',
  ...['bg', 'surface', 'surface-2', 'surface-3', 'border', 'border-strong'].map(property),
  ...['text', 'text-muted', 'text-faint', 'accent', 'fill', 'fill-hover', 'on-fill'].map(property),
  ...['focus', 'danger', 'warning', 'info', 'font-sans'].map(property),
];

/** Names the file of the parent's font in what the parent answers. */
const FONT = 'font';

/**
 * Runs in the parent window. A dialog has an origin of its own and can't load the font that the
 * window shows, so the file with its Latin letters is handed over as a data URL.
 */
const READ_THEME = `(async () => {
  const style = getComputedStyle(document.body);
  const theme = Object.fromEntries(${JSON.stringify(THEME)}.map((name) => [name, style.getPropertyValue(name)]));
  const plain = (name) => name.replaceAll(/["']/g, '').trim();
  const family = plain(style.fontFamily.split(',')[0]);
  const face = [...document.styleSheets]
    .flatMap((sheet) => [...sheet.cssRules])
    .find((rule) => rule instanceof CSSFontFaceRule && plain(rule.style.fontFamily) === family
      && rule.style.getPropertyValue('unicode-range').toUpperCase().includes('U+20-7E'));
  const [, file] = face?.style.getPropertyValue('src').match(/url\\("?([^")]+)/) ?? [];
  if (!file) return theme;
  const blob = await (await fetch(new URL(file, face.parentStyleSheet.href ?? location.href))).blob();
  const reader = new FileReader();
  await new Promise((done) => { reader.onloadend = done; reader.readAsDataURL(blob); });
  return { ...theme, ${FONT}: reader.result };
})()`;

function property(name: string): string {
  return `--qx-${name}`;
}

/** The whole page of a dialog, ready to draw. */
export async function dialogDocument(
  pageFolder: string,
  setup: DialogSetup,
  parent: DesktopWindow | undefined,
): Promise<string> {
  const [script, style, { [FONT]: font, ...theme }] = await Promise.all([
    readFile(join(pageFolder, 'dialog-page.js'), 'utf8'),
    readFile(join(pageFolder, 'dialog-page.css'), 'utf8'),
    themeOf(parent),
  ]);
  const data = JSON.stringify({ theme, setup } satisfies PageData).replaceAll('<', '\\u003c');
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<style>${style}${font ? fontFace(font) : ''}</style>
<body>
<script>const pageData = ${data};</script>
<script>${script}</script>
</body>
</html>`;
}

function fontFace(file: string): string {
  return /^data:[\w/;-]+,?[\w+/=,]*$/.test(file)
    ? `@font-face { font-family: 'Window font'; font-weight: 100 900; src: url(${file}) }`
    : '';
}

/** Without a parent, or when it does not answer, the dialog follows the colours of the system. */
async function themeOf(parent: DesktopWindow | undefined): Promise<Record<string, string>> {
  if (!parent) return {};
  try {
    const limit = { ms: 300, timeoutMessage: 'The window is busy.' };
    const theme = await withinTime(limit, () => parent.run<unknown>(READ_THEME));
    return z.record(z.string(), z.string()).parse(theme);
  } catch {
    return {};
  }
}
