export interface DraftRequest {
  readonly prompt: string;
  /** Without it, every agent that may automate is asked in turn. */
  readonly providerId?: string;
  readonly model?: string;
}

/** Who asked may leave before the model has answered. */
export interface DraftWait {
  readonly signal?: AbortSignal;
}
