// What the trial model answers when it is asked to write or change a form, a template or an app. Its
// forms and changes are as bare as those of small models. An app "with mistakes" reads what is not
// there, until the model is asked to mend it.

const json = (value: unknown) => JSON.stringify(value, null, 2);

/**
 * OFFER loops over `line_items` and reads `description`, `quantity` and `unitPrice` of each item,
 * so these keys have to change together with the template.
 */
const POSITIONS = {
  id: 'positions',
  key: 'line_items',
  label: 'Positions',
  type: 'array',
  required: true,
  minItems: 1,
  initialItems: 2,
  itemFields: [
    { id: 'what', key: 'description', label: 'Description', type: 'text', required: true },
    { id: 'many', key: 'quantity', label: 'Quantity', type: 'number', width: 'half' },
    { id: 'price', key: 'unitPrice', label: 'Unit price', type: 'currency', width: 'half' },
  ],
};

/**
 * The template reads `customer_name` and `remarks` from here, and the notification of the app also
 * names the customer.
 */
const FORM = {
  name: 'Offer',
  description: 'Who wants what',
  fields: [
    { key: 'customer_name', label: 'Customer', type: 'text', required: true, width: 'half' },
    { key: 'validUntil', label: 'Valid until', type: 'date', width: 'half' },
    POSITIONS,
    { key: 'remarks', label: 'Remarks', type: 'textarea', rows: 3 },
  ],
};

/**
 * The row after {{else}} stands in for an empty list, and the remarks get a paragraph only if
 * there are some.
 */
const OFFER = `<h1>Offer for {{ input.params.customer_name }}</h1>
<table>
  <tr><th>Description</th><th>Quantity</th><th>Unit price</th></tr>
  {{#each input.params.line_items}}
  <tr><td>{{ this.description }}</td><td>{{ this.quantity }}</td><td>{{ this.unitPrice }}</td></tr>
  {{else}}
  <tr><td colspan="3">No positions</td></tr>
  {{/each}}
</table>
{{#if input.params.remarks}}<p>{{ input.params.remarks }}</p>{{/if}}`;

const APP = {
  app: {
    name: 'Offer from positions',
    description: 'Makes an offer of a list of positions.',
    previewMode: 'result',
    previewFormat: 'html',
  },
  form: FORM,
  workflow: {
    name: 'Write an offer',
    steps: [
      {
        type: 'TEMPLATE_RENDER',
        name: 'Write the offer',
        inputs: { format: 'html', outputKey: 'offer', outputPath: 'result.html', template: OFFER },
      },
      {
        type: 'NOTIFICATION',
        name: 'Say that it is done',
        inputs: {
          channels: ['desktop'],
          message: 'The offer for {{ input.params.customer_name }} is ready.',
        },
      },
    ],
  },
};

/**
 * FORM has no field with this key, so the placeholder points to nothing.
 */
const MISTAKE = '{{ input.params.salesperson }}';

/**
 * Works on the finished JSON, where the message then ends in "is ready, {{
 * input.params.salesperson }}." The mending rule below cuts out the comma, the space and the
 * placeholder, which gives "is ready." again. The placeholder holds nothing that JSON escapes, so
 * it reads the same in the text.
 */
const withMistakes = json(APP).replace('is ready.', `is ready, ${MISTAKE}.`);

interface WrittenForm {
  readonly fields: readonly {
    readonly key: string;
    readonly label: string;
    readonly type: string;
  }[];
}

/** Adds a field with the words of the request, and writes no more of the others than it must. */
function changeForm(form: string, request: string): string {
  // Of the known fields only key, label and type survive; `required`, `width` or `itemFields` are
  // missing from the answer. Each gets an empty `options`, whatever its type.
  const { fields }: WrittenForm = JSON.parse(form);
  const known = fields.map(({ key, label, type }) => ({ key, label, type, options: [] }));
  // The first line of the request, cut to 60 characters, becomes the label, while the key is the
  // same for every request.
  const label = request.trim().split('\n', 1)[0]!.slice(0, 60);
  return json({ name: 'Form', fields: [...known, { key: 'new_field', label, type: 'text' }] });
}

/**
 * The request becomes the last line of the content; the name and the other properties of the
 * template stay.
 */
function changeTemplate(template: string, request: string): string {
  const { name, template: written } = JSON.parse(template);
  const content = `${written.content}\n${request.trim()}`;
  return json({ name, template: { ...written, content } });
}

/**
 * The shared end of three patterns, kept as source text to be put behind each heading. The first
 * group ends at the first line that starts with a closing brace, which in indented JSON is the end
 * of the whole object. The second is the request between its two headings.
 */
const UPDATE = /\n([^]+?\n\})\n[^]*# Requested update\n([^]*?)\n\n# Requirements/.source;

/**
 * The rule for "with mistakes" comes before the general one for apps, which matches the same
 * prompts. The general one puts a sentence before its JSON, so the reader has to find where the
 * JSON starts.
 */
export const APP_DRAFTING_RULES: readonly (readonly [
  lastMessage: RegExp,
  answer: (parts: readonly string[]) => string,
])[] = [
  [/^You design reusable parameter input forms/, () => json(FORM)],
  [
    /^You design reusable output templates/,
    () => json({ name: 'Offer', template: { format: 'html', content: OFFER } }),
  ],
  [/^You generate complete[^]*# User request\n[^]*with mistakes/i, () => withMistakes],
  [/^You generate complete, production-ready "App"/, () => `Here it is:\n${json(APP)}`],
  [
    /^The bundle below was generated[^]*# BUNDLE TO CORRECT\n([^]*)/,
    ([bundle = '']) => bundle.replaceAll(`, ${MISTAKE}`, ''),
  ],
  [
    new RegExp(`^# Current form JSON${UPDATE}`),
    ([form = '', request = '']) => changeForm(form, request),
  ],
  [
    new RegExp(`^# Current template JSON${UPDATE}`),
    ([template = '', request = '']) => changeTemplate(template, request),
  ],
  [
    new RegExp(`^# Current app JSON${UPDATE}`),
    ([, request = '']) => json({ name: request.trim().slice(0, 60), previewMode: 'result' }),
  ],
];
