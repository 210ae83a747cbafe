/** A process as the system lists it. */
export interface ListedProcess {
  readonly pid: number;
  readonly parent: number;
  /** The processes that led its group and its session, or NaN where the system does not say. */
  readonly group: number;
  readonly session: number;
}

/** Reads lines of "pid parent group session state". Processes that have ended are left out. */
export function readProcessTable(table: string): ListedProcess[] {
  const processes: ListedProcess[] = [];
  for (const line of table.split('\n')) {
    const [pid, parent, group, session, state = ''] = line.trim().split(/\s+/);
    // One that has ended stands there until somebody asks for its exit code.
    if (!pid || state.startsWith('Z')) continue;
    processes.push({
      pid: Number(pid),
      parent: Number(parent),
      group: Number(group),
      session: Number(session),
    });
  }
  return processes;
}

/**
 * All that runs of what the roots started: also what a dead parent has left in a group or a session
 * that belongs to them. No new process gets the id of such a group.
 */
export function familyOf(roots: Iterable<number>, processes: readonly ListedProcess[]): number[] {
  const known = new Set(roots);
  const family = new Set<number>();
  for (let before = -1; before !== family.size;) {
    before = family.size;
    for (const { pid, parent, group, session } of processes) {
      if (![pid, parent, group, session].some((id) => known.has(id))) continue;
      known.add(pid);
      family.add(pid);
    }
  }
  return [...family];
}
