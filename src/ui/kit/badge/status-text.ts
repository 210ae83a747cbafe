const ABBREVIATIONS = /\b(?:ai|http|mcp|pdf|qr|rag|sql|url)\b/g;

/** A status, or a type of step, as a sentence begins: "GENERATING_TASKS" is "Generating tasks". */
export function statusText(status: string): string {
  const text = status
    .replaceAll('_', ' ')
    .toLowerCase()
    .replace(ABBREVIATIONS, (name) => name.toUpperCase());
  return `${text.charAt(0).toUpperCase()}${text.slice(1)}`;
}
