/**
 * The marks inside a line of Markdown, in the order in which they are read. None reaches past the
 * next mark of its kind, so that any text is read in time. What opens has no blank behind it, and what
 * closes none before it: "2 * 3 * 4" is no emphasis.
 */
export const INLINE_MARKS = {
  bold: /\*\*(?!\s)([^*]+)(?<!\s)\*\*/g,
  italic: /\*(?!\s)([^*]+)(?<!\s)\*/g,
  code: /`([^`]+)`/g,
  link: /\[([^[\]]+)\]\((?!\))([^[()]*(?:\([^[()]*\)[^[()]*)*)\)/g,
} as const;
