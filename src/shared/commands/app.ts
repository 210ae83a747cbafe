import { IPC } from '#shared/channels';
import { answers } from '#shared/commands/declare';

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

export const appCommands = {
  [IPC.app.info]: answers<AppInfo>(),
};
