/*
 * Calls the text tools with literal inputs and compares the texts they return. Bad input shows up
 * in two ways that callers must tell apart: encodings, digests, times and CSV throw an error,
 * while patterns, card numbers, cron expressions and document conversions return the complaint as
 * their ordinary result. The tests share no state, so their order does not matter. Names such as
 * `constructor`, `toString` and `__proto__` recur as inputs because a plain object inherits them,
 * and a careless table lookup would find them.
 */
import { expect, it } from 'vitest';

import { parseUrlComponent } from '#shared/templates/text-tools/addresses';
import { convertDocument } from '#shared/templates/text-tools/conversions';
import { validateCronExpression } from '#shared/templates/text-tools/cron';
import { csvToJson, jsonToCsv } from '#shared/templates/text-tools/csv';
import { hashHex, hmacHex } from '#shared/templates/text-tools/digests';
import {
  base64Decode,
  base64Encode,
  urlDecode,
  urlEncode,
} from '#shared/templates/text-tools/encodings';
import {
  codeEscape,
  csvEscapeField,
  htmlUnescape,
  jsonEscape,
  jsonUnescape,
  sqlEscape,
  xmlEscape,
  xmlUnescape,
} from '#shared/templates/text-tools/escapes';
import { loremIpsum } from '#shared/templates/text-tools/lorem-ipsum';
import { luhnCheckDigit, luhnValidate } from '#shared/templates/text-tools/luhn';
import { lookupMimeType } from '#shared/templates/text-tools/mime-types';
import { regexMatch, regexTest } from '#shared/templates/text-tools/patterns';
import { textStatistics } from '#shared/templates/text-tools/text-statistics';
import { epochToIso, isoToEpoch } from '#shared/templates/text-tools/times';

it('encodes texts as UTF-8, and says what is wrong with an encoded one', () => {
  // One, two and four UTF-8 bytes make seven, hence twelve characters of Base64 with two of
  // padding.
  expect(base64Encode('hé😀')).toBe('aMOp8J+YgA==');
  // Whitespace inside the input and missing padding are both tolerated.
  expect(base64Decode('aMOp 8J+YgA')).toBe('hé😀');
  expect(base64Decode('aMOp8J-YgA')).toBe('hé😀');
  expect(base64Decode(' \n')).toBe('');
  // The URL alphabet is accepted without padding, as above, but not with it.
  expect(() => base64Decode('aMOp8J-YgA==')).toThrow('Invalid Base64URL input');
  expect(() => base64Decode('a*')).toThrow('unexpected characters');
  // Five characters leave one over after a group of four, and its six bits cannot fill a byte.
  expect(() => base64Decode('aGVsb')).toThrow('incorrect length');
  // This makes 200,000 bytes, enough to fail if the tool spread them all into the arguments of a
  // single call.
  const long = 'é'.repeat(100_000);
  expect(base64Decode(base64Encode(long))).toBe(long);

  // The built-in `encodeURIComponent` throws on a lone surrogate; here it becomes U+FFFD, which is
  // EF BF BD in UTF-8.
  expect(urlEncode('a b\ud800')).toBe('a%20b%EF%BF%BD');
  // A plus stays a plus: this is percent-decoding, not the decoding of form fields.
  expect(urlDecode('a+b%20c')).toBe('a+b c');
  expect(() => urlDecode('%E0%A4%A')).toThrow('Invalid percent-encoded input');
});

it('finds algorithms by any spelling of their names', () => {
  const digest = 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad';
  // The leading space, the capitals and the underscore are all ignored in the name.
  expect(hashHex('abc', ' SHA_256')).toBe(digest);
  expect(() => hashHex('abc', 'sha3')).toThrow(
    'Unsupported digest algorithm "sha3". Use md5, sha1, sha256, or sha512.',
  );
  expect(() => hmacHex('abc', '', 'md5')).toThrow('HMAC requires a non-empty secret key.');
});

