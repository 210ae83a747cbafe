/*
 * Maps the helper names that templates use to the text tools. Tools that need one text are wrapped
 * by `onText`, which passes on the first argument and ignores the others; the rest pick their
 * arguments by position and fill in defaults. The logic stays in the tools, so an error one of
 * them throws passes straight through to whatever runs the helper.
 */
import { detectDataFormat } from '#shared/templates/documents/detect-format';
import type { Helper } from '#shared/templates/helper-arguments';
import { parseUrlComponent } from '#shared/templates/text-tools/addresses';
import {
  convertDocument,
  convertJsonToXml,
  convertXmlToJson,
  formatDocument,
  isValidDocument,
  jsonValidate,
} from '#shared/templates/text-tools/conversions';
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
  htmlEscape,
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
import { readNumber } from '#shared/templates/values';

/** The helpers that hand their arguments, as texts, to one of the text tools. */

const onText =
  (tool: (text: string) => string): Helper =>
  (args) =>
    tool(args.text(0));

/**
 * Fixes the algorithm when the table is built, so a template supplies nothing but the text.
 */
const digest = (algorithm: string) => onText((text) => hashHex(text, algorithm));

/**
 * `satisfies` checks each entry against `Helper` and gives `args` its type, while the table keeps
 * its exact keys for the code that imports it.
 */
export const TOOL_HELPERS = {
  base64Encode: onText(base64Encode),
  base64Decode: onText(base64Decode),
  urlEncode: onText(urlEncode),
  urlDecode: onText(urlDecode),

  md5: digest('md5'),
  sha1: digest('sha1'),
  sha256: digest('sha256'),
  sha512: digest('sha512'),
  // Text, key and algorithm, in that order. An empty key makes the tool throw.
  hmac: (args) => hmacHex(args.text(0), args.text(1), args.text(2)),

  htmlEscape: onText(htmlEscape),
  htmlUnescape: onText(htmlUnescape),
  xmlEscape: onText(xmlEscape),
  xmlUnescape: onText(xmlUnescape),
  codeEscape: onText(codeEscape),
  jsonEscape: onText(jsonEscape),
  jsonUnescape: onText(jsonUnescape),
  csvEscape: onText(csvEscapeField),
  sqlEscape: onText(sqlEscape),

  textStats: onText(textStatistics),
  jsonValidate: onText(jsonValidate),
  // `||` rather than `??`, so that an empty unit also means seconds. Passed on as it is, an empty
  // unit would count as milliseconds, because it does not start with "s".
  epochToDate: (args) => epochToIso(args.text(0), args.text(1) || 'seconds'),
  dateToEpoch: (args) => isoToEpoch(args.text(0), args.text(1) || 'seconds'),
  csvToJson: onText(csvToJson),
  jsonToCsv: onText(jsonToCsv),

  formatDocument: (args) => formatDocument(args.text(0), args.text(1), args.indentation(2)),
  detectFormat: onText(detectDataFormat),
  isValidDocument: (args) => isValidDocument(args.text(0), args.text(1)),
  xmlToJson: (args) => convertXmlToJson(args.text(0), args.indentation(1)),
  jsonToXml: (args) => convertJsonToXml(args.text(0), args.text(1), args.indentation(2)),
  // The fourth argument falls back to `root` when it is empty.
  convertDocument: (args) =>
    convertDocument(args.text(0), args.text(1), args.indentation(2), args.text(3) || 'root'),

  // An empty count becomes 5, but the text "0" is truthy and stays 0. What is no number reaches
  // the tool as NaN, which it accepts.
  loremIpsum: (args) => loremIpsum(readNumber(args.text(0) || 5), args.text(1) || 'paragraphs'),

  // Without a part name the result is the whole address.
  urlParse: (args) => parseUrlComponent(args.text(0), args.text(1) || 'href'),
  mimeType: onText(lookupMimeType),
  // The subject comes first, then the pattern, then the flags, which may be empty.
  regexTest: (args) => regexTest(args.text(0), args.text(1), args.text(2)),
  regexMatch: (args) => regexMatch(args.text(0), args.text(1), args.text(2)),
  luhnValidate: onText(luhnValidate),
  luhnCheckDigit: onText(luhnCheckDigit),
  cronValidate: onText(validateCronExpression),
} satisfies Readonly<Record<string, Helper>>;
