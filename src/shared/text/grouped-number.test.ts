/*
 * Checks both readers of written numbers. readGroupedNumber refuses what can be read in two ways,
 * such as "1,200", while readAmount takes that for a thousand and also knows currencies, percent
 * signs and ledger notation.
 */
import { expect, it } from 'vitest';

import { readAmount, readGroupedNumber } from './grouped-number';

// "1200" gives undefined because it has no mark to read, not because it is in doubt.
it.each([
  ['1,200.00', 1200],
  ['-1.234.567,5', -1234567.5],
  ['1,234,567', 1234567],
  ['7,5', 7.5],
  ['0,125', 0.125],
  ['1,200', undefined],
  ['1.200', undefined],
  ['1200', undefined],
  ['1,20.00', undefined],
  ['1,50,000', 150000],
  ['12,34,567.5', 1234567.5],
  ['1,2,345', undefined],
])('"%s" is %s', (text, number) => expect(readGroupedNumber(text)).toBe(number));

// A leading zero, as in "030 123 456", rules out groups of thousands. "+48 512 345 678" has the
// nine or more digits of a phone number, while "+1 200 000" has seven and stays an amount.
it.each([
  ['$1,200.00', 1200],
  ['-€ 5', -5],
  ['€-1.200,50', -1200.5],
  ['1 200,50 €', 1200.5],
  ['1\u202f234\u202f567', 1234567],
  ['12.5%', 12.5],
  ['R$ 1.200,50', 1200.5],
  ["CHF 1'200.50", 1200.5],
  ['950 kr', 950],
  ['ر.س.\u200f 1,200.50', 1200.5],
  ['١٬٢٠٠٫٥', 1200.5],
  ['۱۲', 12],
  ['(1,234.50)', -1234.5],
  ['$ (300)', -300],
  ['(300,00 €)', -300],
  ['1.234,56-', -1234.56],
  ['\u2212300 kr', -300],
  ['12 (300)', undefined],
  ['2020-', undefined],
  ['ABC 123', undefined],
  ['R12', undefined],
  ['7,5', 7.5],
  ['1,200', 1200],
  ['030 123 456', undefined],
  ['+48 512 345 678', undefined],
  ['+4915112345678', undefined],
  ['+1 200 000', 1200000],
  ['5 items', undefined],
  ['--5', undefined],
  ['$', undefined],
])('the amount "%s" is %s', (text, number) => expect(readAmount(text)).toBe(number));

const COUNTRIES =
  'de-AT:EUR de-CH:CHF fr-CA:CAD es-CL:CLP es-PE:PEN pt-BR:BRL nl-NL:EUR da-DK:DKK sv-SE:SEK pl-PL:PLN cs-CZ:CZK hu-HU:HUF ro-RO:RON bg-BG:BGN uk-UA:UAH tr-TR:TRY he-IL:ILS ar-EG:EGP ar-SA:SAR ar-AE:AED fa-IR:IRR hi-IN:INR ur-PK:PKR id-ID:IDR ms-MY:MYR th-TH:THB vi-VN:VND ja-JP:JPY en-US:USD en-ZA:ZAR en-KE:KES';

it.each(COUNTRIES.split(' '))('reads the amounts of %s', (country) => {
  const [locale, currency] = country.split(':');
  const money = { style: 'currency', currency } as const;
  const ways: Intl.NumberFormatOptions[] = [
    money,
    { ...money, currencyDisplay: 'code' },
    { ...money, currencySign: 'accounting' },
    { style: 'percent' },
  ];
  for (const way of ways) {
    // Some currencies, such as JPY, and percentages show no decimals by default, which would round
    // 1234567.5 before it is read.
    const format = new Intl.NumberFormat(locale, { ...way, minimumFractionDigits: 2 });
    const texts = [1234567.5, -12.25].map((number) => format.format(number));
    // The percent style multiplies by 100, and readAmount leaves out the sign without dividing:
    // -12.25 is written as -1,225 percent and read as -1225.
    const numbers = way.style === 'percent' ? [123456750, -1225] : [1234567.5, -12.25];
    expect(texts.map(readAmount), texts.join()).toEqual(numbers);
  }
});
