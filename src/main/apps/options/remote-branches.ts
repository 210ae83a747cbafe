/*
 * Turns a typed repository address into a sorted list of branch names by asking git for the heads
 * of the remote. The address is trimmed, its host is read and put before the network policy, and
 * only then does git run. A blank address gives an empty list without an error, while a refusal or
 * a failed lookup gives an empty list with a sentence for the form.
 */
import { tmpdir } from 'node:os';

import { createGit } from '#node/git/git-client';
import { messageOf } from '#shared/errors';
import type { FormOptions } from '#shared/forms/form-options';
import { splitLogin } from '#shared/git/remote-address';

import { createLogger } from '../../core/logger';
import { policyService } from '../../policy/policy-service';

const log = createLogger('apps');

const BRANCH_LOOKUP_TIMEOUT_MS = 20_000;
const MAX_BRANCHES = 300;
/**
 * Tested on the text of git's failure to choose between the two hints; "Authentication failed"
 * matches in any case of letters.
 */
const REFUSED = /authenticat|denied|403|401|could not read Username/i;

/** The branches of the repository at an address that somebody typed. */
export async function remoteBranches(typed: string, signal?: AbortSignal): Promise<FormOptions> {
  const written = typed.trim();
  if (!written) return { options: [] };
  const remote = readAddress(written);
  if (!remote) return nothing('That does not look like a repository address.');
  const { address, host } = remote;
  try {
    // Throws when the policy denies the host. It has to come before `listHeads`, or git would
    // contact the host first.
    policyService.assert({ action: 'network.request', context: { host, method: 'GET' } });
  } catch (error) {
    return nothing(messageOf(error));
  }
  try {
    const options = parseRemoteHeads(await listHeads(address, signal));
    if (options.length > 0) return { options };
    return nothing('That repository answered but has no branches yet.');
  } catch (error) {
    const reason = messageOf(error);
    // The log gets up to 300 characters of the reason; the form gets a fixed sentence instead.
    log.warn('Could not list remote branches', { error: reason.slice(0, 300) });
    return nothing(
      REFUSED.test(reason)
        ? 'This repository needs credentials that are not available here. Type the branch name instead.'
        : 'Could not read the branches from that repository. Type the branch name instead.',
    );
  }
}

const nothing = (error: string): FormOptions => ({ options: [], error });

/** Git gets the address in the very form in which its host was read here. */
function readAddress(written: string): { address: string; host: string } | undefined {
  // "git@host:path" is no URL, so its host is what stands between "@" and the first colon.
  const [, host] = /^git@([^:/\s]+):/i.exec(written) ?? [];
  if (host) return { address: written, host };
  const url = /^(?:https?|ssh):\/\//i.test(written) ? URL.parse(written) : null;
  return url?.hostname ? { address: url.href, host: url.hostname } : undefined;
}

function listHeads(written: string, signal: AbortSignal | undefined): Promise<string> {
  const { address, login } = splitLogin(written);
  // The lookup ends at the caller's signal or after 20 seconds, whichever comes first.
  const timeout = AbortSignal.timeout(BRANCH_LOOKUP_TIMEOUT_MS);
  const git = createGit(tmpdir(), BRANCH_LOOKUP_TIMEOUT_MS, login && { ...login, address }, {
    signal: signal ? AbortSignal.any([signal, timeout]) : timeout,
  });
  // After "--" git reads the address as a repository, even if it began with a dash.
  return git.listRemote(['--heads', '--', address]);
}

/**
 * The names of the branches in what git lists. Of too many, those of the whole project stay: "main"
 * comes after each "feature/…".
 */
export function parseRemoteHeads(text: string): string[] {
  const names = text.split(/\r?\n/).flatMap((line) => {
    const [, reference = ''] = line.split('\t');
    const [, name] = /^refs\/heads\/(.+)/.exec(reference.trim()) ?? [];
    return name?.trim() || [];
  });
  const sorted = [...new Set(names)].sort((a, b) => a.localeCompare(b));
  // Names without a slash form the first group, so the cut below drops them last. Both groups keep
  // the sorted order.
  const [main, others] = [false, true].map((isInGroup) =>
    sorted.filter((name) => name.includes('/') === isInGroup),
  );
  const kept = new Set([...(main ?? []), ...(others ?? [])].slice(0, MAX_BRANCHES));
  // Filtering the sorted list brings back alphabetical order, which grouping had broken.
  return sorted.filter((name) => kept.has(name));
}
