/*
 * Builds example forms as plain data, once, when the module loads. One form is derived from the
 * list of field types, so a type added there gets a field here without an edit; the others are put
 * together from a few hand-written field lists. Those lists, the item fields and the base layout
 * are shared by reference between forms, so a form should be copied before it is changed. Fields
 * point to sections, and sections to pages, by plain strings that have to agree across the
 * constants.
 */
import { normalizeCatalogConfig } from '#shared/forms/catalog/catalog-config';
import type { AppFieldType } from '#shared/forms/field-types';
import { APP_FIELD_TYPES, isChoice, isContainer, isRepeating } from '#shared/forms/field-types';
import type { AppFormField, FormLayout } from '#shared/records/app';

/** A form for the page that shows the kit. */
export interface SampleForm {
  readonly name: string;
  readonly fields: readonly AppFormField[];
  readonly layout: FormLayout;
}

/**
 * The base that the other layouts spread first, so that what they add after it wins. Used as it
 * is, it has no sections.
 */
const LAYOUT: FormLayout = { mode: 'default', orientation: 'horizontal', sections: [] };

/**
 * The key serves as the id too, so keys must be unique within a form. `more` is spread last and
 * beats the defaults: `{ width: 'quarter' }` replaces 'half'.
 */
const field = (
  key: string,
  label: string,
  type: AppFieldType,
  more: Partial<AppFormField> = {},
): AppFormField => ({ id: key, key, label, type, required: false, width: 'half', ...more });

const ITEMS = [
  field('product', 'Product', 'select', { required: true, options: ['Chair', 'Desk', 'Lamp'] }),
  field('amount', 'Amount', 'number', { width: 'quarter', min: 1, defaultValue: 1 }),
  field('gift', 'Gift', 'checkbox', { width: 'quarter' }),
];

/**
 * Turns 'button-group' into 'Button group': hyphens become spaces, and the first letter alone is
 * raised.
 */
const nameOf = (type: string): string => {
  const words = type.replaceAll('-', ' ');
  return words.charAt(0).toUpperCase() + words.slice(1);
};

/**
 * Containers need the full row for their item fields; the types named here get it as well.
 */
const isWide = (type: AppFieldType): boolean =>
  isContainer(type) ||
  ['api', 'code', 'json', 'catalog', 'diagram', 'divider', 'notice'].includes(type);

/**
 * Spreading `false` adds nothing, so a type that fails a check simply lacks those settings. The
 * checks do not exclude each other: a type that is both a container and repeating gets the item
 * fields and the two initial rows.
 */
export const everyTypeForm: SampleForm = {
  name: 'Every type',
  fields: APP_FIELD_TYPES.map((type) =>
    field(type, nameOf(type), type, {
      width: isWide(type) ? 'full' : 'half',
      ...(isChoice(type) && { options: ['Small', 'Medium', 'Large', 'Extra large'] }),
      ...(isContainer(type) && { itemFields: ITEMS }),
      ...(isRepeating(type) && { initialItems: 2, allowReorder: true, allowDuplicate: true }),
      ...(type === 'notice' && { helpText: 'Orders after noon leave on the next day.' }),
      ...(type === 'code' && { rows: 6 }),
    }),
  ),
  layout: LAYOUT,
};

/**
 * The order counts, because other forms take slices from the front: the first two are name and
 * email, the first four add day and speed. A field put before them changes those forms too.
 */
const ORDER = [
  field('name', 'Your name', 'text', { required: true, section: 'you' }),
  field('email', 'E-mail', 'email', {
    required: true,
    section: 'you',
    helpText: 'We send the confirmation there.',
    validation: [{ id: 'email', type: 'email' }],
  }),
  field('day', 'Delivery day', 'date', { section: 'order', defaultSource: { type: 'today' } }),
  field('speed', 'Delivery', 'button-group', {
    section: 'order',
    options: ['Standard', 'Express'],
    defaultValue: 'Standard',
  }),
  field('items', 'Items', 'array', {
    width: 'full',
    section: 'items',
    itemFields: ITEMS,
    minItems: 1,
    allowReorder: true,
  }),
  field('note', 'Anything else?', 'textarea', { width: 'full', section: 'items' }),
];

/**
 * Each `page` must be the id of a page in the layout that uses these sections. 'who' holds two
 * sections, 'what' holds one.
 */
const SECTIONS = [
  { id: 'you', title: 'About you', description: 'Who the order is for.', page: 'who' },
  { id: 'order', title: 'Delivery', page: 'who', appearance: 'card' as const },
  { id: 'items', title: 'What you need', page: 'what', collapsible: true },
];

/**
 * The same sections for layouts that define no pages, where the page ids above would point to
 * nothing.
 */
const UNPAGED = SECTIONS.map((section) => ({ ...section, page: null }));

/**
 * Only the colour is filled in here. The double braces are no template syntax of TypeScript and
 * stay in the text; `name` and `email` in them are the keys of the first two order fields, so
 * renaming a field means changing this as well.
 */
const CARD = (color: string) =>
  `<body style="font-family:sans-serif;margin:0;display:grid;place-content:center;height:100vh;background:${color}"><h1>{{name}}</h1><p>{{#if email}}{{email}}{{else}}Your address{{/if}}</p></body>`;

