const SINGLE_TAG = /^(?:\{\{\{([^{}]+)\}\}\}|\{\{([^{}]+)\}\})$/;

/** What stands between the braces of a text that is one tag and nothing else. */
export function insideOfSingleTag(text: string): string | undefined {
  const [, inThree, inTwo] = SINGLE_TAG.exec(text) ?? [];
  return (inThree ?? inTwo)?.trim();
}

/** Writes something in the place of each tag, in two braces or in three. */
export function replaceTags(text: string, write: (inside: string) => string): string {
  const endOf = { 2: closingBraces(text, '}}'), 3: closingBraces(text, '}}}') };
  let output = '';
  let cursor = 0;
  for (;;) {
    const start = text.indexOf('{{', cursor);
    // Something stands inside a tag, be it a brace.
    const braces = text[start + 2] === '{' && endOf[3](start + 4) >= 0 ? 3 : 2;
    const end = start < 0 ? -1 : endOf[braces](start + braces + 1);
    if (end < 0) return output + text.slice(cursor);
    output += text.slice(cursor, start) + write(text.slice(start + braces, end).trim());
    cursor = end + braces;
  }
}

/** Finds the next closing braces. Asked from left to right, it reads the text once. */
function closingBraces(text: string, braces: string): (from: number) => number {
  let next = 0;
  return (from) => {
    if (next >= 0 && next < from) next = text.indexOf(braces, from);
    return next;
  };
}
