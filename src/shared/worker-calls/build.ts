/** What a project is built with, detected from the files at the top of its folder. */
export type Framework =
  | 'Angular'
  | 'React'
  | 'Next.js'
  | 'Vue'
  | 'NestJS'
  | 'Express'
  | 'Python'
  | 'Django'
  | 'Flask'
  | 'FastAPI'
  | 'Go'
  | 'Rust'
  | 'Java (Maven)'
  | 'Java (Gradle)'
  | '.NET'
  | 'PHP'
  | 'Ruby'
  | 'Unknown';

/** Why a build cannot run on this machine yet, and what the user can do about it. */
export interface PrerequisiteBlock {
  readonly kind: 'missing_tool' | 'environment_setup';
  /** The missing command in lower case. */
  readonly tool: string;
  readonly title: string;
  readonly summary: string;
  /** The command line, or the beginning of the output, that gave it away. */
  readonly detectedFrom: string;
  readonly installSteps: readonly string[];
  readonly verifyCommand: string;
  readonly tokenSavingReason: string;
}

/** How commands run: in a container, or with the tools of this machine. */
export interface SandboxInfo {
  readonly mode: 'container' | 'native';
  readonly requestedMode: 'auto' | 'container' | 'native';
  readonly engine?: 'docker' | 'podman';
  readonly image?: string;
  /** Why "auto" did without a container. */
  readonly fallbackReason?: string;
}

export interface BuildVerifyRequest {
  /** The folder in which every command runs. */
  readonly workspaceDir: string;
  /** A private folder outside of it, for what commands install where no project should hold it. */
  readonly storageDir: string;
  /** Detected when absent. */
  readonly framework?: string;
  readonly buildCommand?: string;
  readonly testCommand?: string;
  readonly env?: Readonly<Record<string, string>>;
  readonly sandboxMode?: string;
  readonly sandboxEngine?: string;
  readonly sandboxImage?: string;
  readonly sandboxMemory?: string;
  readonly sandboxCpus?: string;
  /** Folders that come before the search path of native commands. */
  readonly toolchainPaths?: readonly string[];
  /** Runs in place of the command that installs the dependencies. */
  readonly overrideInstall?: string;
}

export interface BuildStepOutcome {
  readonly name: string;
  readonly ok: boolean;
  /** The end of what the command wrote. */
  readonly output: string;
  readonly durationMs: number;
}

export interface BuildVerifyResult {
  /** Whether every required step passed. */
  readonly ok: boolean;
  readonly adapter: string;
  readonly steps: readonly BuildStepOutcome[];
  readonly errors: readonly string[];
  readonly blocked?: PrerequisiteBlock;
  readonly sandbox: SandboxInfo;
}

/** Tells of its commands in progress messages. A build that fails is a result, not an error. */
export interface Verify {
  payload: BuildVerifyRequest;
  result: BuildVerifyResult;
}

/** Says what would run, and runs nothing. */
export interface DetectAdapter {
  payload: { readonly workspaceDir: string };
  result: {
    readonly framework: Framework;
    readonly adapter: string;
    readonly steps: readonly string[];
  };
}
