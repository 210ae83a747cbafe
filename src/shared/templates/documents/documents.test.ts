/*
 * Runs the document tools from text to result: guessing the format, validating, laying out, and
 * converting between JSON and XML. They report bad input as a result with `ok: false` instead of
 * throwing, so most tables pair a text with either its output or its error. The last test feeds
 * long broken texts to the detector and the formatters to bound their running time.
 */
import { describe, expect, it } from 'vitest';

import { detectDataFormat } from '#shared/templates/documents/detect-format';
import { formatAuto } from '#shared/templates/documents/format-document';
import type { FormatResult } from '#shared/templates/documents/format-result';
import { formatJson, validateJson } from '#shared/templates/documents/json-document';
import { formatSql } from '#shared/templates/documents/sql-layout';
import { validateXml } from '#shared/templates/documents/xml-document';
import { jsonToXml, xmlToJson } from '#shared/templates/documents/xml-json';
import { formatXml } from '#shared/templates/documents/xml-layout';

/**
 * Gives the error in place of a value, so that an unexpected failure shows its message in the
 * comparison.
 */
const valueOf = (result: FormatResult) => (result.ok ? result.value : result.error);

// Near misses stand beside the matches: `selection` only begins like a keyword, `<param/>` only
// begins like `<p`, and `a,b,c` has no second line. One line such as `Note: this` is enough for
// YAML, even after prose.
it.each([
  ['{broken', 'json'],
  ['<!-- c --><a/>', 'html'],
  ['<!DOCTYPE html><p>', 'html'],
  ['<?xml version="1.0"?><a/>', 'xml'],
  ['-- all\n-- of it\nSELECT 1', 'sql'],
  ['insert  into t values (1)', 'sql'],
  ['selection', 'unknown'],
  ['<root><p>x</p></root>', 'html'],
  ['<root><item/><param/></root>', 'xml'],
  ['a, b,c\n1,2,3', 'csv'],
  ['a,b,c', 'unknown'],
  ['first name,age\nx,1', 'unknown'],
  ['Some prose.\nNote: this', 'yaml'],
  ['- a\n- b', 'yaml'],
  ['  ', 'unknown'],
])('takes %j for %s', (text, format) => {
  expect(detectDataFormat(text)).toBe(format);
});

describe('JSON', () => {
  it.each([
    ['{"a": 1,}', 'Expected a quoted property name.', 1, 9],
    ['[1, 2', 'This array is never closed.', 1, 1],
    ['{"a":\n{', 'This object is never closed.', 2, 1],
    ['{"a" 1}', 'Expected ":" after the property name.', 1, 5],
    ['{"a": ', 'The document ends before this value is finished.', 1, 7],
    ['[1,]', 'Unexpected "]".', 1, 4],
    ['[truex]', 'Expected "," or "]".', 1, 6],
    ['{"a": {"b": 1} "c"}', 'Expected "," or "}".', 1, 15],
    ["['a']", 'Unexpected "\'".', 1, 2],
    ['["a\n"]', 'A string is missing its closing quote.', 1, 2],
    ['[1] 2', 'There is content after the end of the document.', 1, 5],
    ['01', 'This is not valid JSON.', 1, 1],
    ['["\\x"]', 'This is not valid JSON.', 1, 1],
  ])('says what is wrong with %j', (text, message, line, column) => {
    expect(validateJson(text)).toEqual({ ok: false, error: { message, line, column } });
  });

  it('survives blank texts and deep nesting', () => {
    expect(validateJson('  ')).toEqual({
      ok: false,
      error: { message: 'There is nothing to read.' },
    });
    // Column 1002 is the 1002nd bracket: reading gives up there instead of following all 200,000.
    expect(validateJson('['.repeat(200_000))).toMatchObject({
      error: { message: 'Values are nested more than 1000 levels deep.', column: 1002 },
    });
    // These brackets do match, so only the depth limit can refuse them, and it has to come back as
    // a result rather than as a stack overflow.
    expect(formatJson('['.repeat(200_000) + ']'.repeat(200_000)).ok).toBe(false);
  });

  it('is written with at most 10 blanks per level', () => {
    expect(valueOf(formatJson('{"a": 1.50}', 0))).toBe('{"a":1.5}');
    // The default is two blanks, as `JSON.stringify` writes them. The brackets inside the string
    // must not be laid out, and the escape comes out as the character itself.
    expect(valueOf(formatJson('{"a": [], "b": {}, "c": [1, {"d": "\\u00e9 [1,2]"}]}'))).toBe(
      JSON.stringify({ a: [], b: {}, c: [1, { d: 'é [1,2]' }] }, null, 2),
    );
    expect(valueOf(formatJson('{"a": 1}', 12))).toBe(`{\n${' '.repeat(10)}"a": 1\n}`);
  });
});

