/*
 * Reads a platform, host and project from a remote's address, picks a token that fits that host,
 * and opens the request through the platform's API. The parsed reference is what the token lookup
 * and both creating functions work from. They share one POST helper that hands back the status and
 * the reply without judging them, so each function reads success and error texts in its platform's
 * own form. Refused requests become errors that are not retried.
 */
import { safeOutboundFetch } from '#node/network/safe-outbound-fetch';
import { NonRetryableError } from '#shared/errors';
import { isRecord, parseJson, plainText } from '#shared/workflow/json-value';

import { readResponseTextCapped } from '../../http/read-response';
import { isRefusal } from '../../step-kit/final-failure';

/** Opening pull requests on GitHub, and merge requests on GitLab. */

export type GitPlatform = 'github' | 'gitlab';

/** A project on a git host, read from the address of a remote. */
export interface RemoteReference {
  readonly platform: GitPlatform;
  /** With its port, when the address has one. */
  readonly host: string;
  /** With all groups above the project. */
  readonly owner: string;
  readonly repo: string;
}

export interface PullRequest {
  readonly title: string;
  readonly body: string;
  readonly head: string;
  readonly base: string;
  readonly draft: boolean;
  readonly token: string;
}

/**
 * The number is the one within the project, or 0 when the reply has none.
 */
export interface OpenedRequest {
  readonly url: string;
  readonly number: number;
}

export const GITHUB_HOST = 'github.com';
const GITHUB_API = 'https://api.github.com';

const TIMEOUT_MS = 30_000;
const MAX_REPLY_BYTES = 1_000_000;

/** Undefined for addresses that name no project of a host that has an API. */
export function parseRemoteUrl(url: string): RemoteReference | undefined {
  // Tries the git@host:path form first, then http(s) with an optional login before the host. If
  // neither fits, the path stays empty and the result is undefined.
  const [, address = '', path = ''] =
    /^git@([^:]+):(.+)$/i.exec(url) ?? /^https?:\/\/(?:[^/]*@)?([^/]+)\/(.+)$/i.exec(url) ?? [];
  const segments = path
    .replace(/\.git$/, '')
    .split('/')
    .filter(Boolean);
  // The last segment is the project and the rest its owner: "group/sub/app.git" gives the owner
  // "group/sub" and the repo "app". A lone segment has no owner and is rejected.
  const repo = segments.pop();
  if (!repo || segments.length === 0) return undefined;
  const host = address.toLowerCase();
  // Decided by the host's name alone: a host without "gitlab" in it is treated as GitHub,
  // including self-hosted ones.
  const platform = host.includes('gitlab') ? 'gitlab' : 'github';
  return { platform, host, owner: segments.join('/'), repo };
}

interface TokenSource {
  readonly variables: readonly string[];
  /** These hosts may get the tokens: the public one, and those that the environment names. */
  readonly publicHost: string;
  readonly hostVariables: readonly string[];
}

/**
 * The order of the variables matters: the first one that is not empty wins.
 */
const TOKEN_SOURCES: Readonly<Record<GitPlatform, TokenSource>> = {
  github: {
    variables: ['GITHUB_TOKEN', 'GH_TOKEN'],
    publicHost: GITHUB_HOST,
    hostVariables: ['GH_HOST'],
  },
  gitlab: {
    variables: ['GITLAB_TOKEN', 'CI_JOB_TOKEN'],
    publicHost: 'gitlab.com',
    hostVariables: ['GITLAB_HOST', 'CI_SERVER_HOST'],
  },
};

/** The token of the step, else one of the environment if it is meant for this host; or "". */
export function resolveToken(
  explicit: string,
  { platform, host }: Pick<RemoteReference, 'platform' | 'host'>,
  env: Readonly<Record<string, string | undefined>> = process.env,
): string {
  // A token given by the step is used for whatever host the remote has; the host check below
  // guards only those of the environment.
  if (explicit) return explicit;
  const { variables, publicHost, hostVariables } = TOKEN_SOURCES[platform];
  const hosts = [publicHost, ...hostVariables.map((name) => hostOf(env[name]))];
  // Keeps the environment's tokens from being sent to a host that merely appears in a remote's
  // address. The comparison is exact, port included.
  if (!hosts.includes(host)) return '';
  return variables.map((name) => env[name]).find(Boolean) ?? '';
}

