import { randomBytes } from 'node:crypto';

import { settingsRepo } from '../../database/repos/settings-repo';

const KEYS = {
  mode: 'webhook.publishMode',
  tunnelEnabled: 'webhook.tunnelEnabled',
  subdomain: 'webhook.tunnelSubdomain',
  lastUrl: 'webhook.tunnelLastUrl',
} as const;

const hookKey = (triggerId: string) => `webhook.security.hook.${triggerId}`;

/** How the user wants triggers to be reached, kept between two starts. */
export const publishSettings = {
  /** The way that was chosen last; empty for the best that there is. */
  chosenMode: (): string => settingsRepo.get(KEYS.mode) ?? '',
  chooseMode: (mode: 'relay' | 'tunnel' | ''): void => settingsRepo.set(KEYS.mode, mode),

  /** Whether the tunnel is wanted, open or not. */
  tunnelEnabled: (): boolean => settingsRepo.get(KEYS.tunnelEnabled) === 'true',
  enableTunnel: (enabled: boolean): void => settingsRepo.set(KEYS.tunnelEnabled, String(enabled)),

  lastTunnelUrl: (): string | null => settingsRepo.get(KEYS.lastUrl) || null,
  setLastTunnelUrl: (url: string): void => settingsRepo.set(KEYS.lastUrl, url),

  /** Asked for at every start of the tunnel, so that the addresses of triggers stay. */
  stableSubdomain(): string {
    const known = settingsRepo.get(KEYS.subdomain);
    if (known) return known;
    const subdomain = `orvane-${randomBytes(4).toString('hex')}`;
    settingsRepo.set(KEYS.subdomain, subdomain);
    return subdomain;
  },
  setSubdomain: (subdomain: string): void => settingsRepo.set(KEYS.subdomain, subdomain),

  /** The hook that Orvane made for a trigger in a repository. It outlasts the credentials. */
  hookId(triggerId: string, repo: string): string | undefined {
    const [knownRepo, id] = (settingsRepo.get(hookKey(triggerId)) ?? '').split('#');
    return knownRepo === repo ? id : undefined;
  },
  setHookId: (triggerId: string, repo: string, id: string): void =>
    settingsRepo.set(hookKey(triggerId), `${repo}#${id}`),
  forgetHook: (triggerId: string): void => settingsRepo.remove(hookKey(triggerId)),
};
