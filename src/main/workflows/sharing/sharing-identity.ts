import { decryptSecret, encryptSecret } from '../../core/crypto';
import { generateX25519KeyPair, type PeerKeyPair } from '../../core/peer-envelope';
import { withTransaction } from '../../database/client';
import { settingsRepo } from '../../database/repos/settings-repo';

const PUBLIC_KEY = 'workflow.p2pIdentity.publicKey';
const PRIVATE_KEY = 'workflow.p2pIdentity.privateKey.enc';

/**
 * The keys of this profile, made on first need. Others seal workflows for the public one; what they
 * sealed can be opened only as long as the private one stays.
 */
export function getOrCreateP2PIdentity(): PeerKeyPair {
  const publicKey = settingsRepo.get(PUBLIC_KEY);
  const privateKey = settingsRepo.get(PRIVATE_KEY);
  if (publicKey && privateKey) return { publicKey, privateKey: decryptSecret(privateKey) };
  const identity = generateX25519KeyPair();
  // Halves of two pairs would open nothing, and nobody could tell why.
  withTransaction(() => {
    settingsRepo.set(PUBLIC_KEY, identity.publicKey);
    settingsRepo.set(PRIVATE_KEY, encryptSecret(identity.privateKey));
  });
  return identity;
}
