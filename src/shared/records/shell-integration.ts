/** Which of Orvane's entries the desktop has. */
export interface ShellIntegrationStatus {
  readonly contextMenu: boolean;
  readonly protocol: boolean;
  readonly cli: boolean;
}