it('escapes and unescapes', () => {
  // Unescaping runs once: `&amp;lt;` gives `&lt;`, which must not turn into `<` in turn.
  expect(htmlUnescape('&amp;lt; &#65;&#x41;&#X41; &copy;')).toBe('&lt; AAA ©');
  // 1114112 is 0x110000, one past the last code point, so `String.fromCodePoint` would throw on
  // it. What is not recognised stays as written.
  const unknown = '&bogus; &constructor; &AMP; &#1114112;';
  expect(htmlUnescape(unknown)).toBe(unknown);
  expect(xmlUnescape('&apos;&copy;')).toBe("'&copy;");
  expect(xmlEscape(`<a b="c">&'`)).toBe('&lt;a b=&quot;c&quot;&gt;&amp;&apos;');
  // The delete character and the lone surrogate pass through here, while `jsonEscape` below does
  // escape the surrogate.
  expect(codeEscape('\t"\'\\\u0001\u007f\ud800')).toBe('\\t\\"\'\\\\\\u0001\u007f\ud800');
  expect(jsonEscape('"/\ud800\n')).toBe('\\"/\\ud800\\n');
  expect(jsonUnescape('\\u0041\\n')).toBe('A\n');
  // Put between quotes, this input would read as two JSON strings, so it has to be refused.
  expect(() => jsonUnescape('a", "b')).toThrow('Invalid JSON-escaped string.');
  expect(csvEscapeField('a "b"')).toBe('"a ""b"""');
  expect(sqlEscape("it's")).toBe("it''s");
});

it('counts a text', () => {
  // Seven letters and spaces, two characters of line break and the ß make 10. The CRLF counts as
  // one break, and ß grows to SS in capitals.
  expect(textStatistics('One two\r\nß')).toBe(
    [
      'Characters: 10',
      'Characters (no spaces): 7',
      'Words: 3',
      'Lines: 2',
      'Uppercase: ONE TWO\r\nSS',
      'Lowercase: one two\r\nß',
    ].join('\n'),
  );
  expect(textStatistics('')).toContain('Words: 0\nLines: 0');
});

it('turns times into numbers and back', () => {
  expect(epochToIso('0', 'seconds')).toBe('1970-01-01T00:00:00.000Z');
  // `Date` drops the fraction of a millisecond, so .9 does not round up.
  expect(epochToIso(' 1700000000.9 ', 'ms')).toBe('1970-01-20T16:13:20.000Z');
  expect(isoToEpoch('2026-07-23T10:00:00Z', 'Sec')).toBe('1784800800');
  // A date without a time is read as midnight UTC, 36,000 seconds before the case above.
  expect(isoToEpoch('2026-07-23', 'ms')).toBe('1784764800000');
  expect(() => epochToIso('abc', 's')).toThrow('Epoch value must be a number.');
  expect(() => epochToIso('1e20', 's')).toThrow('out of the representable date range');
  expect(() => isoToEpoch('soon', 's')).toThrow('Date value could not be parsed.');
});

it('reads CSV', () => {
  const records = (csv: string): unknown => JSON.parse(csvToJson(csv));
  // A blank heading is named by its position, a blank line yields no record, and a short row is
  // filled with empty texts.
  expect(records('a, ,__proto__\n1,"x,""y""\nz",3\n\n2\n')).toEqual([
    { a: '1', column2: 'x,"y"\nz' },
    { a: '2', column2: '' },
  ]);
  // Text after a closing quote still belongs to the field. A row of one empty field is skipped
  // even when quoted.
  expect(records('a\r\n"""b"""c\r\n""\r\n')).toEqual([{ a: '"b"c' }]);
  // A quote is literal once other text has begun the field, but leading spaces do not count as
  // such text and are kept. The surplus third field is dropped.
  expect(records('size,note\n5",a "b", c\n6", "d, e"')).toEqual([
    { size: '5"', note: 'a "b"' },
    { size: '6"', note: ' d, e' },
  ]);
  expect(records('')).toEqual([]);
  expect(() => csvToJson('a\n"b""')).toThrow('Malformed CSV: an unterminated quoted field.');
});

it('writes CSV', () => {
  // Columns are the keys of all the objects in order of first appearance. The 5 keeps its row,
  // with empty cells, and `toString` must not be filled from the prototype.
  expect(jsonToCsv('[{"a": 1, "toString": null}, 5, {"b": {"c": "x"}}]')).toBe(
    'a,toString,b\r\n1,,\r\n,,\r\n,,"{""c"":""x""}"',
  );
  expect(jsonToCsv('[]')).toBe('');
  expect(() => jsonToCsv('[1]')).toThrow('plain objects with at least one field');
  expect(() => jsonToCsv('[1')).toThrow('This array is never closed. (line 1, column 1)');
});

it('makes filler text', () => {
  // The count is capped at 500, and the word list starts again after "laborum".
  const words = loremIpsum(1000, 'Words');
  expect(words.split(' ')).toHaveLength(500);
  expect(words).toMatch(/^Lorem ipsum .* laborum Lorem .*[a-z]\.$/);
  const paragraphs = loremIpsum(2, 'paragraphs').split('\n\n');
  expect(paragraphs.map((text) => text.split(' ')[0])).toEqual(['Lorem', 'Sed']);
  expect(loremIpsum(7, 'sentences').match(/\./g)).toHaveLength(7);
  // NaN still yields one sentence.
  expect(loremIpsum(NaN, 'sentences')).toMatch(/^Lorem [^.]*\.$/);
});

