export const COMMAND_ENTRY_KINDS = [
  'navigation',
  'setting',
  'project',
  'task',
  'workflow',
  'app',
  'form',
  'template',
  'integration',
  'marketplace',
] as const;

/** In characters, of an entry that is stored. */
export const MAX_DESCRIPTION = 500;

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

/** Whether the value, which may come from storage, is an entry that can be shown and opened. */
export function isCommandCenterEntry(value: unknown): value is CommandCenterEntry {
  const entry: Partial<Record<keyof CommandCenterEntry, unknown>> = Object(value);
  return (
    isText(entry.id, 1, 240) &&
    isText(entry.label, 1, 240) &&
    isText(entry.description, 0, MAX_DESCRIPTION) &&
    isText(entry.icon, 1, 80) &&
    COMMAND_ENTRY_KINDS.some((kind) => kind === entry.kind) &&
    isText(entry.path, 1, 500) &&
    isRoute(entry.path)
  );
}

function isText(value: unknown, shortest: number, longest: number): value is string {
  return typeof value === 'string' && value.length >= shortest && value.length <= longest;
}

/** An address of another site can begin with a slash too: with two of them. */
function isRoute(path: string): boolean {
  return /^\/(?!\/)\P{Cc}*$/u.test(path);
}
