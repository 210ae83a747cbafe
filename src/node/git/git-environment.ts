import { toError } from '#shared/errors';
import type { GitCredentials } from '#shared/worker-calls/git';

import { gitCaBundlePath } from './git-ca-bundle';

/** A setting of git with its value, such as "core.fsmonitor" and "false". */
export type GitSetting = readonly [key: string, value: string];

/** Credentials with the address of the server that they are for. Without one, every server gets them. */
export interface ServerLogin extends GitCredentials {
  readonly address?: string;
}

type Variables = Readonly<Record<string, string | undefined>>;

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

/** The variables that give git more settings than those that an environment gives it already. */
export function gitSettingsEnv(
  settings: readonly GitSetting[],
  env: Variables = {},
): Record<string, string> {
  if (settings.length === 0) return {};
  const first = Number(env['GIT_CONFIG_COUNT']) || 0;
  const variables = settings.flatMap(([key, value], index) => [
    [`GIT_CONFIG_KEY_${first + index}`, key],
    [`GIT_CONFIG_VALUE_${first + index}`, value],
  ]);
  return { GIT_CONFIG_COUNT: `${first + settings.length}`, ...Object.fromEntries(variables) };
}

/**
 * The variables that make git send credentials with its HTTP requests to their server, and not to
 * those of submodules. None without both parts.
 */
export function gitAuthEnv(
  login: ServerLogin | undefined,
  env: Variables = {},
): Record<string, string> {
  const encoded = encodeCredentials(login);
  if (!encoded) return {};
  const scope = login?.address ? `http.${new URL(login.address).origin}/` : 'http';
  return gitSettingsEnv([[`${scope}.extraHeader`, `AUTHORIZATION: basic ${encoded}`]], env);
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

/** User name and token as a server takes them, when both are there. */
export function encodeCredentials(credentials: GitCredentials | undefined): string | undefined {
  const username = credentials?.username.trim();
  const token = credentials?.token.trim();
  if (!username || !token) return undefined;
  return Buffer.from(`${username}:${token}`).toString('base64');
}
