import { readFileSync, statSync } from 'node:fs';
import { join, normalize } from 'node:path';

import { walkFiles } from './walk';

const MAX_LEVEL = 6;
const MAX_FILE_BYTES = 10_000_000;

const SCAN_EXTENSIONS =
  /\.(?:[jt]sx?|[mc]js|json|env|ya?ml|py|sh|bash|zsh|toml|go|rb|php|cs|java|kt|swift|rs|config|cfg|ini|tf|hcl)$/i;

/** A quoted value behind a telling name, or a variable with such a name and any value. */
const SECRET_PATTERN =
  /(?:api[_-]?key|secret|password|token|auth|credential|private[_-]?key)\s*[:=]\s*['"][\w/+.~=-]{12,}['"]|(?:^|\bexport\s+)(?=[a-z])\w*(?:KEY|SECRET|TOKEN|PASSWORD|AUTH|CREDENTIAL)\s*=\s*[\w/+.~=-]{12,}/im;

/** The files of a folder that seem to have a secret written into them. */
export function scanForSecrets(root: string): string[] {
  const enters = (name: string) => name !== 'node_modules' && name !== '.git';
  return [...walkFiles(root, { maxLevel: MAX_LEVEL, enters })]
    .filter(({ name, path }) => SCAN_EXTENSIONS.test(name) && holdsSecret(join(root, path)))
    .map(({ path }) => normalize(path));
}

function holdsSecret(path: string): boolean {
  try {
    return statSync(path).size <= MAX_FILE_BYTES && SECRET_PATTERN.test(readFileSync(path, 'utf8'));
  } catch {
    return false;
  }
}
