/*
 * Follows a template from its raw text to the marked page of the preview. The first cases fill in
 * sample values and render whole documents; the next ones judge JSON and cut tables and slides out
 * of text that may still be half written. `EditedPlace` comes last because it alone keeps state
 * here: what it marks depends on the calls made before on the same instance, so the order of calls
 * within its tests matters.
 */
import { EDITED_ID, EditedPlace } from './edited-place';
import { columnLetter, slidesOf, tablePreview } from './outlines';
import { documentPage } from './preview-page';
import { sampleDocument } from './sample-document';
import { fillSampleBindings, makesValidJson } from './sample-values';
import { personaOf, themeOf } from './samples';

/**
 * Has an amount of its own, 8450.00 SAR, so a result that shows it cannot have come from the
 * general fallback of 10,000.00 SAR.
 */
const layla = personaOf('persona-1');

it('fills in what is known of a persona, and leaves helpers and blocks to the run', () => {
  const mei = personaOf('persona-3');
  // This persona has no amount in its data, so the fallback fills it in. Spaces within the braces
  // make no difference.
  expect(fillSampleBindings('{{input.params.amount}} {{  input.params.amount }}', mei)).toBe(
    '10,000.00 SAR 10,000.00 SAR',
  );
  // The name of the persona wins over the same key in its data, so "Other" never shows. An empty
  // text counts as a known value and leaves nothing behind, while the unknown `x.y` is written
  // back with one space on each side.
  const odd = { ...mei, data: { 'input.params.customerName': 'Other', 'input.params.note': '' } };
  expect(
    fillSampleBindings('{{ input.params.customerName }}|{{ input.params.note }}|{{x.y  }}', odd),
  ).toBe('Mei Okafor||{{ x.y }}');
  const bold = { ...mei, name: 'Ada <b>' };
  // `escapeHtml` is the one helper that is filled in, and only around a path with a known value.
  expect(fillSampleBindings('{{ escapeHtml input.params.customerName }}', bold, 'html')).toBe(
    'Ada &lt;b&gt;',
  );
  expect(fillSampleBindings('{{#if a}}{{  toJSON b }}{{/if}}', layla)).toBe(
    '{{ #if a }}{{ toJSON b }}{{ /if }}',
  );
});

it.each([
  [
    'as forms do',
    true,
    '{{ fullName }}{{#if headline phone}}, {{ headline }}{{/if}}{{#if avatarUrl}}<img>{{/if}}',
    'Layla Haddad, Headline',
  ],
  [
    'with loops',
    true,
    '{{#if skills}}{{#each skills}}{{ this }}. {{/each}}{{/if}}',
    'Skill 1. Skill 2. Skill 3. ',
  ],
  [
    'with loops over records',
    false,
    '{{#each projects}}{{#if this.title}}{{ this.title }} by {{ companyName }}; {{/if}}{{/each}}',
    'Title by Cedar & Stone Trading; '.repeat(3),
  ],
  [
    'with helpers',
    false,
    '{{ uppercase input.params.jobTitle }} {{ input.params.amount }}{{#unless paid}}!{{/unless}}',
    'JOB TITLE 8450.00 SAR',
  ],
  ['what is not yet whole', false, '{{#if a}}{{ today', '{{#if a}}{{ today'],
])('shows a template as a document, %s', (_how, isOffered, content, expected) => {
  // Names without a sample become words: `jobTitle` gives "Job Title", which the helper turns into
  // capitals. `avatarUrl` meets the picture rule before the one for links and gets no value, so
  // its block disappears. `paid` gets a text, which is truthy, so the `unless` block stays out.
  expect(sampleDocument(content, layla, 'html', isOffered)).toBe(expected);
});

it.each([
  ['{ "files": "{{ input.params.files }}" }', true],
  // A run writes it as a text of its own.
  ['{ "files": {{ input.params.files }} }', true],
  ['{ "name": "{{ input.params.customerName }}" "no": 1 }', false],
  ['{ "list": [{{#each rows}}{{ toJSON this }},{{/each}}] }', undefined],
  ['{ "amount": {{ input.params.unknown }} }', undefined],
])('judges the JSON of %j as %j', (content, expected) => {
  // False needs a text in which every binding was filled in and which still does not parse, such
  // as the one with a missing comma. A tag that is left over makes the answer undefined.
  expect(makesValidJson(content)).toBe(expected);
});

