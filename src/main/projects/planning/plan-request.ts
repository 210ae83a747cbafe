/** What the user asks a model to plan, and which agent is to do it. */
export interface PlanRequest {
  readonly prompt: string;
  readonly providerId?: string | undefined;
  readonly model?: string | undefined;
}

export interface GenerationRequest extends PlanRequest {
  readonly answers?: Readonly<Record<string, string>> | undefined;
  readonly operationId: string;
  readonly location?: string | undefined;
}
