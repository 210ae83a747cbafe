import { answers, carries, commandGroup, eventGroup } from '#shared/commands/declare';
import type { NotificationMessage } from '#shared/notification-channels';
import type { OrganizationContext } from '#shared/records/organization';

export const events = eventGroup({
  /**
   * A message (title, body and level) for the screens to show as a toast inside the application.
   */
  notification: carries<NotificationMessage>(),
  /** The application is restarting into another profile. */
  profileSwitching: carries<{
    readonly profile: 'guest' | 'account';
    readonly email: string | null;
  }>(),
  /** The governing organization is now known or is a different one. */
  organizationChanged: carries<OrganizationContext>(),
});

/** The running application, and what it tells all of its windows. */
export const commands = commandGroup('app', {
  info: {},
});

/** Which Orvane runs. */
export interface AppInfo {
  readonly name: string;
  readonly version: string;
  /** Tells builds of one version apart. */
  readonly build: string;
  readonly commitSha: string | null;
  readonly buildDate: string | null;
  /** False when it runs from its sources. */
  readonly isProductionBuild: boolean;
}

export const contracts = () => ({
  info: answers<AppInfo>(),
});
