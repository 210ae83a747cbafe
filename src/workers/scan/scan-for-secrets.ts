import { readFileSync, statSync } from 'node:fs';
import { join, normalize } from 'node:path';

import { API_KEYS } from '#shared/redaction/api-keys';

import { walkFiles } from './walk';

const MAX_LEVEL = 6;
const MAX_FILE_BYTES = 10_000_000;

const SCANNED =
  /(?:\.(?:[jt]sx?|[mc]js|json|env|ya?ml|py|sh|bash|zsh|toml|go|rb|php|cs|java|kt|swift|rs|config|cfg|ini|tf|hcl|properties|pem|key|ppk)|^\.env\..+|^id_(?:rsa|dsa|ecdsa|ed25519))$/i;
const IS_EXAMPLE = /\.(?:example|sample|template)$/i;

/** Names end so. */
const NAME = String.raw`(?:key|secret|token|password|passwd|auth|credential)`;
/** A value that somebody made up: no word of a translation, no variable and no path. */
const VALUE = String.raw`(?=[^\s'"]*\d)(?![$%<{/.])[^\s'"\`,;{}<>()]{8,}`;

const SECRETS: readonly RegExp[] = [
  // A quoted value behind a telling name, or a variable with such a name and any value
  /(?:api[_-]?key|secret|password|token|auth|credential|private[_-]?key)\s*[:=]\s*['"][\w/+.~=-]{12,}['"]|(?:^|\bexport\s+)(?=[a-z])\w*(?:KEY|SECRET|TOKEN|PASSWORD|AUTH|CREDENTIAL)\s*=\s*[\w/+.~=-]{12,}/im,
  API_KEYS,
  /-----BEGIN [A-Z ]*PRIVATE KEY-----(?:\\n|\s)+[\w+/=]{20}/,
  // postgres://shop:… @db/shop
  /\b[a-z][a-z\d+.-]{0,20}:\/\/[^\s/"'@:{}<>$]{0,100}:(?!(?:pass(?:word|wd)?|pw|secret|token|x+|\*+)@)[^\s/"'@{}<>$]{3,200}@[\w[]/i,
];

/** In some files, names and values are written in their own way. */
const NOTATIONS: readonly (readonly [file: RegExp, secret: RegExp])[] = [
  [
    /\.json$/i,
    new RegExp(String.raw`(?:api[_-]?key|secret|password|token)"\s*:\s*"${VALUE}"`, 'i'),
  ],
  [
    /\.properties$/i,
    new RegExp(String.raw`^[ \t]*[\w.-]*${NAME}[ \t]*[=:][ \t]*${VALUE}[ \t]*$`, 'im'),
  ],
  [
    /\.ya?ml$/i,
    new RegExp(
      String.raw`^[ \t]*(?:-[ \t]+)?["']?[A-Z][A-Z\d_]*${NAME.toUpperCase()}[ \t]*[:=][ \t]*["']?${VALUE}["']?[ \t]*$`,
      'm',
    ),
  ],
];

/** The files of a folder that seem to have a secret written into them. */
export function scanForSecrets(root: string): string[] {
  const enters = (name: string) => name !== 'node_modules' && name !== '.git';
  return [...walkFiles(root, { maxLevel: MAX_LEVEL, enters })]
    .filter(({ name }) => SCANNED.test(name) && !IS_EXAMPLE.test(name))
    .filter(({ path }) => holdsSecret(join(root, path)))
    .map(({ path }) => normalize(path));
}

function holdsSecret(path: string): boolean {
  try {
    if (statSync(path).size > MAX_FILE_BYTES) return false;
    const text = readFileSync(path, 'utf8');
    const notations = NOTATIONS.filter(([file]) => file.test(path)).map(([, secret]) => secret);
    return [...SECRETS, ...notations].some((secret) => text.search(secret) >= 0);
  } catch {
    return false;
  }
}
