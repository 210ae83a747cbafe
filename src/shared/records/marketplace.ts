/** What the marketplace offers. */
export const MARKETPLACE_ITEM_TYPES = [
  'TEMPLATE',
  'APP',
  'WORKFLOW',
  'CONNECTOR',
  'DASHBOARD',
] as const;
export type MarketplaceItemType = (typeof MARKETPLACE_ITEM_TYPES)[number];

export interface MarketplaceCategory {
  readonly id: string;
  readonly name: string;
  readonly description: string;
}

/** The version of an item that new installations get. */
export interface MarketplaceRelease {
  readonly id: string;
  readonly version: string;
  readonly releaseNotes: string;
  readonly minimumDesktopVersion?: string | null;
  /** Older copies no longer run. */
  readonly forceUpdate: boolean;
  readonly publishedAt?: string | null;
}

/** An item of the catalogue, with what this installation has of it. */
export interface MarketplaceItem {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly type: MarketplaceItemType;
  readonly category?: MarketplaceCategory | null;
  readonly status: string;
  readonly authorId: string | null;
  readonly authorName: string;
  readonly isOfficial: boolean;
  readonly downloads: number;
  readonly installations: number;
  readonly rating: number;
  readonly packageFormat: string;
  readonly packageVersion: number;
  readonly contentSha256?: string;
  /** How many of each come with it. */
  readonly dependencies: Readonly<Record<'apps' | 'workflows' | 'forms' | 'templates', number>>;
  readonly requiredSecrets: readonly string[];
  /** Whoever installs it may change their copy. */
  readonly allowFork: boolean;
  readonly currentRelease?: MarketplaceRelease | null;
  readonly installed: boolean;
  readonly installedVersion?: string | null;
  readonly updateAvailable: boolean;
  readonly updateRequired: boolean;
  readonly secretsConfigured: boolean;
}

/** Which items are wanted. What is left out does not narrow them. */
export interface MarketplaceQuery {
  readonly type?: MarketplaceItemType | undefined;
  readonly categoryId?: string | undefined;
  readonly query?: string | undefined;
  readonly publisher?: 'all' | 'official' | 'community' | undefined;
  readonly sort?: 'popular' | 'rating' | 'newest' | 'name' | undefined;
  /** Counts from 0. */
  readonly page?: number | undefined;
  readonly size?: number | undefined;
}

export interface MarketplacePage {
  readonly content: readonly MarketplaceItem[];
  readonly totalElements: number;
  readonly totalPages: number;
  /** Counts from 0. */
  readonly number: number;
  readonly size: number;
}

/** The code of an installation that the user did not want after all. */
export const INSTALLATION_CANCELLED = 'INSTALLATION_CANCELLED';

/** What an installation made on this machine. */
export interface MarketplaceInstallResult {
  readonly type: MarketplaceItemType;
  readonly id: string;
  readonly alreadyInstalled?: boolean;
  readonly updated?: boolean;
  readonly version?: string;
  /** False as long as it can't run without `requiredSecrets`. */
  readonly secretsConfigured?: boolean;
  readonly requiredSecrets?: readonly string[];
}

/** A new item, for the marketplace to approve. */
export interface MarketplaceSubmission {
  readonly name: string;
  readonly description: string;
  readonly type: MarketplaceItemType;
  readonly categoryId?: string | null;
  readonly price: number;
  readonly productContentJson: string;
  readonly resourceId: string;
  readonly allowFork?: boolean;
}

/** A new version of an item that was published from this installation. */
export interface MarketplaceRepublication {
  readonly resourceId: string;
  readonly type: MarketplaceItemType;
  readonly version: string;
  readonly releaseNotes?: string;
  readonly productContentJson: string;
  readonly allowFork?: boolean;
  readonly forceUpdate?: boolean;
}

export interface MarketplacePublicationInfo {
  readonly itemId: string;
  readonly lastPublishedVersion: string;
}

/** Whether a resource from the marketplace may be changed. */
export interface MarketplaceSourceLock {
  readonly locked: boolean;
  readonly itemId: string;
}
