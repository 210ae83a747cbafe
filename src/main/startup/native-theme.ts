import { IPC_EVENTS } from '#shared/channels';

import { desktop } from '../../desktop/desktop';
import { eventBus } from '../core/event-bus';

let unfollow: (() => void) | undefined;

/** Tells the windows whenever the system changes between dark and light. */
export function followNativeTheme(): void {
  const { system } = desktop();
  unfollow = system.onThemeChange(() =>
    eventBus.publish(IPC_EVENTS.themeOsSync, system.prefersDark ? 'dark' : 'light'),
  );
}

export function unfollowNativeTheme(): void {
  unfollow?.();
}
