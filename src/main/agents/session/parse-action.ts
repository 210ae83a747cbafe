import { type AgentAction, readAgentAction } from '#shared/agent/actions';
import { findJsonEnds } from '#shared/templates/documents/json-document';

/** What some models think aloud before they answer. */
const THOUGHTS = /^\s*<think>[^]*?<\/think>/;

/**
 * The action in a model's answer: its first JSON object, whatever stands around it. An object that
 * breaks off is none, and neither is what it holds: that may be the contents of a file.
 */
export function parseAction(text: string): AgentAction | undefined {
  const answer = text.replace(THOUGHTS, '');
  const start = answer.indexOf('{');
  const ends = new Map<number, number | undefined>();
  if (start !== -1) findJsonEnds(answer, start, ends);
  const end = ends.get(start);
  if (end === undefined) return undefined;
  try {
    return readAgentAction(JSON.parse(answer.slice(start, end)));
  } catch {
    return undefined;
  }
}