it('reads tables from CSV and JSON', () => {
  // Cells are trimmed and blank lines make no row.
  expect(tablePreview('a, b c \r\n\r\n1,2')).toEqual([
    ['a', 'b c'],
    ['1', '2'],
  ]);
  // Columns are the keys of all records in the order they first appear. The null entry keeps its
  // place as an empty row, and a nested list shows as its JSON.
  expect(tablePreview('[{"a":1},null,{"b":[2],"a":null}]')).toEqual([
    ['a', 'b'],
    ['1', ''],
    ['', ''],
    ['', '[2]'],
  ]);
  // A text that starts like JSON but does not parse is read as CSV.
  expect(tablePreview('[not,json')).toEqual([['[not', 'json']]);
  // The sample has a comma in it, so it must be written as a quoted cell to stay in one column. A
  // quote in the middle of a cell is an ordinary character.
  const files = fillSampleBindings('Files,{{ input.params.files }}', layla, 'csv');
  expect(tablePreview(`${files}\n5",b`)).toEqual([
    ['Files', 'contract.pdf, invoice.xlsx'],
    ['5"', 'b'],
  ]);
  // A quote that is still open ends with its line and does not swallow the next row.
  expect(tablePreview('a,"b\nc,d')).toEqual([
    ['a', '"b'],
    ['c', 'd'],
  ]);
  // Counts from zero and has no digit for nothing: Z is 25, then AA is 26, and ZZ at 701 is
  // followed by AAA.
  expect([0, 25, 26, 701, 702].map(columnLetter)).toEqual(['A', 'Z', 'AA', 'ZZ', 'AAA']);
});

it('cuts slides at their lines', () => {
  // The second slide has six lines under its title and keeps five. The third has an empty heading
  // and is named by its position, and the closing divider does not open a fourth.
  const text = '# One\n- a\n* b\n\n---\nPlain\n1\n2\n3\n4\n5\n6\n---\n#\n---';
  expect(slidesOf(text)).toEqual([
    { title: 'One', bullets: ['a', 'b'] },
    { title: 'Plain', bullets: ['1', '2', '3', '4', '5'] },
    { title: 'Slide 3', bullets: [] },
  ]);
});

describe('EditedPlace', () => {
  const page = (content: string) => documentPage(content, 'markdown', themeOf('modern'));
  // Undefined means that no element of the page has the mark.
  const markedText = (html: string) =>
    new DOMParser().parseFromString(html, 'text/html').getElementById(EDITED_ID)?.textContent;

  it('marks where the user writes, until another template is read', () => {
    const place = new EditedPlace();
    const first = '# Title\n\nFirst\n\nLast';
    // The first text of a template has nothing to be compared with.
    expect(markedText(place.mark(1, first, page(first)))).toBeUndefined();
    expect(markedText(place.mark(1, `${first} word`, page(`${first} word`)))).toBe('Last word');
    // Taking letters away marks the paragraph as well as adding them does.
    const edited = first.replace('First', 'Fir');
    expect(markedText(place.mark(1, edited, page(edited)))).toBe('Fir');
    // The same text with another look.
    const look = documentPage(edited, 'markdown', themeOf('warm'));
    expect(markedText(place.mark(1, edited, look))).toBe('Fir');
    // Another number stands for another template, so the comparison starts afresh.
    expect(markedText(place.mark(2, first, page(first)))).toBeUndefined();
  });

  it('leaves the ids of a page alone', () => {
    const place = new EditedPlace();
    // The changed element has an id that links or styles of the page may rely on. The mark is an
    // id too, so it goes to the neighbouring paragraph instead of replacing that one.
    place.mark(1, 'a', '<p>x</p><b id="own">a</b>');
    const marked = place.mark(1, 'b', '<p>x</p><b id="own">b</b>');
    expect(marked).toContain('<b id="own">b</b>');
    expect(markedText(marked)).toBe('x');
  });
});
