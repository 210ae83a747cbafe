import { withoutHarmlessWords } from '#shared/redaction/harmless-names';
import { base64Decode, base64Encode } from '#shared/templates/text-tools/encodings';
import { htmlEscape, jsonEscape } from '#shared/templates/text-tools/escapes';

/** What stands in place of a known secret. */
export const REDACTED = '[redacted]';

/** Where one of these stands in a text, it may hold a secret. */
export const SECRET_WORDS =
  /api.?key|authorization|bearer|token|password|secret|webhook|credential|cookie/i;

/** Names of fields, inputs and headers whose values are nobody's business. */
export const SENSITIVE_NAME = {
  test: (name: string): boolean => SECRET_WORDS.test(withoutHarmlessWords(name)),
};

/** Shorter values would blacken ordinary words. */
const SHORTEST_SECRET = 4;
const SHORTEST_BASE64 = 8;

const BASIC_LOGIN = /\b(Basic\s+)([\w+/-]{4,}={0,2})/gi;

/** Hides the secrets in texts, in all forms in which they are sent and stored. */
export function redactWith(secrets: Iterable<string>): (text: string) => string {
  const hidden = [...secrets]
    // Steps trim what they render, and a pasted secret often ends with a line break.
    .map((secret) => secret.trim())
    .filter((secret) => secret.length >= SHORTEST_SECRET)
    // A secret that begins a longer one would leave the rest of it readable.
    .sort((a, b) => b.length - a.length);
  if (hidden.length === 0) return (text) => text;
  const forms = [...new Set(hidden.flatMap(formsOf))].map((form) => new RegExp(form, 'g'));
  const hideLogin = (login: string, scheme: string, token: string) => {
    const decoded = decodeLogin(token);
    return hidden.some((secret) => decoded.includes(secret)) ? scheme + REDACTED : login;
  };
  return (text) =>
    forms.reduce(
      (redacted, form) => redacted.replace(form, REDACTED),
      text.replace(BASIC_LOGIN, hideLogin),
    );
}

/** Patterns for a secret as it is, and inside an address, a form, JSON, markup and Base64. */
function formsOf(secret: string): string[] {
  const json = jsonEscape(secret);
  return [
    [...secret].map(inAddress).join(''),
    // A result can be a JSON text itself, and then stands in that of a record.
    ...[json, jsonEscape(json), htmlEscape(secret)].map((form) => literal(form)),
    ...inBase64(secret),
  ];
}

/** Which characters are encoded in an address differs from place to place. */
function inAddress(character: string): string {
  if (/^[a-z\d]$/i.test(character)) return character;
  const encoded = [...new TextEncoder().encode(character)]
    .map((byte) => `%${byte.toString(16).padStart(2, '0')}`)
    .join('')
    .replace(/[a-f]/g, (digit) => `[${digit}${digit.toUpperCase()}]`);
  const blank = character === ' ' ? '|\\+' : '';
  return `(?:${literal(character)}|${encoded}${blank})`;
}

/** Three bytes make four characters of Base64, so a secret inside a longer text has three forms. */
function inBase64(secret: string): string[] {
  const length = new TextEncoder().encode(secret).length;
  return [0, 1, 2]
    .map((before) => {
      const whole = Math.floor(((before + length) * 8) / 6);
      return base64Encode('\0'.repeat(before) + secret).slice(before && before + 1, whole);
    })
    .filter((form) => form.length >= SHORTEST_BASE64)
    .map((form) => form.replaceAll('+', '[+-]').replaceAll('/', '[/_]'));
}

function decodeLogin(token: string): string {
  try {
    return base64Decode(token);
  } catch {
    return '';
  }
}

const literal = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');
