/**
 * Made-up answers for looking at the templates page in three states: full, as a table, and empty.
 * A row holds name, format, collection and content, and rows are repeated with a number after the
 * name until the list is long enough. They differ on purpose in what may upset a layout: a very
 * long name, no collection, no content, and "Letters" beside "letters". Everything follows from
 * the index and a fixed date, so the page gets the same data each time.
 */
const TEMPLATES = [
  [
    'Invoice',
    'pdf',
    'Letters',
    '# Invoice {{ input.params.number }}\n\nTo {{ input.params.customerName }}\n\n{{#each items}}\n{{ name }}  {{ amount }}  {{ price }}\n{{/each}}\n\nTotal: {{ total }}\n\nPlease pay within 30 days. Thank you for your order.',
  ],
  [
    'Weekly report',
    'markdown',
    'Reports',
    '# Week {{ week }}\n\n## What went well\n{{ good }}\n\n## What did not\n{{ bad }}\n\n## Next\n{{ next }}',
  ],
  [
    'Welcome letter',
    'html',
    'letters',
    '<style>h1{color:red}</style><h1>Welcome, {{ input.params.name }}!</h1><p>We are glad that you are here. Your first day is {{ day }}.</p><p>Bring your papers, and good shoes.</p>',
  ],
  [
    'Order export',
    'csv',
    '',
    'order,customer,total\n{{#each orders}}{{ id }},{{ customer }},{{ total }}\n{{/each}}',
  ],
  [
    'Offer for the whole of next year with all discounts and their conditions',
    'docx',
    'Sales',
    'Dear {{ name }},\n\nthank you for your interest. We offer you:\n\n{{ offer }}',
  ],
  [
    'Answer of the API',
    'json',
    '',
    '{\n  "id": "{{ task.id }}",\n  "status": "{{ task.status }}"\n}',
  ],
  ['Quarter in ten slides', 'pptx', 'Reports', ''],
  ['Price list', 'xlsx', 'Sales', 'Product,Price\n{{ product }},{{ price }}'],
];
/**
 * Encoded, because a bare # in the colours would end the data URL and start a fragment.
 */
const PICTURE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 160"><rect width="320" height="160" fill="#dbeafe"/><circle cx="240" cy="60" r="70" fill="#60a5fa"/><text x="24" y="90" font-family="sans-serif" font-size="30" fill="#1e3a8a">Offer</text></svg>')}`;

/**
 * The remainders spread the cases. Index 12 is the long-named offer with " 12" after it, enabled
 * (12 % 7 is 5), with a description (12 % 3 is 0) and a picture (12 % 8 is 4). As there are eight
 * rows, the picture always falls on that offer. Index 3 is the first disabled one. Each template
 * is 40,000 seconds older than the one before, a little over 11 hours, so the order by date is
 * that of the index.
 */
const template = (index) => {
  const [name, format, collection, content] = TEMPLATES[index % TEMPLATES.length];
  return {
    id: `T${index}`,
    name: name + (index < TEMPLATES.length ? '' : ` ${index}`),
    description:
      index % 3 === 2
        ? ''
        : `What ${name.toLowerCase()} looks like, for every customer and in every language.`,
    enabled: index % 7 !== 3,
    template: { format, content },
    presentation: { collection, ...(index % 8 === 4 && { thumbnail: PICTURE }) },
    updatedAt: new Date(Date.UTC(2027, 2, 5) - index * 40_000_000).toISOString(),
  };
};
/**
 * Both answers must build the same ids, or usage wouldn't find its template. Counts and names are
 * cut from the same remainder, so they agree: index 5 has two apps and one workflow, index 6 has
 * none of either. A length of 0 empties both.
 */
const list = (length) => ({
  'apps:templates:list': () => Array.from({ length }, (_, index) => template(index)),
  'apps:templates:usage': () =>
    Array.from({ length }, (_, index) => ({
      templateId: `T${index}`,
      appCount: index % 3,
      workflowCount: index % 2,
      appNames: ['Invoice from an order', 'Onboarding'].slice(0, index % 3),
      workflowNames: ['Nightly export'].slice(0, index % 2),
    })),
});
/**
 * Far more than the eight rows above, so that long lists are seen too.
 */
const full = list(1000);

export const address = '/apps/templates';

/**
 * `answers` maps channels to functions, and `act` is what is done on the page before it is looked
 * at. The table is reached by its button, so it needs the same full list as the first look.
 */
export const looks = {
  content: { answers: full },
  table: { answers: full, act: (page) => page.getByRole('button', { name: 'Table' }).click() },
  empty: { answers: list(0) },
};
