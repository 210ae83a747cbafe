/**
 * Holds the JSON schemas of the fields that an action may carry, and picks from a given record the
 * values that fit them. The field names, the ActionFields type and the check in readActionFields
 * all derive from the one table, so a new field is added there.
 */
const TEXT = { type: 'string' } as const;
const FLAG = { type: 'boolean' } as const;
const LINE_NUMBER = { type: 'integer', minimum: 1 } as const;

/** What an action can carry beside its name, as JSON schemas. */
export const ACTION_FIELDS = {
  /** Why the model does this. */
  thought: TEXT,
  path: TEXT,
  line_start: LINE_NUMBER,
  line_end: LINE_NUMBER,
  new_path: TEXT,
  contents: TEXT,
  old_str: TEXT,
  new_str: TEXT,
  query: TEXT,
  command: TEXT,
  /** Starts a service that goes on, instead of waiting for the command's end. */
  background: FLAG,
  port: { type: 'integer', minimum: 1, maximum: 65_535 },
  url: TEXT,
  server: TEXT,
  tool_name: TEXT,
  tool_input: { type: 'object' },
  name: TEXT,
  arguments: TEXT,
  summary: TEXT,
  question: TEXT,
  options: { type: 'array', items: TEXT, maxItems: 6 },
  multi_select: FLAG,
} as const;

export type ActionFieldName = keyof typeof ACTION_FIELDS;

/**
 * A schema type that is new to ACTION_FIELDS needs an entry here, and then a check in FITS, or the
 * code does not compile.
 */
interface ValueOf {
  string: string;
  integer: number;
  boolean: boolean;
  object: Readonly<Record<string, unknown>>;
  array: readonly string[];
}

export type ActionFields = {
  readonly [Name in ActionFieldName]?: ValueOf[(typeof ACTION_FIELDS)[Name]['type']];
};

const FITS: { readonly [Type in keyof ValueOf]: (value: unknown) => boolean } = {
  string: (value) => typeof value === 'string',
  integer: (value) => Number.isFinite(value),
  boolean: (value) => typeof value === 'boolean',
  object: (value) => typeof value === 'object' && value !== null && !Array.isArray(value),
  array: (value) => Array.isArray(value) && value.every((item) => typeof item === 'string'),
};

/**
 * 1 and 65535 pass; 0, 65536, 80.5 and the string "80" do not.
 */
const isPort = (value: unknown): boolean =>
  Number.isInteger(value) && Number(value) > 0 && Number(value) <= ACTION_FIELDS.port.maximum;

/** The fields that have a value of their type. */
export function readActionFields(given: Readonly<Record<string, unknown>>): ActionFields {
  // Walks the known names, so unknown keys are left out. A value that does not fit drops its own
  // field without an error, and a missing one is undefined, which fits no type.
  const fields = Object.entries(ACTION_FIELDS).filter(([name, { type }]) =>
    name === 'port' ? isPort(given[name]) : FITS[type](given[name]),
  );
  return Object.fromEntries(fields.map(([name]) => [name, given[name]]));
}
