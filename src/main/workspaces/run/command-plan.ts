export interface Plan {
  /** What the user reads. */
  readonly label: string;
  /** The project's folder. */
  readonly cwd: string;
  /** A browser can show what it serves. */
  readonly web: boolean;
}

/** Starts a project with a command. */
export interface CommandPlan extends Plan {
  readonly kind: 'command';
  readonly command: string;
  /** The process learns its port from the environment. */
  readonly usePortEnv?: boolean;
  /** The port that it will listen on, where that is known before. */
  readonly expectedPort?: number;
}
