import { ANSWER_CUT } from '#shared/ai/chat';
import { findJsonEnds } from '#shared/templates/documents/json-document';
import { mendJson } from '#shared/text/mend-json';

/** Brackets behind which JSON can go on. Most of those in program code and prose are none. */
const OPENINGS = /\{(?=\s*["}])|\[(?=\s*["{[\]\dtfn-])/g;

/** "[1]" points to a source, and "[ ]" is a box to tick. They are an answer only where there is no other. */
const REFERENCE = /^\[\s*\d*\s*\]$/;

const FENCES = /^[ \t]*```/gm;

const CUT_OFF = 'AI response did not contain valid JSON. It was cut off before its end.';

/**
 * The first JSON object or list in a model's answer, which may stand between prose or after stray
 * brackets. One in a code fence comes before those in the sentences, which may be examples, unless the
 * answer begins with it. An answer that was cut off has none: what is whole inside it is not what was
 * asked for. No answer takes long, whatever it is made of.
 */
export function extractJson(answer: string): unknown {
  const text = answer.endsWith(ANSWER_CUT) ? answer.slice(0, -ANSWER_CUT.length) : answer;
  // An object that breaks off leaves the ends of those inside it, so nothing is read twice.
  const ends = new Map<number, number | undefined>();
  const fences = Array.from(text.matchAll(FENCES), ({ index }) => index);
  const beginning = text.search(/\S/);
  let passedFences = 0;
  let hasMended = false;
  let reference: unknown;
  let inSentence: { readonly value: unknown; readonly end: number } | undefined;
  for (const { index: start } of text.matchAll(OPENINGS)) {
    while ((fences[passedFences] ?? Infinity) < start) passedFences++;
    const isFenced = passedFences % 2 === 1;
    if (inSentence && (!isFenced || start < inSentence.end)) continue;
    if (!ends.has(start) && !findJsonEnds(text, start, ends)) throw new Error(CUT_OFF);
    const isAnswer = isFenced || passedFences === fences.length || start === beginning;
    const end = ends.get(start) ?? start;
    const candidate = text.slice(start, end);
    const value = candidate ? parsed(candidate) : undefined;
    if (value === undefined) {
      if (!isAnswer || hasMended) continue;
      hasMended = true;
      const whole = readMended(text.slice(start));
      if (whole !== undefined) return whole;
      // An object inside this one may be without any fault.
    } else if (REFERENCE.test(candidate)) {
      reference ??= value;
    } else if (isAnswer) {
      return value;
    } else {
      inSentence = { value, end };
    }
  }
  if (inSentence) return inSentence.value;
  if (reference) return reference;
  throw new Error('AI response did not contain valid JSON.');
}

/** The object or list with which a text begins, in spite of small faults. */
function readMended(text: string): unknown {
  const mended = mendJson(text);
  const ends = new Map<number, number | undefined>();
  if (!findJsonEnds(mended, 0, ends)) throw new Error(CUT_OFF);
  return parsed(mended.slice(0, ends.get(0) ?? 0));
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
