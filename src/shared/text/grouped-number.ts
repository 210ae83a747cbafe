const GROUPED =
  /^-?(?:\d{1,3}(?:,\d{3})+\.\d+|\d{1,3}(?:\.\d{3})+,\d+|\d{1,3}(?:,\d{3}){2,}|\d{1,3}(?:\.\d{3}){2,})$/;

/**
 * The number in "1,200.00" or "1.200,00", where the marks can only be read in one way, or undefined.
 * "1,200" may be a thousand or one and a fifth.
 */
export function readGroupedNumber(text: string): number | undefined {
  const written = text.trim();
  if (!GROUPED.test(written)) return undefined;
  const marks = written.replace(/[^.,]/g, '');
  const last = marks.at(-1) ?? '';
  // Of equal marks none is the decimal one.
  const decimal = marks.includes(last) && marks.indexOf(last) === marks.length - 1 ? last : '';
  return Number(
    [...written]
      .map((character) => (character === decimal ? '.' : /[.,]/.test(character) ? '' : character))
      .join(''),
  );
}
