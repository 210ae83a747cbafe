/*
 * Describes GitHub as a webhook source and words its events as text for a run. `read` picks a
 * function from `EVENTS` by the event header, gives it the body, and adds who caused the event. An
 * empty string from such a function means there is nothing to act on, and `read` turns it into
 * undefined.
 */
import type { WebhookMessage, WebhookRequest } from '#shared/records/webhook';
import { recordOf } from '#shared/workflow/json-value';

import { firstText } from './fields';
import { SAMPLE_TEXT, type WebhookServiceFacts } from './service-facts';

export const github: WebhookServiceFacts = {
  label: 'GitHub',
  icon: 'git',
  summary: 'Somebody opens an issue or a pull request in your repository, or pushes to it.',
  modes: ['github-sha256'],
  eventIdHeader: 'x-github-delivery',
  read,
  samples: [
    {
      label: 'Issue opened',
      headers: { 'x-github-event': 'issues' },
      body: { issue: { title: 'Test issue', body: SAMPLE_TEXT }, sender: { login: 'tester' } },
    },
    {
      label: 'Pull request opened',
      headers: { 'x-github-event': 'pull_request' },
      body: {
        action: 'opened',
        pull_request: { title: 'Add a dark theme', body: 'Follows the system.' },
        repository: { full_name: 'octocat/hello-world' },
        sender: { login: 'octocat' },
      },
    },
    {
      label: 'Push',
      headers: { 'x-github-event': 'push' },
      body: {
        ref: 'refs/heads/main',
        commits: [{ message: 'Fix the login form' }],
        pusher: { name: 'octocat' },
        repository: { full_name: 'octocat/hello-world' },
        sender: { login: 'octocat' },
      },
    },
  ],
  guide: {
    label: 'GitHub',
    registerLabel: 'Create repository webhook',
    fields: [
      { key: 'repo', label: 'Repository (owner/repo)', placeholder: 'octocat/Hello-World' },
      {
        key: 'token',
        label: 'Personal access token',
        placeholder: 'ghp_… or github_pat_…',
        type: 'password',
      },
    ],
    steps: [
      {
        text: 'Create a Personal Access Token — classic with the admin:repo_hook scope, or fine-grained with Webhooks (read & write).',
        link: { label: 'Open token settings', url: 'https://github.com/settings/tokens' },
      },
      {
        text: 'Enter the repository and token, then click Register. Orvane adds a webhook for issues, pull requests and pushes.',
      },
      {
        text: 'Opening, labelling, closing and deleting each start a run. A condition in the workflow can tell them apart: input.params.payload.action is "opened", "labeled", "closed" or "deleted".',
      },
    ],
  },
};

type Body = Readonly<Record<string, unknown>>;

/** The text of each kind of event. What has no row here is read as a title alone. */
const EVENTS: Readonly<Record<string, (body: Body) => string>> = {
  // GitHub sends a ping when a webhook is set up; the empty text keeps it from becoming a message.
  ping: () => '',
  // `??` falls through on undefined alone. A missing `issue` lets `titleOf` try the pull request,
  // while an `issue` with neither title nor body gives '' and ends there.
  issues: (body) => titled('Issue', body['issue']) ?? titleOf(body),
  pull_request: (body) => titled('Pull request', body['pull_request']) ?? titleOf(body),
  issue_comment: commentText,
  pull_request_review_comment: commentText,
  push: pushText,
};

function read({ headers, body }: WebhookRequest): WebhookMessage | undefined {
  const event = headers['x-github-event'] ?? '';
  // The own-property check matters because the event name comes from a header: "constructor" would
  // otherwise find a function inherited from Object.prototype. Unlisted events go to `titleOf`.
  const reader = Object.hasOwn(EVENTS, event) ? EVENTS[event] : undefined;
  const record = recordOf(body);
  const text = (reader ?? titleOf)(record);
  if (!text) return undefined;
  const login = recordOf(record['sender'])['login'];
  // A push names its `pusher`, who goes before the `sender` login; other events use the login
  // alone.
  const pusher = event === 'push' ? recordOf(record['pusher'])['name'] : undefined;
  return { text, sender: firstText(pusher, login) || 'github' };
}

const titleOf = (body: Body): string =>
  firstText(recordOf(body['issue'])['title'], recordOf(body['pull_request'])['title']);

/** Undefined when the event lacks what it is about. */
function titled(label: string, subject: unknown): string | undefined {
  if (!subject) return undefined;
  const { title, body } = recordOf(subject);
  const [heading, text] = [firstText(title), firstText(body)];
  // The trim removes the blank line left over when there is a title but no body: "Issue: Test
  // issue".
  return heading || text ? `${label}: ${heading}\n\n${text}`.trim() : '';
}

function commentText(body: Body): string {
  const comment = firstText(recordOf(body['comment'])['body']);
  const subject = titleOf(body);
  // Without a title to refer to, the comment stands alone. Without a comment the result is '',
  // even when a title is known.
  return comment && subject ? `Comment on "${subject}": ${comment}` : comment;
}

function pushText(body: Body): string {
  const commits = Array.isArray(body['commits']) ? body['commits'] : [];
  const headlines = commits.map(headline).filter(Boolean);
  // `head_commit` stands in when the list of commits yields no headline.
  const lines = headlines.length > 0 ? headlines : [headline(body['head_commit'])].filter(Boolean);
  if (lines.length === 0) return '';
  // Only the branch prefix is cut: "refs/heads/main" becomes "main", but a tag stays
  // "refs/tags/v1".
  const branch = firstText(body['ref']).replace(/^refs\/heads\//, '');
  const repository = firstText(recordOf(body['repository'])['full_name']);
  const where = [repository, branch && `(${branch})`].filter(Boolean).join(' ');
  // The sample push reads "Push to octocat/hello-world (main)", then "- Fix the login form" on a
  // line of its own.
  return [`Push to ${where || 'the repository'}`, ...lines.map((line) => `- ${line}`)].join('\n');
}

/**
 * Keeps the first line of a commit message. `firstText` trims before the split, so leading blank
 * lines don't produce an empty headline.
 */
const headline = (commit: unknown): string =>
  (firstText(recordOf(commit)['message']).split('\n', 1)[0] ?? '').trim();
