type ReadNumber = (text: string) => number | undefined;

/** India writes 1,50,000: above a thousand, it counts in hundreds. */
const INDIAN = String.raw`[1-9]\d?(?:,\d{2})+,\d{3}`;

/** Reads numbers like "1.234,50", by the marks between their thousands and before their decimals. */
export function numberReader(thousands: '.' | ',', decimals: '.' | ','): ReadNumber {
  const grouped = String.raw`[1-9]\d{0,2}(?:[${thousands}]\d{3})+`;
  const whole = ['\\d+', grouped, ...(thousands === ',' ? [INDIAN] : [])].join('|');
  const written = new RegExp(String.raw`^([-+]?)(${whole})(?:[${decimals}](\d+))?$`);
  return (text) => {
    const [, sign = '', whole, fraction = ''] = written.exec(text) ?? [];
    return whole ? Number(`${sign}${whole.replaceAll(thousands, '')}.${fraction}`) : undefined;
  };
}

/** "1,200" alone may also be one and a fifth. Nearly everybody who writes it means a thousand. */
export const inThousands = numberReader(',', '.');
export const inDecimals = numberReader('.', ',');

const WAYS = [inThousands, inDecimals];

/**
 * The number in "1,200.00", "1.200,00" or "7,5", where the marks can only be read in one way, or
 * undefined. "1,200" may be a thousand or one and a fifth.
 */
export function readGroupedNumber(text: string): number | undefined {
  const written = text.trim();
  if (!/[.,]/.test(written)) return undefined;
  const [number, other] = WAYS.map((read) => read(written)).filter((read) => read !== undefined);
  return other === undefined ? number : undefined;
}

/** Codes such as "SEK", signs such as "€" and "R$", and what else countries write. "R12" is a room. */
const CURRENCY = String.raw`(?:[A-Z]{0,2}\p{Sc}|${Intl.supportedValuesOf('currency').join('|')}|kr\.?|zł|Kč|Ft|lei|лв\.?|Rs\.?|Rp\.?|RM|K[Ss]h|S/|R(?=\s|\d.*[.,])|ر\.س\.?|د\.إ\.?|ج\.م\.?|ریال)`;
const DIGITS = String.raw`[-+]?(?:\d[\d.,]*|[1-9]\d{0,2}(?:[\s'’]\d{3})+(?:[.,]\d+)?)`;
const AMOUNT = new RegExp(
  String.raw`^([-+]?)(?:${CURRENCY}\s*|%)?(${DIGITS})(?:\s*(?:${CURRENCY}|%))?$`,
  'u',
);

/** "+48 512 345 678" */
const PHONE = /^\s*\+(?:\s?\d){9,}\s*$/;

/** The number in "$1,200.00", "-€ 5", "1 200,50 kr" or "12.5%", as sheets write them, or undefined. */
export function readAmount(text: string): number | undefined {
  if (PHONE.test(text)) return undefined;
  const [, sign = '', digits = ''] = AMOUNT.exec(withPlainMinus(inLatin(text).trim())) ?? [];
  const written = sign + digits.replace(/[\s'’]/g, '');
  if (!digits || /^[-+]{2}/.test(written)) return undefined;
  const number = Number(written);
  return Number.isNaN(number) ? (readGroupedNumber(written) ?? inThousands(written)) : number;
}

/** Ledgers write what is below zero as "(300)", "$(300)" or "300.00-", and some countries as "−300". */
const withPlainMinus = (text: string): string =>
  text
    .replace('\u2212', '-')
    .replace(/^([^\d()]{0,5})\(([^()]+)\)([^\d()]{0,5})$/, '-$1$2$3')
    .replace(/^([^-]*[.,]\d+)-$/, '-$1');

/** Arabic and Persian have digits and marks of their own, and signs that say which way to read. */
export const inLatin = (text: string): string =>
  // Most texts have none of them.
  !/[\u0600-\u06ff\u200e\u200f]/.test(text)
    ? text
    : text
        .replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16))
        .replaceAll('٬', ',')
        .replaceAll('٫', '.')
        .replaceAll('٪', '%')
        .replace(/[\u061c\u200e\u200f]/g, '');