/** The variables hold a host, or an address there. */
const hostOf = (text = ''): string =>
  text
    .trim()
    .toLowerCase()
    .replace(/^https?:\/\//, '')
    .replace(/\/.*$/, '');

export async function createGithubPr(
  { host, owner, repo }: RemoteReference,
  { token, ...request }: PullRequest,
  signal?: AbortSignal,
): Promise<OpenedRequest> {
  // The public host has a separate API host; others serve the API under their own address.
  const api = host === GITHUB_HOST ? GITHUB_API : `https://${host}/api/v3`;
  // Each segment is encoded by itself, so the slashes between them remain. The token was taken out
  // of the request above and travels only in the header.
  const { status, reply } = await post(
    `${api}/repos/${[...owner.split('/'), repo].map(encodeURIComponent).join('/')}/pulls`,
    {
      Authorization: `Bearer ${token}`,
      Accept: 'application/vnd.github+json',
      'User-Agent': 'Orvane',
      'X-GitHub-Api-Version': '2022-11-28',
    },
    request,
    `GitHub API (${host})`,
    signal,
  );
  if (status < 300) return { url: plainText(reply.html_url), number: Number(reply.number) || 0 };
  // Entries may be objects or plain values. One with the message "A" and one with just the code
  // "invalid" become " (A; invalid)".
  const errors = (Array.isArray(reply.errors) ? reply.errors : [])
    .map((error) => (isRecord(error) ? plainText(error.message || error.code) : plainText(error)))
    .filter(Boolean);
  const details = errors.length > 0 ? ` (${errors.join('; ')})` : '';
  const message = plainText(reply.message) || `HTTP ${status}`;
  throw failure(status, `GitHub pull request creation failed: ${message}${details}`);
}

export async function createGitlabMr(
  { host, owner, repo }: RemoteReference,
  { title, body, head, base, token }: PullRequest,
  signal?: AbortSignal,
): Promise<OpenedRequest> {
  // GitLab takes the whole project path as a single id, so its slashes are encoded too:
  // "group/sub/app" becomes "group%2Fsub%2Fapp".
  const { status, reply } = await post(
    `https://${host}/api/v4/projects/${encodeURIComponent(`${owner}/${repo}`)}/merge_requests`,
    { 'PRIVATE-TOKEN': token },
    { title, description: body, source_branch: head, target_branch: base },
    `GitLab API (${host})`,
    signal,
  );
  if (status < 300) return { url: plainText(reply.web_url), number: Number(reply.iid) || 0 };
  // The message can be an object with errors for each field, hence JSON instead of plain text.
  const message = reply.message ? JSON.stringify(reply.message) : `HTTP ${status}`;
  throw failure(status, `GitLab merge request creation failed: ${message}`);
}

/** A request that was refused is not sent again. */
const failure = (status: number, message: string): Error =>
  isRefusal(status) ? new NonRetryableError(message) : new Error(message);

async function post(
  url: string,
  headers: Readonly<Record<string, string>>,
  body: object,
  label: string,
  signal?: AbortSignal,
): Promise<{ readonly status: number; readonly reply: Record<string, unknown> }> {
  // Covers the request for 30 seconds; the caller's signal, if there is one, can end it sooner.
  const timeout = AbortSignal.timeout(TIMEOUT_MS);
  const response = await safeOutboundFetch(
    url,
    {
      method: 'POST',
      headers: { ...headers, 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
      signal: signal ? AbortSignal.any([signal, timeout]) : timeout,
    },
    { label },
  );
  const { text } = await readResponseTextCapped(response, MAX_REPLY_BYTES, {
    onOverflow: 'truncate',
  });
  // A reply that is no JSON object counts as an empty one, so callers can still report the bare
  // HTTP status.
  const reply = parseJson(text);
  return { status: response.status, reply: isRecord(reply) ? reply : {} };
}
