import { readFileSync } from 'node:fs';
import { join } from 'node:path';

/**
 * A certificate with its key, which protects nothing: it was made for tests. It is for this machine,
 * for the publisher of the runtime for local models, whom tests play here, and for "api.example" and
 * "accounts.example".
 */
export const certificateFile = join(import.meta.dirname, 'localhost.pem');
export const certificate = readFileSync(certificateFile, 'utf8');
