/** The commands that prove a project, and where they run. */
export interface ProjectQualityProfile {
  readonly version: 1;
  readonly projectId: string;
  readonly stacks: readonly string[];
  readonly gates: readonly QualityGate[];
  /** Gates that stand in for the others when this spec is built, by its id. */
  readonly specOverrides: Readonly<Record<string, readonly QualityGate[]>>;
  readonly detectedAt: string;
  readonly reviewedAt: string | null;
  readonly fingerprint: string;
  /** The fingerprint of the detection that this profile was made from. */
  readonly detectionFingerprint: string;
}

export interface QualityGate {
  readonly id: string;
  /** The stack that it belongs to. */
  readonly profileId: string;
  readonly label: string;
  readonly command: string;
  /** Below the project's folder, or "." for that itself. */
  readonly moduleRoot: string;
  readonly stage: 'spec' | 'integration' | 'project';
  /** Only a mandatory gate stops a build. */
  readonly severity: 'mandatory' | 'advisory';
  readonly source: 'detected' | 'configured' | 'spec_override';
}

/** What one gate said. */
export interface QualityGateEvidence {
  readonly id: string;
  readonly runId: string;
  readonly projectId: string;
  /** None for a check of the whole project. */
  readonly specId: string | null;
  readonly gate: QualityGate;
  readonly status: 'passed' | 'failed' | 'blocked' | 'cancelled';
  readonly failureClass: 'none' | 'implementation' | 'environment' | 'policy' | 'cancelled';
  readonly exitCode: number | null;
  readonly outputSummary: string;
  readonly startedAt: string;
  readonly completedAt: string;
  readonly durationMs: number;
}

export interface QualityGateRun {
  readonly runId: string;
  readonly projectId: string;
  readonly specId: string | null;
  readonly stage: 'spec' | 'project';
  readonly status: QualityGateEvidence['status'];
  readonly mandatoryPassed: boolean;
  readonly evidence: readonly QualityGateEvidence[];
}