// `JSON.parse` would fail both ways: it rounds integers of this length, and a plain object lists
// the keys `2` and `10` before `b`.
it('keeps the digits of long numbers, and the order of fields', () => {
  const text = '{"b":-12345678901234567890,"10":1,"2":"{}"}';
  expect(valueOf(formatJson(text, 0))).toBe(text);
  expect(valueOf(jsonToXml('{"id": 12345678901234567890}'))).toContain(
    '<id>12345678901234567890</id>',
  );
});

describe('XML', () => {
  // Names are compared with their case, so `</div>` does not close `<DIV>`. A document with
  // nothing but a comment counts as empty.
  it.each([
    ['<a><b></a>', 'Expected </b> but found </a>.'],
    ['<DIV></div>', 'Expected </DIV> but found </div>.'],
    ['<a x=1/>', 'Attribute "x" must be quoted.'],
    ['<a x="1/>', 'Attribute "x" is missing its closing quote.'],
    ['<a x>', 'Attribute "x" has no value.'],
    ['<a ', 'The document ended inside a tag.'],
    ['<a></a x>', 'Closing tag </a> is missing its bracket.'],
    ['<a>', 'Element <a> is never closed.'],
    ['<a/><b/>', 'There is content after the root element.'],
    ['text', 'Expected an element.'],
    ['<!-- c -->', 'There is nothing to read.'],
    ['<a><!-- c</a>', 'A comment is never closed.'],
    ['<a><![CDATA[ c</a>', 'A CDATA section is never closed.'],
    ['<a>'.repeat(100_000), 'Elements are nested more than 1000 levels deep.'],
  ])('says what is wrong with %.20s', (text, message) => {
    // The texts have no line breaks, so the line is 1 throughout; the column is not checked.
    expect(validateXml(text)).toMatchObject({ ok: false, error: { message, line: 1 } });
  });

  it('names a reference that stands for no character, without a place', () => {
    const message = 'The reference "&#12ab;" stands for no character.';
    expect(validateXml('<a>&#12ab;</a>')).toEqual({ ok: false, error: { message } });
  });

  // A line break counts as a blank when HTML is read, so breaks go only where they do not show,
  // around blocks such as `p` and `li`. `<b>two</b>, three` stays together, and the contents of
  // `pre` and `script` are kept. Void elements are closed, and attributes without a value get an
  // empty one.
  it.each([
    ['<div hidden>a<br>b</div>', '<div hidden="">a<br />b</div>'],
    [
      '<!DOCTYPE html><html><body><script>if (a < b) c()</script><div></div></body></html>',
      '<!DOCTYPE html>\n<html>\n  <body>\n    <script>if (a < b) c()</script>\n    <div></div>\n  </body>\n</html>',
    ],
    [
      '<ul><li>One &copy; <b>two</b>, three<ul><li>Four</li></ul></li></ul>',
      '<ul>\n  <li>\n    One &copy; <b>two</b>, three\n    <ul>\n      <li>Four</li>\n    </ul>\n  </li>\n</ul>',
    ],
    ['<pre>\n a  <i>b</i>\n</pre>', '<pre>\n a  <i>b</i>\n</pre>'],
    ['<p>One</p> <!-- c --><p>Two</p>\n', '<p>One</p>\n<!-- c -->\n<p>Two</p>'],
    ['<b>One</b>, two<p>Three</p>', '<b>One</b>, two\n<p>Three</p>'],
    ['<input value=x><a href=/b?c>d</a>', '<input value="x" />\n<a href="/b?c">d</a>'],
  ])('lays out the HTML %s as it will be read', (text, laidOut) => {
    expect(valueOf(formatXml(text, 2, 'html'))).toBe(laidOut);
  });

  // Browsers accept the first two, because a new `p` ends an open one and tag names ignore case.
  // Here both are faults.
  it.each(['<p>One<p>Two</p>', '<p></P>', '<p>One</p></p>'])('finds the fault in %s', (text) => {
    expect(formatXml(text, 2, 'html').ok).toBe(false);
  });

  it('is written one element per line, with all that was there', () => {
    const text =
      ' <?xml version="1.0"?><a><!-- c --><b>1 &amp; 2</b><c/><d x=\'"\'><![CDATA[<]]></d><e>f <g/> h</e></a>';
    // The content survives, not the notation: CDATA turns into escaped text, and the single-quoted
    // attribute gets double quotes with `&quot;` inside. `<e>` mixes text and elements, so it
    // stays on one line, where added blanks would change its text.
    expect(valueOf(formatXml(text))).toBe(
      [
        '<?xml version="1.0"?>',
        '<a>',
        '  <!-- c -->',
        '  <b>1 &amp; 2</b>',
        '  <c />',
        '  <d x="&quot;">&lt;</d>',
        '  <e>f <g /> h</e>',
        '</a>',
      ].join('\n'),
    );
  });
});

