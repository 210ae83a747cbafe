/** One value of a run that a template can read. */
export interface VariableItem {
  /** The path without braces, such as "results.userId". */
  readonly token: string;
  readonly label: string;
  /** One line that explains it. */
  readonly hint?: string;
}

export interface VariableGroup {
  /** Names the group, and tells groups apart. */
  readonly label: string;
  readonly items: readonly VariableItem[];
}

/** What a template says to read the value: "{{ results.userId }}". */
export const referenceTo = (token: string): string => `{{ ${token} }}`;

/** "results.userId" again, for fields that name a variable without braces. */
export const tokenOf = (reference: string): string =>
  reference.replace(/^\{\{\s*|\s*\}\}$/g, '').trim();

/** Adds a picked variable after what a field holds, one blank apart. */
export const appendReference = (text: string, reference: string): string =>
  text && !/\s$/.test(text) ? `${text} ${reference}` : text + reference;

export const variableItem = (token: string, hint?: string): VariableItem => ({
  token,
  label: token,
  ...(hint !== undefined && { hint }),
});
