/** The name of the copy of an app, a form or a template. */
export const copyName = (name: string): string => `${name.trim() || 'Untitled'} Copy`;
