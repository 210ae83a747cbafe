/*
 * Fixed data for trying out the parts of the chat: a page, a Markdown text, an app with a form,
 * and categories for the context menu. The samples are plain constants, chosen to cover different
 * cases in each part. The app and the menu belong together through the id of the app.
 */
import type { AppFormField, AppDefinition } from '#shared/records/app';

import type { ContextMenuCategory } from '../context-menu/context-menu';

/**
 * A whole document with its own styles, a grid that adapts to the width, and a picture from
 * another host, so that a canvas has all of these to deal with.
 */
export const SAMPLE_PAGE = `<!doctype html><html><head><title>Branches at a glance</title><style>
body{margin:0;padding:2rem;font:15px/1.5 system-ui,sans-serif;color:#17324d;background:#f4f7fb}
h1{margin:0 0 1rem;font-size:1.4rem}
main{display:grid;grid-template-columns:repeat(auto-fit,minmax(9rem,1fr));gap:1rem}
section{padding:1rem;border-radius:10px;background:#fff;box-shadow:0 1px 4px #17324d22}
b{display:block;font-size:1.6rem}
</style></head><body><h1>Branches at a glance</h1><img src="https://pictures.test/logo.png" alt=""><main><section>North<b>412</b>orders</section><section>South<b>388</b>orders</section><section>Harbour<b>97</b>orders</section></main></body></html>`;

/**
 * Has a heading, bold text, a table, a code block, a list and a picture. The backticks are escaped
 * because they would end the template string.
 */
export const SAMPLE_TEXT = `# Release notes

The importer now reads **archives**, and tells what it left out.

| Kind | Before | Now |
| --- | --- | --- |
| Folders | yes | yes |
| Archives | no | yes |

\`\`\`sh
orders import march.zip --check
\`\`\`

- Files that are open elsewhere are skipped
- Names keep their accents

![The new dialog](https://pictures.test/dialog.png)`;

/**
 * The key doubles as the id, so it must be unique in a form. `more` is spread last and overrides
 * the defaults: “wishes” becomes required and full width, while “code” stays optional and half.
 */
const field = (
  key: string,
  label: string,
  type: AppFormField['type'],
  more: Partial<AppFormField> = {},
): AppFormField => ({ id: key, key, label, type, required: false, width: 'half', ...more });

/**
 * The form mixes four types of field, with required and optional ones. The id “offer” is also the
 * id of the item in the “app” category below; change both together.
 */
export const SAMPLE_APP: AppDefinition = {
  id: 'offer',
  name: 'Offer for a customer',
  description: 'Writes an offer from a few words, in the tone that the customer likes.',
  workflowId: 'offers',
  formId: null,
  templateId: null,
  enabled: true,
  category: null,
  formFields: [
    field('customer', 'Customer', 'text', { required: true }),
    field('tone', 'Tone', 'button-group', { options: ['Friendly', 'Formal', 'Short'] }),
    field('wishes', 'What they asked for', 'textarea', { required: true, width: 'full' }),
    field('code', 'Code for the price list', 'password'),
  ],
  template: { format: 'markdown', content: '' },
  formLayout: { mode: 'default', orientation: 'horizontal', sections: [] },
  previewMode: 'default',
  previewFormat: 'auto',
  createdAt: '2027-01-01T08:00:00.000Z',
  updatedAt: '2027-01-01T08:00:00.000Z',
};

/**
 * Covers three cases: a list longer than one page of the menu, a category with nothing but its
 * explanation, and one with a single item. The 60 documents cycle through three names while the
 * year counts down, so no label repeats: index 4 gives “Price list 2023”. A search for “price”
 * leaves 20 of them and the pinned entry.
 */
export const SAMPLE_CATEGORIES: readonly ContextMenuCategory[] = [
  {
    id: 'rag',
    label: 'Knowledge',
    icon: 'search',
    description: 'Search one document or a compatible indexed collection',
    searchPlaceholder: 'Search documents or embedding models…',
    items: [
      {
        id: 'all',
        label: 'Search all with nomic-embed-text',
        sublabel: '61 indexed documents · Local models',
        icon: 'search',
        featured: true,
        pinned: true,
      },
      ...Array.from({ length: 60 }, (_, index) => ({
        id: `${index}`,
        label: `${['Handbook', 'Price list', 'Terms of delivery'][index % 3]} ${2027 - index}`,
        sublabel: 'One document · nomic-embed-text',
        icon: 'book-open' as const,
      })),
    ],
  },
  {
    id: 'workflow',
    label: 'Workflow',
    icon: 'workflow',
    description: 'Run a multi-step automated task',
    emptyText: 'No workflows yet. Create one on the Workflows page.',
    items: [],
  },
  {
    id: 'app',
    label: 'App',
    icon: 'apps',
    description: 'Fill a form and run it here',
    items: [{ id: 'offer', label: 'Offer for a customer', sublabel: 'Sales', icon: 'apps' }],
  },
];
