import { readFileSync } from 'node:fs';
import { join } from 'node:path';

/** A certificate for this machine with its key, which protects nothing: it was made for tests. */
export const certificateFile = join(import.meta.dirname, 'localhost.pem');
export const certificate = readFileSync(certificateFile, 'utf8');
