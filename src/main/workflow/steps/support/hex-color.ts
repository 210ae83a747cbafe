import { plainText } from '#shared/workflow/json-value';

/** The colour when it is written as "#abc" or "#aabbcc", else the fallback. */
export function normaliseHexColor(value: unknown, fallback: string): string {
  const color = plainText(value).trim();
  return /^#(?:[0-9a-f]{3}){1,2}$/i.test(color) ? color : fallback;
}
