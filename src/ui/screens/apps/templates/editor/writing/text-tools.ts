import { fillValues, inJson } from '#shared/templates/value-places';
import { parseJson } from '#shared/workflow/json-value';

/** Commas in quotes and in expressions part nothing. */
const cellsOf = (line: string) => line.replace(/\{\{.*?\}\}|"[^"]*"/g, '').split(',').length;

/** One more row, with as many cells as the first. */
export function withRow(csv: string): string {
  const text = csv.trimEnd();
  const [first = ''] = text.split(/\r?\n/, 1);
  const row = ','.repeat(cellsOf(first) - 1) || 'Value';
  return text ? `${text}\n${row}` : 'Column A,Column B\n,';
}

/** One more cell in each row that has any. */
export function withColumn(csv: string): string {
  if (!csv.trim()) return 'Column A,Column B\n,';
  let isFirst = true;
  return csv.replace(/[^\r\n]+/g, (line) => {
    const added = isFirst ? `Column ${cellsOf(line) + 1}` : '';
    isFirst = false;
    return `${line},${added}`;
  });
}

/** A JSON template with line breaks and indentation. Undefined when it is no JSON without its values. */
export function prettyTemplate(content: string): string | undefined {
  const held: { readonly mark: string; readonly written: string }[] = [];
  const json = inJson();
  const plain = fillValues(
    content,
    {
      text: (written) => json.text(written),
      value(expression) {
        const mark = json.value(`\uE000${held.length}\uE001`);
        held.push({ mark, written: `{{ ${String(expression)} }}` });
        return mark;
      },
    },
    (expression) => expression,
  );
  const value = parseJson(plain);
  if (value === undefined) return undefined;
  return held.reduce(
    (text, { mark, written }) => text.replace(mark, () => written),
    JSON.stringify(value, null, 2),
  );
}
