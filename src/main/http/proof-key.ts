import { createHash, randomBytes } from 'node:crypto';

/** Proves that whoever trades a code for a credential is the one who began the sign-in. */
export function createPkcePair(): { verifier: string; challenge: string } {
  const verifier = randomBytes(48).toString('base64url');
  return { verifier, challenge: createHash('sha256').update(verifier).digest('base64url') };
}
