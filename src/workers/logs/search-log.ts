import { LOG_LEVELS, type LogEntry } from '#shared/log-entry';
import { type LogQuery, logEntryIdentity } from '#shared/logs/log-query';

const DEFAULT_LIMIT = 500;
const RANKS: Readonly<Record<string, number>> = LOG_LEVELS;

/** The entries that a query asks for, each once, newest first. */
export function searchLog(
  entries: readonly LogEntry[],
  { limit = DEFAULT_LIMIT, ...conditions }: LogQuery,
): LogEntry[] {
  const wanted = entries.filter(matcher(conditions));
  // Entries of one moment keep the order in which they were logged.
  wanted.sort((a, b) => (a.timestamp < b.timestamp ? -1 : a.timestamp > b.timestamp ? 1 : 0));
  const found = new Map<string, LogEntry>();
  for (let at = wanted.length - 1; at >= 0 && found.size < limit; at--) {
    const entry = wanted[at];
    if (entry) found.set(logEntryIdentity(entry), entry);
  }
  return [...found.values()];
}

function matcher({ level, search, component, from, to }: LogQuery): (entry: LogEntry) => boolean {
  const term = search?.toLowerCase();
  const source = component?.toLowerCase();
  const conditions = [
    level && ((entry: LogEntry) => rankOf(entry.level) <= rankOf(level, -1)),
    term &&
      ((entry: LogEntry) =>
        entry.message.toLowerCase().includes(term) || sourceOf(entry).includes(term)),
    source && ((entry: LogEntry) => sourceOf(entry) === source),
    from && ((entry: LogEntry) => entry.timestamp >= from),
    to && ((entry: LogEntry) => entry.timestamp <= to),
  ].filter((condition) => typeof condition === 'function');
  return (entry) => conditions.every((holds) => holds(entry));
}

const rankOf = (level: string, unknown = 99): number => RANKS[level] ?? unknown;

const sourceOf = ({ component }: LogEntry): string => String(component ?? '').toLowerCase();
