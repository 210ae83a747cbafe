/*
 * Names the field types and widths for people and turns them into options for select lists. One
 * table of groups is the source: it is flattened once into a map for looking up a label, and once
 * into options that carry the name of their group. Members of rows and groups get a shorter list,
 * filtered from the same options, in which the type a member already has stays even if it would
 * otherwise be left out, such as 'file'.
 */
import type { AppFieldType } from '#shared/forms/field-types';
import { APP_FIELD_TYPES } from '#shared/forms/field-types';
import { APP_FIELD_WIDTHS } from '#shared/forms/field';
import type { SelectOption } from '../../../../kit/select/select-option';

/** The types as people look for them. */
const GROUPS: Readonly<Record<string, Partial<Record<AppFieldType, string>>>> = {
  Text: {
    text: 'Short text',
    textarea: 'Long text',
    email: 'Email',
    tel: 'Phone number',
    url: 'Web address',
    password: 'Password',
    pin: 'PIN',
    name: 'Full name',
    address: 'Postal address',
    tags: 'Tags',
  },
  Choice: {
    select: 'Dropdown',
    'searchable-select': 'Dropdown with search',
    autocomplete: 'Text with suggestions',
    radio: 'Radio buttons',
    'button-group': 'Buttons',
    'checkbox-group': 'Checkboxes',
    multiselect: 'Several from a list',
    checkbox: 'Checkbox',
    toggle: 'Switch',
    catalog: 'Catalog picker',
  },
  Number: {
    number: 'Number',
    decimal: 'Decimal number',
    currency: 'Amount of money',
    percentage: 'Percentage',
    range: 'Slider',
    rating: 'Rating',
    year: 'Year',
  },
  'Date and time': {
    date: 'Date',
    time: 'Time',
    'datetime-local': 'Date and time',
    'date-range': 'Period of days',
    'time-range': 'Period of time',
    month: 'Month',
    week: 'Week',
  },
  'Lists and groups': {
    array: 'Repeating entries',
    'editable-grid': 'Table to fill in',
    group: 'Group of fields',
    'key-value': 'Names and values',
  },
  'Files and more': {
    file: 'File',
    image: 'Image',
    signature: 'Signature',
    color: 'Color',
    code: 'Code',
    json: 'JSON',
    diagram: 'Diagram',
    api: 'API endpoints',
    'text-with-button': 'Text with a button',
    hidden: 'Hidden value',
  },
  'Between the fields': {
    heading: 'Heading',
    paragraph: 'Paragraph',
    notice: 'Notice',
    divider: 'Line',
    spacer: 'Space',
  },
};

/**
 * Flattened over the groups, so a type listed in two of them would take the label of the later
 * one.
 */
const labels = new Map(
  Object.values(GROUPS).flatMap((group) => Object.entries(group) as [AppFieldType, string][]),
);

/**
 * The table is partial, so a type can be missing from it without a compile error. It then shows
 * under its own name instead of an empty label.
 */
export const fieldTypeLabel = (type: AppFieldType): string => labels.get(type) ?? type;

/**
 * Groups and types keep the order in which the table lists them, and that is the order of the
 * options. A type missing from the table is not offered at all.
 */
export const FIELD_TYPE_OPTIONS: readonly SelectOption<AppFieldType>[] = Object.entries(
  GROUPS,
).flatMap(([group, types]) =>
  (Object.keys(types) as AppFieldType[]).map((type) => ({
    value: type,
    label: fieldTypeLabel(type),
    group,
  })),
);

/** What has no control of its own inside rows and groups. */
const NOT_IN_ROWS = new Set<AppFieldType>([
  ...APP_FIELD_TYPES.filter((type) => Object.hasOwn(GROUPS['Between the fields'] ?? {}, type)),
  'api',
  'button-group',
  'catalog',
  'diagram',
  'file',
  'hidden',
  'image',
  'json',
  'signature',
  'text-with-button',
]);
/** A type that is not offered stays with the field that has it. */
export const memberTypeOptions = (current?: AppFieldType): readonly SelectOption<AppFieldType>[] =>
  FIELD_TYPE_OPTIONS.filter(({ value }) => value === current || !NOT_IN_ROWS.has(value));

/**
 * Keyed by the entries of APP_FIELD_WIDTHS, since WIDTH_OPTIONS looks up a label here for each of
 * them.
 */
const WIDTHS: Readonly<Record<(typeof APP_FIELD_WIDTHS)[number], string>> = {
  full: 'Full width',
  'three-quarters': 'Three quarters',
  'two-thirds': 'Two thirds',
  half: 'Half',
  third: 'One third',
  quarter: 'One quarter',
  fifth: 'One fifth',
};
/**
 * A field without a width counts as full, so undefined gives 'Full width'.
 */
export const humanWidth = (width: keyof typeof WIDTHS | undefined): string =>
  WIDTHS[width ?? 'full'];
export const WIDTH_OPTIONS = APP_FIELD_WIDTHS.map((width) => ({
  value: width,
  label: WIDTHS[width],
}));
