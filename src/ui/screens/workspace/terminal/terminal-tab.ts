/** A line of a shell that has no screen of its own. */
export interface TerminalEntry {
  readonly id: number;
  readonly text: string;
  readonly stream: 'stdout' | 'stderr' | 'system' | 'input';
}

export interface TerminalTab {
  /** From 1, never used again. */
  readonly id: number;
  /** None before the shell has started, and when another is to start. */
  readonly terminalId: string | null;
  readonly title: string;
  /** What stands in the command line. */
  readonly command: string;
  readonly cwd: string;
  /** The shell is being started. */
  readonly running: boolean;
  /** The shell has ended, or did not start. */
  readonly exited: boolean;
  /** The shell has a screen of its own; without one it has lines and a command line. */
  readonly pty: boolean;
  readonly entries: readonly TerminalEntry[];
}

const MOST_ENTRIES = 2000;

export function newTab(id: number): TerminalTab {
  return {
    id,
    terminalId: null,
    title: titled('terminal', id),
    command: '',
    cwd: '',
    running: false,
    exited: false,
    pty: false,
    entries: [],
  };
}

/** Named after the shell's program: "bash", and "bash 2" in the second tab. */
export function tabTitle(shell: string, id: number): string {
  const program = (shell.split(/[\\/]/).at(-1) ?? '').replace(/\.(exe|cmd)$/i, '');
  return titled(program || 'terminal', id);
}

const titled = (name: string, id: number): string => (id === 1 ? name : `${name} ${id}`);

export function withEntry(tab: TerminalTab, entry: TerminalEntry): TerminalTab {
  return { ...tab, entries: [...tab.entries, entry].slice(-MOST_ENTRIES) };
}

export function exitMessage(code: number | null, signal: string | null): string {
  const withCode = code === null ? '' : ` with code ${code}`;
  return `Terminal exited${withCode}${signal ? ` (${signal})` : ''}.`;
}