/**
 * Everything but the title follows from the position: 'Sky' has index 1, so it is 'Quiet', costs
 * 10 and gets the second colour. A title added without a colour falls back to an empty one.
 */
const DESIGNS = ['Plain', 'Sky', 'Sand', 'Moss', 'Rose', 'Slate', 'Lemon'].map((title, index) => ({
  id: title.toLowerCase(),
  title,
  description: 'A card with your name, and how to reach you.',
  category: index % 2 ? 'Quiet' : 'Bright',
  price: index * 10,
  currency: 'SAR',
  body: CARD(
    ['#fff', '#dbeafe', '#fef3c7', '#dcfce7', '#ffe4e6', '#e2e8f0', '#fef9c3'][index] ?? '',
  ),
}));

/**
 * The default must equal an id made above, which is the title in lower case: 'Sky' gives 'sky'.
 */
const DESIGN = field('design', 'Design', 'catalog', {
  width: 'full',
  catalog: normalizeCatalogConfig({
    source: { type: 'inline', items: DESIGNS },
    defaultItemId: 'sky',
  }),
});

const FLOW = `sequenceDiagram
  Customer->>Shop: Order
  Shop->>Warehouse: Is it there?
  Warehouse-->>Shop: Yes
  Shop-->>Customer: Tomorrow`;

/**
 * The table shows all rows, while the order in the widgets form takes the first two, Chair and
 * Desk.
 */
const STOCK = [
  { product: 'Chair', stock: 12, price: 49.5 },
  { product: 'Desk', stock: 3, price: 180 },
  { product: 'Lamp', stock: 120, price: 25 },
  { product: 'Shelf', stock: 0, price: 75 },
  { product: 'Rug', stock: 8, price: 95 },
  { product: 'Sofa', stock: 1, price: 640 },
];

/**
 * The lookup names its fields by key: the address has a place for `city`, and the binding targets
 * `country`, so both keys must match fields in this list.
 */
const RICH = [
  field('city', 'City', 'text-with-button', {
    placeholder: 'Bergen',
    helpText: 'Finds where the city lies.',
    httpAction: {
      buttonLabel: 'Look up',
      method: 'GET',
      url: 'https://api.example.com/cities/{{city}}',
      responseBindings: [{ path: '$.country', targetKey: 'country' }],
    },
  }),
  field('country', 'Country', 'text'),
  field('flow', 'Flow', 'diagram', { width: 'full', defaultValue: FLOW }),
  field('apis', 'APIs', 'api', {
    width: 'full',
    defaultValue: [
      { name: 'order-service', apis: [{ apiName: 'Place an order', method: 'POST' }] },
    ],
  }),
];

/**
 * Values of the JSON fields are given as text, hence the stringify calls. The expression at the
 * end reads its own field by key: 12 * 1.15 is 13.8, which the currency format writes with two
 * decimals after the symbol.
 */
const WIDGETS = [
  field('stock', 'Stock', 'json', {
    defaultValue: JSON.stringify(STOCK),
    widgetConfig: { type: 'table-preview', title: 'What is there', description: 'As a table.' },
  }),
  field('order', 'Order', 'json', {
    defaultValue: JSON.stringify({ id: 17, items: STOCK.slice(0, 2), paid: true, note: null }),
    widgetConfig: { type: 'json-viewer' },
  }),
  field('visits', 'Goal', 'number', {
    widgetConfig: {
      type: 'kpi-sparkline',
      metricLabel: 'Visits today',
      currentValue: 12840,
      unit: 'visits',
      historyPoints: [80, 95, 90, 120, 110, 150, 142],
    },
  }),
  field('status', 'Status', 'select', {
    options: ['COMPLETED', 'PAUSED', 'FAILED'],
    defaultValue: 'FAILED',
    widgetConfig: { type: 'badge-status', title: 'Now' },
  }),
  field('amount', 'Amount', 'number', {
    defaultValue: 12,
    widgetConfig: {
      type: 'custom-eval',
      title: 'With tax',
      expression: 'values.amount * 1.15',
      format: 'currency',
      currencySymbol: 'SAR',
    },
  }),
];

export const sampleForms: readonly SampleForm[] = [
  { name: 'Sections', fields: ORDER, layout: { ...LAYOUT, sections: UNPAGED } },
  {
    name: 'Steps',
    fields: ORDER,
    layout: {
      ...LAYOUT,
      submitLabel: 'Send order',
      sections: SECTIONS,
      pages: [
        { id: 'who', title: 'You', description: 'Who gets it, and when' },
        { id: 'what', title: 'Items', description: 'What you would like to have' },
        { id: 'check', title: 'Check', review: true },
      ],
    },
  },
  {
    name: 'Catalog',
    fields: [...ORDER.slice(0, 2), DESIGN],
    layout: { ...LAYOUT, sections: UNPAGED },
  },
  { name: 'Lookups, diagrams, APIs', fields: RICH, layout: LAYOUT },
  { name: 'Widgets', fields: WIDGETS, layout: LAYOUT },
  {
    name: 'Workbench',
    fields: [DESIGN, ...ORDER.slice(0, 4)],
    layout: { ...LAYOUT, mode: 'workbench', sections: UNPAGED },
  },
  {
    name: 'Beside its result',
    fields: ORDER,
    layout: { ...LAYOUT, mode: 'split', sections: UNPAGED },
  },
];
