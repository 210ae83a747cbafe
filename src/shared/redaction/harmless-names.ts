const HARMLESS =
  /secretar(?:y|ies|iat)|passengers?|passed|passing|compass|licen[cs]e[ _-]?plates?/gi;

/** The name of a field without the words that only resemble secrets, for patterns that look for those. */
export const withoutHarmlessWords = (name: string): string => name.replace(HARMLESS, '');
