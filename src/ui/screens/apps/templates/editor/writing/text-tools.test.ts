/*
 * Checks that tables and JSON can be rearranged as text while the bindings in them stay exactly as
 * written.
 */
import { prettyTemplate, withColumn, withRow } from './text-tools';

it.each([
  ['a,b\n1,2\n', 'a,b\n1,2\n,', 'a,b,Column 3\n1,2,\n'],
  ['"a, b",{{ join x ", " }}', '"a, b",{{ join x ", " }}\n,', '"a, b",{{ join x ", " }},Column 3'],
  ['', 'Column A,Column B\n,', 'Column A,Column B\n,'],
])('adds to the table %j', (csv, row, column) => {
  // Commas within quotes or within a binding do not separate cells. A line break at the end is not
  // doubled, and an empty text starts with two columns.
  expect(withRow(csv)).toBe(row);
  expect(withColumn(csv)).toBe(column);
});

it('arranges a JSON template without touching its bindings', () => {
  const written = '{"a":"{{ x }}","b":{{ x }},"c":["{{ default y \\"-\\" }} and {{ x }}"]}';
  expect(prettyTemplate(written)).toBe(
    '{\n  "a": "{{ x }}",\n  "b": {{ x }},\n  "c": [\n    "{{ default y \\"-\\" }} and {{ x }}"\n  ]\n}',
  );
  // With a loop in it, the text cannot be arranged, and the answer is undefined.
  expect(prettyTemplate('[{{#each x}}1{{/each}}]')).toBeUndefined();
});
