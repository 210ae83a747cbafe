/** How far an AI plan of a project is. */
export interface ProjectGenerationProgress {
  readonly operationId: string;
  readonly stage: 'starting' | 'planning' | 'validating' | 'saving' | 'completed' | 'cancelling';
  readonly message: string;
  readonly percent?: number;
}
