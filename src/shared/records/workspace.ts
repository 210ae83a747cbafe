// What screens see of a task's workspace folder. Paths are relative to it and use "/".

export interface WorkspaceTreeNode {
  readonly name: string;
  readonly path: string;
  readonly type: 'dir' | 'file';
}

/** One level of a folder. */
export interface WorkspaceListing {
  readonly nodes: readonly WorkspaceTreeNode[];
  /** The folder holds more than is listed. */
  readonly truncated: boolean;
  /** The folder that the user chose for the workspace, when it is not there any more. */
  readonly missingFolder?: string;
}

export interface WorkspaceFileIndex {
  readonly files: readonly string[];
  readonly truncated: boolean;
}

/** A file as the editor opens it. */
export interface WorkspaceFileView {
  readonly path: string;
  /** Bytes on disk. */
  readonly size: number;
  readonly kind: 'text' | 'markdown' | 'svg' | 'image' | 'audio' | 'video' | 'pdf' | 'binary';
  readonly mime: string;
  /** Empty unless the file is text. */
  readonly content: string;
  readonly truncated: boolean;
  readonly editable: boolean;
  readonly encoding: 'utf-8' | 'utf-16le' | 'utf-16be' | 'latin1' | null;
}

/** What a single command left behind. */
export interface TerminalRunResult {
  readonly command: string;
  readonly cwd: string;
  readonly stdout: string;
  readonly stderr: string;
  readonly exitCode: number;
  readonly timedOut: boolean;
}

/** A line that holds what was searched for. */
export interface WorkspaceSearchHit {
  readonly path: string;
  /** From 1. */
  readonly line: number;
  readonly content: string;
  /** Offsets within the line. */
  readonly matches: readonly { readonly start: number; readonly end: number }[];
}

/** A folder that the user opened before. */
export interface RecentFolder {
  readonly path: string;
  readonly name: string;
}

export interface Terminal {
  readonly terminalId: string;
  readonly cwd: string;
  readonly shell: string;
  /** False when the shell runs on plain pipes, without a screen of its own. */
  readonly pty: boolean;
}

export interface TerminalOutput {
  readonly taskId: string;
  readonly terminalId: string;
  readonly data: string;
  /** Always "stdout" for a terminal with a screen of its own. */
  readonly stream: 'stdout' | 'stderr';
}

export interface TerminalExit {
  readonly taskId: string;
  readonly terminalId: string;
  readonly code: number | null;
  /** The signal that ended the shell, such as "SIGHUP". */
  readonly signal: string | null;
}
