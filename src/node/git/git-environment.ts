import { toError } from '#shared/errors';
import type { GitCredentials } from '#shared/worker-calls/git';

import { gitCaBundlePath } from './git-ca-bundle';

/** Programs that git would start to ask, to edit or to page. Nobody sits in front of it here. */
const INTERACTIVE_PROGRAMS = [
  'GIT_EDITOR',
  'EDITOR',
  'VISUAL',
  'GIT_SEQUENCE_EDITOR',
  'GIT_ASKPASS',
  'SSH_ASKPASS',
  'GIT_PAGER',
  'PAGER',
];

/** The environment in which git runs: it never prompts, and trusts what the application trusts. */
export function childEnv(): NodeJS.ProcessEnv {
  const env: NodeJS.ProcessEnv = { ...process.env, GIT_TERMINAL_PROMPT: '0' };
  const bundle = gitCaBundlePath();
  if (bundle) env['GIT_SSL_CAINFO'] = bundle;
  for (const name of INTERACTIVE_PROGRAMS) delete env[name];
  return env;
}

/** The variables that make git send credentials with every HTTP request; none without both parts. */
export function gitAuthEnv(credentials: GitCredentials | undefined): Record<string, string> {
  const encoded = encodeCredentials(credentials);
  if (!encoded) return {};
  return {
    GIT_CONFIG_COUNT: '1',
    GIT_CONFIG_KEY_0: 'http.extraHeader',
    GIT_CONFIG_VALUE_0: `AUTHORIZATION: basic ${encoded}`,
  };
}

/**
 * The error to report when git fails: the same one, or, when it holds the credentials, a new one
 * that keeps nothing but the cleaned message.
 */
export function sanitizeGitError(error: unknown, credentials?: GitCredentials): Error {
  const original = toError(error);
  const secrets = [credentials?.token.trim(), encodeCredentials(credentials)];
  const message = secrets.reduce<string>(
    (text, secret) => (secret ? text.replaceAll(secret, '[redacted]') : text),
    original.message,
  );
  return message === original.message ? original : new Error(message);
}

function encodeCredentials(credentials: GitCredentials | undefined): string | undefined {
  const username = credentials?.username.trim();
  const token = credentials?.token.trim();
  if (!username || !token) return undefined;
  return Buffer.from(`${username}:${token}`).toString('base64');
}
