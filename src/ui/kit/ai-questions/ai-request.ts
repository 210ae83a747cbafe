/** What an AI dialog sends to its opener. */
export interface AiRequest {
  /** Without white space around it, and never empty. What it names with "@" is described in it. */
  readonly prompt: string;
  /** Left out, here and for the model, when the user leaves the choice to Orvane. */
  readonly providerId?: string;
  readonly model?: string;
}

export function aiRequest(
  prompt: string,
  providerId: string | null,
  model: string | null,
): AiRequest {
  return { prompt: prompt.trim(), ...(providerId && { providerId }), ...(model && { model }) };
}
