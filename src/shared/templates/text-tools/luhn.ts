/** The checksum of card and account numbers. Blanks and dashes do not count. */

export function luhnValidate(text: string): string {
  const digits = text.replace(/[\s-]/g, '');
  if (!/^\d{2,}$/.test(digits)) {
    return 'Invalid input: enter only digits (spaces and dashes are ignored).';
  }
  return luhnSum(digits) % 10 === 0
    ? 'Valid — passes the Luhn checksum.'
    : 'Invalid — fails the Luhn checksum.';
}

/** The digits with their check digit behind them. */
export function luhnCheckDigit(text: string): string {
  const digits = text.replace(/[\s-]/g, '');
  if (!/^\d+$/.test(digits)) {
    throw new Error('Enter only digits (spaces and dashes are ignored).');
  }
  return `${digits}${(10 - (luhnSum(`${digits}0`) % 10)) % 10}`;
}

/** Every second digit from the right counts double, as the sum of its own digits. */
function luhnSum(digits: string): number {
  return Array.from(digits, Number)
    .reverse()
    .reduce((sum, digit, index) => {
      const value = index % 2 === 1 ? digit * 2 : digit;
      return sum + (value > 9 ? value - 9 : value);
    }, 0);
}
