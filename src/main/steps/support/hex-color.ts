/*
 * Keeps a trimmed colour that matches HEX_COLOR, else returns the fallback unchecked.
 */
import { plainText } from '#shared/workflow/json-value';
import { HEX_COLOR } from '#shared/workflow/step-inputs';

export function normaliseHexColor(value: unknown, fallback: string): string {
  const color = plainText(value).trim();
  return HEX_COLOR.test(color) ? color : fallback;
}
