/*
 * Creates or updates a repository webhook through the GitHub API and answers with its id, so that
 * a later call can move the same hook. `registerGithub` tries the known hook, then a new one, then
 * one that GitHub already has for the same address. Each step runs only when the one before it did
 * not succeed, and refusals come back as messages.
 */
import { orvaneFetch } from '#node/network/outbound-fetch';
import { withinTime } from '#node/within-time';
import type { ServiceAnswer } from '#shared/records/webhook';
import { isRecord, parseJson, plainText, recordOf } from '#shared/workflow/json-value';

import { readResponseTextCapped } from '../../http/read-response';

const API = 'https://api.github.com';
const TIME_LIMIT = { ms: 15_000, timeoutMessage: 'GitHub did not answer in time.' };
const MOST_BYTES = 1_000_000;
const REPOSITORY = /^[\w.-]+\/[\w.-]+$/;

interface HookRequest {
  /** A personal access token. */
  readonly token: string;
  /** As "owner/repo". */
  readonly repo: string;
  readonly url: string;
  readonly secret: string;
  /** The hook that Orvane made earlier in this repository: it moves to the new address. */
  readonly hookId?: string | undefined;
}

type HookAnswer = ServiceAnswer & { readonly hookId?: string };

/** Has GitHub call an address about issues, pull requests and pushes of a repository. */
export async function registerGithub({
  token,
  repo,
  url,
  secret,
  hookId,
}: HookRequest): Promise<HookAnswer> {
  // The pattern alone would let "../.." through, and those dots would change the path of the API
  // address. Parts made only of dots are therefore refused, while "a.b/c" passes.
  if (!REPOSITORY.test(repo) || repo.split('/').some((part) => /^\.+$/.test(part))) {
    return refusal('Enter the repository as owner/repo (e.g. octocat/Hello-World).');
  }
  if (!token.trim()) return refusal('A GitHub personal access token is required.');

  const hooks = `${API}/repos/${repo}/hooks`;
  const call = callerFor(token.trim());
  const hook = {
    active: true,
    events: ['issues', 'pull_request', 'push'],
    config: { url, content_type: 'json', secret },
  };
  // Sends the whole configuration again, so address, secret and events change together.
  const update = (id: string) => call('PATCH', `${hooks}/${id}`, hook);
  const updated = (id: string): HookAnswer => ({
    ok: true,
    message: 'Existing repository webhook updated with signature verification.',
    hookId: id,
  });

  // A failed update is not reported, since the hook may have been deleted on GitHub. If the token
  // is at fault, the POST below fails as well and supplies the message.
  if (hookId && (await update(hookId)).ok) return updated(hookId);
  const created = await call('POST', hooks, { name: 'web', ...hook });
  if (created.status === 201) {
    const id = plainText(recordOf(created.body)['id']);
    const message = 'Webhook created on the repository (issues, PRs, pushes).';
    return { ok: true, message, ...(id && { hookId: id }) };
  }
  // GitHub answers 422 to other invalid input too. The whole body is searched because the text may
  // sit in a nested `errors` entry rather than in the top `message`.
  if (created.status !== 422 || !JSON.stringify(created.body).includes('already exists')) {
    const message = plainText(recordOf(created.body)['message']);
    return refusal(message || `GitHub rejected the request (HTTP ${created.status}).`);
  }
  const existing = idOfHook((await call('GET', hooks)).body, url);
  if (!existing) {
    return refusal(
      'A matching GitHub webhook exists, but Orvane could not update its signing secret.',
    );
  }
  const { ok, status } = await update(existing);
  if (ok) return updated(existing);
  return refusal(`GitHub found the webhook but rejected its security update (HTTP ${status}).`);
}

const refusal = (message: string): HookAnswer => ({ ok: false, message });

/**
 * Only an exact match of the address counts, so hooks of other receivers are left alone. An answer
 * that is not a list, such as an error object, finds nothing.
 */
function idOfHook(hooks: unknown, url: string): string | undefined {
  const list = Array.isArray(hooks) ? hooks.filter(isRecord) : [];
  const hook = list.find(
    ({ id, config }) => Number.isInteger(id) && recordOf(config)['url'] === url,
  );
  return hook && plainText(hook['id']);
}

const callerFor =
  (token: string) => (method: 'GET' | 'POST' | 'PATCH', url: string, body?: object) =>
    withinTime(TIME_LIMIT, async (signal) => {
      const response = await orvaneFetch(url, {
        method,
        headers: {
          Authorization: `Bearer ${token}`,
          Accept: 'application/vnd.github+json',
          'User-Agent': 'Orvane',
          'content-type': 'application/json',
        },
        body: body ? JSON.stringify(body) : null,
        signal,
      });
      // Read inside `withinTime`, so that the 15 seconds cover the body as well as the headers.
      const { text } = await readResponseTextCapped(response, MOST_BYTES, {
        onOverflow: 'truncate',
      });
      return { ok: response.ok, status: response.status, body: parseJson(text) ?? {} };
    });
