/** Takes an answer out of the code block that a model put around all of it. */
export function stripCodeFences(text: string): string {
  const answer = text.trim();
  const [, body] = /^```[^\n]*\n([^]*)```$/.exec(answer) ?? [];
  return body?.trim() ?? answer;
}
