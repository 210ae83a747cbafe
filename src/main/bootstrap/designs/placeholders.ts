/** Placeholders of designs. The form fills them in, and escapes what people have entered. */

/** There only while one of the values is. */
export const given = (keys: string, markup: string): string => `{{#if ${keys}}}${markup}{{/if}}`;

export const value = (key: string): string => `{{ ${key} }}`;

export const accent = `color:${value('accentColor')}`;

/** A link as mail programs and browsers show it alike. */
export const link = (href: string, text: string, style: string): string =>
  `<a href="${href}" style="${style};text-decoration:none">${text}</a>`;
