/** What the parts of the application do with the fields of a type. */
interface FieldTypeFacts {
  /**
   * "choice" needs options, "container" has fields of its own, "files" travel as attachments of the
   * run, and "display" has no value. The user sees "hidden" only when a rule shows it.
   */
  readonly family:
    'input' | 'number' | 'time' | 'choice' | 'container' | 'files' | 'hidden' | 'display';
  /** What the field holds before anybody fills it in. "record" has a member for each inner field. */
  readonly first: 'text' | 'minimum' | 'off' | 'color' | 'list' | 'record' | 'rows';
  /** How a value from outside becomes the one that the control edits; "unchanged" takes any. */
  readonly read: 'text' | 'texts' | 'switch' | 'json' | 'unchanged';
  /** How the value leaves with a run. */
  readonly submit: 'value' | 'choices' | 'json' | 'diagram' | 'file-names' | 'nothing';
  /** How the value is shown where nobody edits it. A run keeps "dots" as its secret. */
  readonly show: 'value' | 'dots' | 'nothing';
}

type Facts = Readonly<FieldTypeFacts>;

const TEXT: Facts = {
  family: 'input',
  first: 'text',
  read: 'text',
  submit: 'value',
  show: 'value',
};
const SECRET: Facts = { ...TEXT, show: 'dots' };
const SWITCH: Facts = { ...TEXT, first: 'off', read: 'switch' };
const NUMBER: Facts = { ...TEXT, family: 'number' };
const TIME: Facts = { ...TEXT, family: 'time' };
const PERIOD: Facts = { ...TEXT, read: 'unchanged' };
const RECORD: Facts = { ...TEXT, first: 'record', read: 'unchanged' };
const LIST: Facts = { ...TEXT, first: 'list', read: 'texts' };
const CHOICE: Facts = { ...TEXT, family: 'choice' };
const CHOICES: Facts = { ...LIST, family: 'choice' };
const ROWS: Facts = { ...TEXT, family: 'container', first: 'rows', read: 'unchanged' };
const FILES: Facts = { ...TEXT, family: 'files', read: 'unchanged', submit: 'file-names' };
const DISPLAY: Facts = { ...TEXT, family: 'display', submit: 'nothing', show: 'nothing' };

const FACTS = {
  text: TEXT,
  email: TEXT,
  password: SECRET,
  tel: TEXT,
  url: TEXT,
  textarea: TEXT,
  code: TEXT,
  number: NUMBER,
  decimal: NUMBER,
  currency: NUMBER,
  percentage: NUMBER,
  range: { ...NUMBER, first: 'minimum' },
  rating: NUMBER,
  date: TIME,
  time: TIME,
  'datetime-local': TIME,
  'date-range': PERIOD,
  'time-range': PERIOD,
  month: TIME,
  week: TIME,
  year: NUMBER,
  color: { ...TEXT, first: 'color' },
  checkbox: SWITCH,
  toggle: SWITCH,
  radio: CHOICE,
  'checkbox-group': CHOICES,
  'button-group': CHOICE,
  select: CHOICE,
  'searchable-select': CHOICE,
  multiselect: { ...CHOICES, submit: 'choices' },
  autocomplete: CHOICE,
  name: RECORD,
  address: RECORD,
  'key-value': RECORD,
  tags: LIST,
  pin: SECRET,
  'text-with-button': TEXT,
  array: ROWS,
  'editable-grid': ROWS,
  group: { ...RECORD, family: 'container' },
  api: { ...LIST, read: 'unchanged' },
  catalog: { ...TEXT, read: 'unchanged' },
  diagram: { ...TEXT, read: 'unchanged', submit: 'diagram' },
  json: { ...TEXT, read: 'json', submit: 'json' },
  file: FILES,
  image: FILES,
  signature: TEXT,
  hidden: { ...TEXT, family: 'hidden' },
  heading: DISPLAY,
  paragraph: DISPLAY,
  notice: DISPLAY,
  divider: DISPLAY,
  spacer: DISPLAY,
} as const satisfies Readonly<Record<string, Facts>>;

export type AppFieldType = keyof typeof FACTS;

export const APP_FIELD_TYPES = Object.keys(FACTS) as AppFieldType[];

/** Types of other versions count as a text. */
export const fieldTypeFacts = (type: string): Facts =>
  Object.hasOwn(FACTS, type) ? FACTS[type as AppFieldType] : TEXT;

export const isChoice = (type: string): boolean => fieldTypeFacts(type).family === 'choice';

/** Whether the values of the type are lists or records of inner fields. */
export const isContainer = (type: string): boolean => fieldTypeFacts(type).family === 'container';

export const isRepeating = (type: string): boolean => fieldTypeFacts(type).first === 'rows';

/** Whether the user gives the field a value. */
export const isInput = (type: string): boolean =>
  !['display', 'hidden'].includes(fieldTypeFacts(type).family);
