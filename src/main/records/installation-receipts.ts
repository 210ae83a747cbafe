import { standIn } from '../standin';

/** What was noted when a marketplace item was installed. */
export interface InstallationReceipt {
  /** The publisher lets the installed copy be edited. */
  readonly allowFork: boolean;
  /** A newer release exists that the publisher marked as a required update. */
  readonly updateBlocked: boolean;
}

type InstalledType = 'WORKFLOW' | 'APP' | 'TEMPLATE' | 'CONNECTOR' | 'DASHBOARD';

export const { installationReceiptForResource } = standIn('The marketplace', () => ({
  /** Undefined for what did not come from the marketplace. */
  installationReceiptForResource: (
    _resourceId: string,
    _type: InstalledType,
  ): InstallationReceipt | undefined => undefined,
}));
