/** Whether a step that calls another workflow can move on to its latest version. */
export interface WorkflowComponentUpgrade {
  readonly stepId: string;
  readonly stepName: string;
  readonly workflowId: string;
  /** The id when the called workflow is gone. */
  readonly workflowName: string;
  readonly pinnedVersion: string;
  /** Empty when the called workflow is gone. */
  readonly latestVersion: string;
  readonly status: 'missing' | 'current' | 'compatible' | 'breaking';
  /** Differences that the step does not mind. */
  readonly changes: readonly string[];
  /** Differences that would break the step. */
  readonly blockers: readonly string[];
}
