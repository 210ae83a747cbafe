/*
 * Turns the state of the application and of its update into short texts for the sidebar. Both
 * functions are pure: the same input gives the same words, and the caller decides when to ask
 * again.
 */
import type { SystemHealth } from '#shared/channels/metrics';
import type { UpdateState } from '#shared/records/update-state';

interface Health {
  readonly label: string;
  readonly color: string;
}

/** The health of the application in one word. Being offline outweighs everything else. */
export function describeHealth(isOnline: boolean, health: SystemHealth | null): Health {
  if (!isOnline) return { label: 'offline', color: 'var(--qx-warning)' };
  if (!health) return { label: 'starting', color: 'var(--qx-text-muted)' };
  const states = Object.values(health);
  // The order ranks the states: one part that is down outweighs any number of degraded ones, and
  // healthy is left for when neither occurs.
  if (states.includes('down')) return { label: 'down', color: 'var(--qx-danger)' };
  if (states.includes('degraded')) return { label: 'degraded', color: 'var(--qx-warning)' };
  return { label: 'healthy', color: 'var(--qx-success)' };
}

/** Two lines about the running version, or the one on its way; `isNews` when there is one. */
export function describeVersion(
  update: UpdateState,
  version: string,
): { title: string; subtitle: string; isNews: boolean } {
  const news = (title: string, subtitle: string) => ({ title, subtitle, isNews: true });
  switch (update.status) {
    case 'available':
    case 'blocked':
      return news(`Update ${update.version}`, `v${update.currentVersion} -> v${update.version}`);
    case 'downloading':
      return news(
        `Downloading ${Math.round(update.progress)}%`,
        `v${update.currentVersion} -> v${update.version}`,
      );
    case 'installing':
      return news(`Installing ${update.version}`, 'Restarting automatically');
    case 'ready':
      return news(`Ready ${update.version}`, 'Restart to install');
    // Any other status, such as 'error' or 'manual', shows the running version that the caller
    // passed in, even if the update itself names a newer one.
    default:
      return { title: 'Version', subtitle: `v${version}`, isNews: false };
  }
}