it('takes web addresses apart', () => {
  const part = (name: string) =>
    parseUrlComponent(' https://Example.com:8443/a?Id=1&id=7&id=8&constructor=x#top', name);
  expect(['protocol', 'HOST', 'hostname', 'port', 'pathname', 'hash', 'origin'].map(part)).toEqual([
    'https',
    'example.com:8443',
    'example.com',
    '8443',
    '/a',
    'top',
    'https://example.com:8443',
  ]);
  // `PARAM:Id` finds the first value under the lower-case `id`, whereas `params` keeps the last
  // one.
  expect(part('PARAM:Id')).toBe('7');
  expect(JSON.parse(part('params'))).toEqual({ Id: '1', id: '8' });
  // An unknown part name gives the whole address.
  expect(part('toString')).toMatch(/^https:.*#top$/);
});

it('knows types of files', () => {
  expect(lookupMimeType('Report.PDF')).toBe('pdf → application/pdf');
  expect(lookupMimeType('constructor')).toBe(
    'Unknown extension "constructor". No mapping found in this reference table.',
  );
});

it('tries patterns', () => {
  // Characters that are no flags are dropped, here `?` and below `x`.
  expect(regexTest('Ab', 'ab', 'i?')).toBe('Match.');
  expect(regexTest('Ab', '(', '')).toMatch(/^Invalid pattern: /);
  expect(JSON.parse(regexMatch('a1b2', '\\d', 'gx'))).toEqual(['1', '2']);
  // A group that took no part in the match is null, since JSON has no undefined.
  expect(JSON.parse(regexMatch('ab', '(x)?b', ''))).toEqual({
    match: 'b',
    groups: [null],
    index: 1,
  });
  expect(regexMatch('a', 'b', '')).toBe('No match found.');
  expect(regexMatch('a', 'b', 'g')).toBe('No matches found.');
});

it('checks card numbers', () => {
  // From the right: 5, then 2 doubled to 4, then 1, which add up to 10, a multiple of ten.
  expect(luhnValidate('1 2-5')).toBe('Valid — passes the Luhn checksum.');
  expect(luhnValidate('4111 1111 1111 1112')).toBe('Invalid — fails the Luhn checksum.');
  // A lone 0 has a sum divisible by ten, yet is refused as input.
  expect(luhnValidate('0')).toMatch(/^Invalid input: /);
  expect(luhnCheckDigit('12')).toBe('125');
});

// Five fields imply second 0. In `fri-7` the 7 is Sunday, so the days come out as 0,5,6; `5/30`
// starts at 5 and steps to 35. Faults of several fields are reported together.
it.each([
  [
    '*/20 9-11 * jan,6 SUN,fri-7',
    'Valid cron expression. Runs on: second 0, minute 0,20,40, hour 9,10,11, every day-of-month, month 1,6, day-of-week 0,5,6.',
  ],
  [
    '* 5/30 * * * *',
    'Valid cron expression. Runs on: every second, minute 5,35, every hour, every day-of-month, every month, every day-of-week.',
  ],
  [
    '60 * 0 2-1 *',
    'Invalid: minute — "60" is not within 0 to 59; day-of-month — "0" is not within 1 to 31; month — "2-1" runs backwards',
  ],
  ['* * *', 'Invalid: expression — needs five fields, or six with the seconds first'],
  ['', 'Enter a cron expression, e.g. "*/5 * * * *".'],
])('describes the schedule %j', (expression, description) => {
  expect(validateCronExpression(expression)).toBe(description);
});

it('converts documents by name', () => {
  expect(convertDocument('{ "a": 1 }', 'json-minify', 2)).toBe('{"a":1}');
  expect(convertDocument('{"a": {"b": 1}}', 'json-to-xml', 0)).toContain('\n  <b>1</b>\n');
  // A parse error comes back as the result instead of being thrown.
  expect(convertDocument('[', 'json-format', 2)).toBe(
    'This array is never closed. (line 1, column 1)',
  );
  expect(convertDocument('a', 'yaml-format', 2)).toBe(
    'Unknown conversion "yaml-format". Choose one of: xml-to-json, json-to-xml, json-format, json-minify, xml-format, html-format, sql-format.',
  );
});
