import { startOf } from '#shared/text/start-of';

/** The beginning of a long text, with a word on where the rest is. */
export function boundedBlock(given: string, limit: number): string {
  const text = given.trim();
  return text.length <= limit
    ? text
    : `${startOf(text, limit)}\n\n[Content truncated by Orvane to keep the agent context fast. Read the source markdown file directly if more detail is needed.]`;
}
