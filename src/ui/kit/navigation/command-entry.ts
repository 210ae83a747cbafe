export const COMMAND_ENTRY_KINDS = [
  'navigation',
  'project',
  'task',
  'workflow',
  'app',
  'form',
  'template',
  'integration',
  'marketplace',
] as const;

/** Something to go to: a row of the command center, a favorite, a recent. */
export interface CommandCenterEntry {
  /** Unique among all entries: the kind, a colon, and the path or the record's id. */
  readonly id: string;
  readonly label: string;
  readonly description: string;
  /** A route, which may carry a query. */
  readonly path: string;
  /** The name of an icon; stored entries may name one that is gone. */
  readonly icon: string;
  readonly kind: (typeof COMMAND_ENTRY_KINDS)[number];
  /** Further words to find it by. */
  readonly keywords?: string;
}
