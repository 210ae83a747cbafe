const MAX_LENGTH = 60;

/** A name for a file or an address, made from a title. */
export function slugify(text: string): string {
  const slug = text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  return slug.slice(0, MAX_LENGTH) || 'document';
}
