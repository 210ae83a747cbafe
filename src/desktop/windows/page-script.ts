import { readFileSync } from 'node:fs';

import type { PageSetup } from '#shared/bridge-messages';

/** Makes the script that runs in a page before its own ones. */
export type PageScript = (setup: PageSetup) => string;

/** Reads the built script, which expects a `pageSetup` that only it can see. */
export function readPageScript(file: string): PageScript {
  const source = readFileSync(file, 'utf8');
  return (setup) => `{ const pageSetup = ${JSON.stringify(setup)};\n${source}\n}`;
}
