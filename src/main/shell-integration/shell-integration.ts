import { standIn } from '../standin';

export interface ShellIntegrationStatus {
  readonly contextMenu: boolean;
  readonly protocol: boolean;
  readonly cli: boolean;
}

export const shellIntegration = standIn('The entry in the folder menu', (missing) => ({
  /** Called at every start; it has nothing to register yet. */
  register(_executable: string): void {},
  unregister: (): void => missing(),
  getStatus: (): ShellIntegrationStatus => ({ contextMenu: false, protocol: false, cli: false }),
}));
