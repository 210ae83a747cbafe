/** A name for a file or an address, made from a title. */
export function slugify(text: string, maxLength = 60, fallback = 'document'): string {
  const slug = text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  return slug.slice(0, maxLength) || fallback;
}
