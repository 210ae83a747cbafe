import { startOf } from '#shared/text/start-of';

/** The name of a document, made from its title in any script. */
export const documentName = (title: string): string =>
  startOf(
    title
      .normalize('NFC')
      .toLowerCase()
      .replace(/[^\p{L}\p{M}\p{N}]+/gu, '-')
      .replace(/^-|-$/g, ''),
    60,
  ) || 'document';

/** An id, made from a name. */
export function slugify(text: string, maxLength = 60, fallback = 'document'): string {
  const slug = text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  return slug.slice(0, maxLength) || fallback;
}
