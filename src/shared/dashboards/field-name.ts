/** A field's name as people read it: "created_at" and "createdAt" are "Created At". */
export const humanizeFieldName = (name: string): string =>
  name
    .replaceAll('_', ' ')
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .replace(/\b\w/g, (letter) => letter.toUpperCase())
    .trim();
