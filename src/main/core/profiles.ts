import { basename, join } from 'node:path';

import { accountIdentity, type Account } from './account';
import { sha256 } from './crypto';
import { getAppPaths } from './paths';

/** Whose data it is. Each profile has its own database, search index, workspaces and backups. */
export interface ProfileIdentity {
  readonly id: string;
  readonly email: string | null;
  readonly isGuest: boolean;
}

const GUEST: ProfileIdentity = { id: 'guest', email: null, isGuest: true };

let opened: ProfileIdentity | undefined;

/** The profile of an account, and that of the guest without one. */
function profileOf(account: Account | undefined): ProfileIdentity {
  const email = account?.email;
  if (!email) return GUEST;
  // Folders are named after the digest, never after the address.
  const digest = sha256(email.trim().toLowerCase());
  return { id: `u_${digest.slice(0, 16)}`, email, isGuest: false };
}

/** The profile of whoever is signed in now. */
const current = () => profileOf(accountIdentity.current());

/**
 * The profile whose data this process has open. The first call decides it for good, whoever signs
 * in or out later: a change of account restarts the application.
 */
function active(): ProfileIdentity {
  opened ??= current();
  return opened;
}

/** The guest uses the folder itself; accounts have theirs inside it. */
function ownFolder(folder: string, { id, isGuest }: ProfileIdentity): string {
  return isGuest ? folder : join(folder, 'profiles', id);
}

/** Names whose data the application works on, and where it lies. */
export const profileService = {
  current,
  active,
  /** True when the open data belongs to someone else than who is signed in now. */
  hasDivergedFromSession: () => current().id !== active().id,
  /** Whether the open data would stay open for an account, or for the guest without one. */
  staysOpenFor: (account: Account | undefined) => profileOf(account).id === active().id,

  databaseFile(profile = active()): string {
    const { data, dbFile } = getAppPaths();
    return join(ownFolder(data, profile), basename(dbFile));
  },
  vectorIndexDir: (profile = active()) => ownFolder(getAppPaths().vectorIndex, profile),
  checkpointObjectsDir: (profile = active()) => ownFolder(getAppPaths().checkpointObjects, profile),
  workspacesDir: (profile = active()) => ownFolder(getAppPaths().workspaces, profile),
  /** The same with those from before the user chose another place: the newest first. */
  allWorkspacesDirs(profile = active()): string[] {
    const { workspaces, earlierWorkspaces } = getAppPaths();
    return [workspaces, ...earlierWorkspaces].map((folder) => ownFolder(folder, profile));
  },
  backupsDir: (profile = active()) => ownFolder(getAppPaths().backups, profile),
};