describe('XML and JSON', () => {
  // Attributes get an `@`, text beside them becomes `#text`, and repeated elements form an array.
  // Values remain strings. Plain assignment to `__proto__` would set the prototype of an object
  // and lose the field.
  it.each([
    ['<a x="1">t<b>2</b><b>3</b><c/></a>', '{"a":{"@x":"1","#text":"t","b":["2","3"],"c":""}}'],
    ['<a><__proto__>1</__proto__></a>', '{"a":{"__proto__":"1"}}'],
  ])('reads %s', (xml, json) => {
    expect(valueOf(xmlToJson(xml, 0))).toBe(json);
  });

  it.each([
    [
      '{"order": {"@id": "7", "line": [1, null], "#text": "<"}}',
      '<order id="7">\n  &lt;\n  <line>1</line>\n  <line />\n</order>',
    ],
    ['[1, 2]', '<root>\n  <item>1</item>\n  <item>2</item>\n</root>'],
    ['{"a": 1, "b": true}', '<root>\n  <a>1</a>\n  <b>true</b>\n</root>'],
    ['{"@a": 1}', '<root a="1" />'],
    ['{}', '<root />'],
    ['[]', '<root />'],
    ['{"user": [1, 2]}', '<root>\n  <user>1</user>\n  <user>2</user>\n</root>'],
    ['{"first name": {"@1st": 1, "µ²": 2}}', '<first_name _1st="1">\n  <__>2</__>\n</first_name>'],
    ['{"prénom": "الاسم"}', '<prénom>الاسم</prénom>'],
  ])('writes %s so that it can be read again', (json, xml) => {
    const written = valueOf(jsonToXml(json));
    expect(written).toBe(`<?xml version="1.0" encoding="UTF-8"?>\n${xml}`);
    // This asks for well-formed XML, not for the same JSON on the way back: `{}` and `[]` both end
    // as `<root />`.
    expect(validateXml(xml)).toMatchObject({ ok: true });
  });

  it('names the format that was read when it is at fault', () => {
    expect(xmlToJson('{}')).toMatchObject({ ok: false, format: 'xml' });
    expect(jsonToXml('<a/>')).toMatchObject({ ok: false, format: 'json' });
  });
});

describe('SQL', () => {
  // Clause words start a line in capitals, though the one that opens the text keeps its spelling.
  // The `and` inside quotes is left alone. `b` must stay below `-- first`, or it would become part
  // of the comment. An unclosed comment or quote is treated as ordinary text, so its blanks
  // shrink.
  it.each([
    [
      "select a, b from t left join u on t.id = u.id where x = 'a and b' and y = 1 order by a",
      [
        'select a, b',
        'FROM t',
        'LEFT JOIN u',
        'ON t.id = u.id',
        "WHERE x = 'a and b'",
        'AND y = 1',
        'ORDER BY a',
      ],
    ],
    ['select a, -- first\nb from t', ['select a, -- first', '  b', 'FROM t']],
    ['select 1 union all select 2', ['select 1', 'UNION ALL SELECT 2']],
    [
      "select 'it''s  on me' /* from  x */ from t",
      ["select 'it''s  on me' /* from  x */", 'FROM t'],
    ],
    ["/* select '  a  from t", ['/*', "SELECT ' a", 'FROM t']],
  ])('lays out %s', (text, lines) => {
    expect(valueOf(formatSql(text))).toBe(lines.join('\n'));
  });
});

it('says which formats it cannot lay out', () => {
  expect(formatAuto('a', 'yaml')).toMatchObject({
    error: { message: 'Formatting YAML is not supported yet.' },
  });
  // Without a given format the text is classified first, and `prose` fits no rule.
  expect(formatAuto('prose')).toMatchObject({
    error: { message: expect.stringContaining('Choose the format explicitly') },
    format: 'unknown',
  });
});

// A pattern that starts over at each position takes quadratic time: for 100,000 characters, that
// is about ten billion steps. The parts repeat openings that are never closed and separators that
// lead nowhere.
it('takes long broken documents without delay', () => {
  const before = process.threadCpuUsage();
  for (const part of ['/*', "'", '--', '<a x ', '<!--', '["', '\n', ' ,', 'a\n']) {
    const text = part.repeat(50_000);
    // The letters at both ends keep `trim` from removing the repeated blanks and line breaks
    // before the patterns see them.
    detectDataFormat(`a${text}x`);
    for (const format of ['json', 'xml', 'html', 'sql']) formatAuto(text, format);
  }
  // The figure is in microseconds, so all rounds together get three seconds. It counts this
  // thread's own computing, which other tests running at the same time do not add to.
  expect(process.threadCpuUsage(before).user).toBeLessThan(3_000_000);
});
