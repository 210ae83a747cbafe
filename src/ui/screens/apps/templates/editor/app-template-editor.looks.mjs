/**
 * Sets up named states of the template editor: each look has the answers that the bridge channels
 * give, and some also have a step to perform on the page. The answers() function builds them
 * around one template, T1, whose content follows from the format. The address opens that same
 * template, so the id in both places has to agree.
 */
const OFFER = `# Offer {{ input.params.invoiceNumber }}

**{{ input.params.companyName }}**
To {{ input.params.customerName }}

Thank you for your interest in our furniture. We are glad to offer you the following.

| Position | Qty | Price |
|---|---|---|
| Desk, oak, 160 × 80 cm | 12 | 4,200.00 |
| Chair with armrests | 12 | 2,900.00 |

> 💡 **Important Note:** Prices hold for 30 days.

**Total: {{ input.params.totalAmount }}**

---
**Authorized Signature:** ______________________
**Date:** {{ today }}
`;
/**
 * The offer followed by 150 numbered sections, "Condition 1" to "Condition 150", which makes a
 * text far longer than one screen.
 */
const LONG =
  OFFER +
  Array.from(
    { length: 150 },
    (_, i) =>
      `\n## Condition ${i + 1}\n\nDelivery takes place within {{ input.params.weeks }} weeks, free of charge, to the address named above.\n`,
  ).join('');

/**
 * Has no markdown entry, since answers() takes LONG for that format. The JSON becomes valid only
 * once amount and files are filled in, as they stand without quotes. The script in the HTML would
 * replace the whole page with "ran", so it shows at once whether scripts are run.
 */
const CONTENTS = {
  pdf: OFFER,
  json: '{\n  "customer": "{{ input.params.customerName }}",\n  "amount": {{ input.params.amount }},\n  "files": {{ toJSON input.params.files }}\n}',
  csv: `Field,Value,Note\n${Array.from({ length: 300 }, (_, i) => `Position ${i + 1},{{ input.params.amount }},as agreed`).join('\n')}`,
  pptx: `# {{ input.params.document.title }}\n\n- CR: {{ input.params.cr.number }}\n- Amount: {{ input.params.amount }}\n\n---\n\n## What we offer\n\n- Desks\n- Chairs\n- Lamps\n\n---\n\n## Next steps\n- Sign\n`,
  html: '<style>h1{color:#b91c1c}</style><h1>Welcome, {{ input.params.customerName }}!</h1><script>document.body.textContent="ran"</script><p>Your first day is near.</p>',
};

/**
 * Without a presentation the template has none at all, which shows the editor with its optional
 * fields empty. A lock of null means that no publisher has locked it.
 */
const answers = (format, presentation, lock = null) => ({
  'apps:templates:list': () => [
    {
      id: 'T1',
      name: 'Offer for office furniture',
      description: 'What every customer gets after the first call',
      enabled: true,
      template: { format, content: format === 'markdown' ? LONG : CONTENTS[format] },
      presentation,
      createdAt: '2027-01-01T08:00:00.000Z',
      updatedAt: '2027-01-01T08:00:00.000Z',
    },
  ],
  'apps:forms:list': () => [
    { id: 'F1', name: 'Offer', fields: [{ key: 'customerName' }, { key: 'positions' }] },
  ],
  'marketplace:sourceLockInfo': () => lock,
});

export const address = '/apps/templates/T1/edit';

const SHOWN = { collection: 'Letters', category: 'Sales', tags: ['offer', 'sales'] };

export const looks = {
  pdf: { answers: answers('pdf') },
  long: { answers: answers('markdown', SHOWN) },
  json: { answers: answers('json') },
  table: { answers: answers('csv') },
  slides: { answers: answers('pptx') },
  html: { answers: answers('html') },
  locked: { answers: answers('pdf', SHOWN, { locked: true, itemId: 'M1' }) },
  ai: {
    answers: answers('pdf'),
    // Opens the AI panel, a state that answers alone cannot bring about.
    act: (page) => page.getByRole('button', { name: 'AI Generate' }).click(),
  },
  bindings: {
    answers: answers('pdf'),
    act: (page) => page.getByRole('button', { name: 'All Variables' }).click(),
  },
};
