import { luhnValidate } from '#shared/templates/text-tools/luhn';
import { isRecord } from '#shared/workflow/json-value';

// What an AI model gets to see of data that a service answered with.

export interface RedactionPolicy {
  /** Hides e-mail addresses and phone numbers too. */
  readonly maskContactDetails: boolean;
  /** More names of fields to hide. */
  readonly additionalKeys?: readonly string[];
}

export interface RedactionResult {
  readonly value: unknown;
  /** How many values each rule has hidden. */
  readonly redactions: Readonly<Record<string, number>>;
}

export const REDACTED = '[redacted]';
export const DEFAULT_REDACTION_POLICY: RedactionPolicy = { maskContactDetails: false };

const MAX_DEPTH = 12;

/** Names of fields, in lower case and without their separators. */
const ALWAYS_MASKED_KEYS = new Set(
  `password passwd pwd secret token accesstoken refreshtoken idtoken apikey apisecret clientsecret
  privatekey authorization auth credential credentials sessionid cookie setcookie signature otp pin
  securityanswer cardnumber cvv cvc iban ssn socialsecuritynumber nationalinsurancenumber`.split(
    /\s+/,
  ),
);
const CONTACT_KEYS = new Set(
  'email emailaddress phone phonenumber mobile telephone fax'.split(' '),
);

/** "2026-01-31T09:15:00Z", "31.01.2026 09:15" */
const DATES =
  /\b(?:\d{4}-\d\d-\d\d|\d\d?[./]\d\d?[./]\d{4})(?:[T ]\d\d:\d\d(?::\d\d(?:\.\d+)?)?(?:Z|[+-]\d\d:?\d\d)?)?(?!\d)/g;

/** How cards begin, with the lengths that they have. Barcodes, long ids and times look like others. */
const CARDS =
  /^(?:4\d{15}(?:\d{3})?|(?:5[1-5]|2[2-7])\d{14}|3[47]\d{13}|3(?:0[0-5]|[689]\d)\d{11}|(?:35|6[0245])\d{14}(?:\d{1,3})?)$/;

type ValueRule = readonly [rule: string, isIn: (text: string) => boolean];

/** The first that finds something hides the whole text. Each takes time in proportion to the text. */
const ALWAYS_MASKED_VALUES: readonly ValueRule[] = [
  ['card', holdsCardNumber],
  ['iban', (text) => /\b[A-Z]{2}\d{2}[A-Z\d]{11,30}\b/.test(text)],
  ['ssn', (text) => /\b\d{3}-\d{2}-\d{4}\b/.test(text)],
  ['private-key', (text) => /-----BEGIN [A-Z ]*PRIVATE KEY-----/.test(text)],
];
const CONTACT_VALUES: readonly ValueRule[] = [
  ['email', holdsEmailAddress],
  ['phone', (text) => /\b\d[\d\s().-]{8,}\d\b/.test(text.replace(DATES, '|'))],
];

/** A copy in which secrets, and contact details if the policy says so, are hidden. */
export function redactForModel(
  value: unknown,
  { maskContactDetails, additionalKeys = [] }: RedactionPolicy = DEFAULT_REDACTION_POLICY,
): RedactionResult {
  const maskedKeys = new Set([...ALWAYS_MASKED_KEYS, ...additionalKeys.map(normalizeKey)]);
  const valueRules = [...ALWAYS_MASKED_VALUES, ...(maskContactDetails ? CONTACT_VALUES : [])];
  const redactions: Record<string, number> = {};

  const ruleOfKey = (name: string): string | undefined => {
    const key = normalizeKey(name);
    if (maskedKeys.has(key)) return 'key';
    return maskContactDetails && CONTACT_KEYS.has(key) ? 'contact-key' : undefined;
  };
  const hide = (rule: string): string => {
    redactions[rule] = (redactions[rule] ?? 0) + 1;
    return REDACTED;
  };
  const copy = (part: unknown, depth: number, inherited?: string): unknown => {
    if (depth > MAX_DEPTH) return REDACTED;
    if (typeof part === 'string') {
      const rule = inherited ?? valueRules.find(([, isIn]) => isIn(part))?.[0];
      return rule ? hide(rule) : part;
    }
    if (Array.isArray(part)) return part.map((item) => copy(item, depth + 1, inherited));
    if (isRecord(part)) {
      return Object.fromEntries(
        Object.entries(part).map(([key, member]) => [
          key,
          copy(member, depth + 1, ruleOfKey(key) ?? inherited),
        ]),
      );
    }
    return inherited && part != null ? hide(inherited) : part;
  };
  return { value: copy(value, 0), redactions };
}

const normalizeKey = (name: string): string => name.replace(/[\s_.-]/g, '').toLowerCase();

/** A card's number may follow another number: each place where one can begin is looked at. */
function holdsCardNumber(text: string): boolean {
  for (const [, digits = ''] of text.matchAll(/\b(?=(\d(?:[ -]?\d){12,18})\b)/g)) {
    const number = digits.replace(/\D/g, '');
    if (CARDS.test(number) && luhnValidate(number).startsWith('Valid')) return true;
  }
  return false;
}

/** One pattern for the whole address would take minutes for a long text without blanks. */
function holdsEmailAddress(text: string): boolean {
  if (!text.includes('@')) return false;
  return text.split(/\s+/).some((word) => {
    const parts = word.split('@');
    return parts.some(
      (domain, index) =>
        /\.[A-Za-z]{2,}\b/.test(domain.slice(1)) && /\w/.test(parts[index - 1] ?? ''),
    );
  });
}
