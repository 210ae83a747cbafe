/**
 * The marks inside a line of Markdown, in the order in which they are read. None reaches past the
 * next mark of its kind, so that any text is read in time.
 */
export const INLINE_MARKS = {
  bold: /\*\*([^*]+)\*\*/g,
  italic: /\*([^*]+)\*/g,
  code: /`([^`]+)`/g,
  link: /\[([^[\]]+)\]\(([^[)]+)\)/g,
} as const;
