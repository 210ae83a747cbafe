/** The language's own types do not know it yet. What it gives is written as these very digits. */
const { rawJSON } = JSON as JSON & { rawJSON?(digits: string): unknown };

/** JSON with line breaks and indentation. A text that is no JSON stays as it is. */
export function prettyJson(text: string): string {
  try {
    return JSON.stringify(JSON.parse(text, withAllDigits), null, 2);
  } catch {
    return text;
  }
}

/** Numbers cannot hold the long ids of many services. */
const withAllDigits = (
  _key: string,
  value: unknown,
  written?: { readonly source?: string },
): unknown =>
  typeof value === 'number' && rawJSON && written?.source ? rawJSON(written.source) : value;
