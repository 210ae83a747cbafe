import { type AgentAction, readAgentAction } from '#shared/agent/actions';
import { findJsonEnds } from '#shared/templates/documents/json-document';
import { mendJson } from '#shared/text/mend-json';
import { parseExactJson } from '#shared/workflow/json-value';

/** What some models think aloud before they answer. */
const THOUGHTS = /^\s*<think>[^]*?<\/think>/;

interface ParsedAction {
  readonly action: AgentAction;
  /** It alone, as the model wrote it. */
  readonly text: string;
  /** Whether the model wants other actions after it. */
  readonly isFirstOfSeveral: boolean;
}

/** The first action in a model's answer, whatever stands around it. */
export function parseAction(answer: string): ParsedAction | undefined {
  const first = findAction(answer.replace(THOUGHTS, ''));
  if (!first) return undefined;
  const { action, text, rest } = first;
  const next = findAction(rest);
  return { action, text, isFirstOfSeveral: next !== undefined && next.text !== text };
}

/**
 * Explanations hold objects and program code, which are passed over whole. An object that breaks off
 * is no action, and neither is what it holds: that may be the contents of a file.
 */
function findAction(
  answer: string,
): { readonly action: AgentAction; readonly text: string; readonly rest: string } | undefined {
  for (let end: number | undefined = 0; end !== undefined;) {
    const start = answer.indexOf('{', end);
    if (start === -1) return undefined;
    const isObject = isJson(answer, start);
    end = isObject ? jsonEnd(answer, start) : closingBrace(answer, start, IN_CODE);
    const last = end ?? (isObject ? closingBrace(answer, start, IN_FAULTY_JSON) : undefined);
    if (last === undefined) return undefined;
    const written = answer.slice(start, last);
    for (const text of isObject ? [written, mendJson(written)] : [written]) {
      const action = read(text);
      if (action) return { action, text, rest: answer.slice(last) };
    }
  }
  return undefined;
}

function isJson(text: string, start: number): boolean {
  const opening = /\{\s*"/y;
  opening.lastIndex = start;
  return opening.test(text);
}

function jsonEnd(text: string, start: number): number | undefined {
  const ends = new Map<number, number | undefined>();
  findJsonEnds(text, start, ends);
  return ends.get(start);
}

const IN_CODE = /"(?:[^"\\\n]|\\.)*"|[{}]/g;
/** Its strings may go over several lines. */
const IN_FAULTY_JSON = /"[^"\\]*(?:\\[^][^"\\]*)*(?:"|\\?$)|[{}]/g;

/** Where the brace at `start` is closed. Those in strings don't count. */
function closingBrace(text: string, start: number, tokens: RegExp): number | undefined {
  let depth = 0;
  for (const { 0: token, index } of text.slice(start).matchAll(tokens)) {
    if (token === '{') depth++;
    else if (token === '}' && --depth === 0) return start + index + 1;
  }
  return undefined;
}

function read(text: string): AgentAction | undefined {
  try {
    return readAgentAction(parseExactJson(text));
  } catch {
    return undefined;
  }
}
