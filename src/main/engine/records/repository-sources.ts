import { NonRetryableError } from '#shared/errors';
import { isRecord, plainText } from '#shared/workflow/json-value';

/** Reading what people and other steps write down as repositories. */

/** A repository as it was given. Its texts are data. */
export interface RepositoryCandidate {
  readonly url: string;
  readonly name: string;
  /** Undefined when the step decides; empty for the default branch. */
  readonly branch?: string;
  readonly primary: boolean;
}

const PROTOCOLS = ['http:', 'https:', 'ssh:', 'git:'];
const SCP_ADDRESS = /^git@[\w.-]+:[\w./-]+$/;

const MAX_NAME_LENGTH = 80;
/** Where a workspace keeps other things. What lies in the last one decides which programs git runs. */
const TAKEN_NAMES = ['attachments', 'repositories', '.git'];

export function normaliseRepositoryCandidates(raw: unknown): RepositoryCandidate[] {
  if (typeof raw === 'string') return candidatesIn(raw);
  if (Array.isArray(raw)) {
    return raw.flatMap((item) => {
      if (typeof item === 'string') return candidatesIn(item);
      return isRecord(item) ? [candidate(item)] : [];
    });
  }
  if (!isRecord(raw)) return [];
  const list = [raw.repositories, raw.repos].find(Array.isArray);
  if (list) return normaliseRepositoryCandidates(list);
  return 'url' in raw || 'repositoryUrl' in raw ? [candidate(raw)] : [];
}

const candidatesIn = (text: string): RepositoryCandidate[] =>
  splitRepositoryString(text).map((url) => ({ url, name: '', primary: false }));

const candidate = (item: Record<string, unknown>): RepositoryCandidate => ({
  url: plainText(item.url || item.repositoryUrl).trim(),
  name: plainText(item.name).trim(),
  ...(item.branch != null && { branch: plainText(item.branch).trim() }),
  primary: item.primary === true,
});

export const splitRepositoryString = (text: string): string[] =>
  text
    .split(/[\r\n,]+/)
    .map((part) => part.trim())
    .filter(Boolean);

/** Fails for an address that git could take for a file or a program of this machine. */
export function validateGitUrl(url: string): void {
  if (SCP_ADDRESS.test(url)) return;
  const { protocol } = URL.parse(url) ?? {};
  if (!protocol) {
    throw new NonRetryableError(
      'The address of a repository cannot be read. It looks like "https://example.com/team/project.git" or "git@example.com:team/project.git".',
    );
  }
  if (!PROTOCOLS.includes(protocol)) {
    throw new NonRetryableError(`Unsupported repository URL protocol: ${protocol}`);
  }
}

/** The last part of an address, which names the repository. */
export const inferRepoName = (url: string): string =>
  url.replace(/^.*[/:]/s, '').replace(/\.git$/, '');

/** A name that a folder can have. */
export function safeRepoName(name: string): string {
  const safe = name
    .trim()
    .replace(/\.git$/i, '')
    .replace(/[^\w.-]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, MAX_NAME_LENGTH);
  if (/^\.*$/.test(safe)) return 'repository';
  return TAKEN_NAMES.includes(safe.toLowerCase()) ? `${safe}-repository` : safe;
}

/** Names that differ in more than their letter case. The later one gets its place in the list. */
export function uniqueNames(names: readonly string[]): string[] {
  const taken = new Set<string>();
  return names.map((name, index) => {
    let unique = name;
    for (let number = index + 1; taken.has(unique.toLowerCase()); number++) {
      unique = `${name}-${number}`;
    }
    taken.add(unique.toLowerCase());
    return unique;
  });
}
