/** Written into every layout that is stored. */
export const ENTERPRISE_FORM_SCHEMA_VERSION = 2;

export const FORM_LIMITS = {
  /** Fields at the top of a form. */
  fields: 500,
  rules: 250,
  /** Conditions of a group, with those of its inner groups. */
  conditionsPerRule: 100,
  /** Levels of fields inside fields. */
  nestingDepth: 3,
  /** Rows of a repeating field. */
  arrayItems: 100,
} as const;
