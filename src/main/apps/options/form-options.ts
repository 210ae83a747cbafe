import type { FormOptions } from '#shared/forms/form-options';

import { remoteBranches } from './remote-branches';

type Provider = (argument: string, signal?: AbortSignal) => Promise<FormOptions>;

/** What looks up the choices that a form can only know while it is open. */
const PROVIDERS = new Map<string, Provider>([['git.remote-branches', remoteBranches]]);

/** Never fails: a lookup that finds nothing says why. */
export async function resolveFormOptions(
  provider: string,
  argument: string,
  signal?: AbortSignal,
): Promise<FormOptions> {
  const lookUp = PROVIDERS.get(provider);
  if (lookUp) return lookUp(argument, signal);
  return {
    options: [],
    error: 'This form asks for a list this version of Orvane does not provide.',
  };
}
