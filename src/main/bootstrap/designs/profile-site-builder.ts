/*
 * Assembles the built-in app that turns one filled-in form into a single index.html. The app value
 * joins four parts, each built afresh by a function call: the workflow, the form fields, the form
 * layout and the design catalogue. They hold together only through matching strings: the design
 * picker's key is the workflow's field, section names on fields are ids in the layout, and field
 * keys are the names that page placeholders use. Renaming one side means renaming the other,
 * because these strings are not tied together by a shared constant here.
 */
import { ENTERPRISE_FORM_SCHEMA_VERSION } from '#shared/forms/limits';
import type { AppFormField, FormLayout } from '#shared/records/app';

import { formField } from '../apps/form-field';
import type { BuiltInApp } from '../built-in-app';
import { PROFILE_SITE } from '../built-in-ids';
import { designField, designWorkflow } from './design-app';
import { profileSiteTemplates } from './profile-sites';

/**
 * The app publishes its designs under this name and the design picker asks for its collection by
 * the same name, so both read it from here and cannot drift apart.
 */
const PROFILE_COLLECTION = 'Profile site designs';

/** Makes a page about a person: one file that opens anywhere. */
export const profileSiteBuilderApp = (): BuiltInApp => ({
  id: PROFILE_SITE.id,
  name: 'Profile Site Builder',
  description:
    'Choose a one-page profile design, fill in your details, and get a finished index.html you can open, print to PDF or host anywhere. One self-contained file, no build step, no Agent required.',
  category: 'Productivity',
  previewMode: 'result',
  previewFormat: 'html',
  workflow: profileSiteWorkflow(),
  formId: PROFILE_SITE.formId,
  formName: 'Profile Site Form',
  formDescription: 'Pick a one-page profile design, then fill in your details.',
  fields: profileSiteFormFields(),
  layout: profileSiteFormLayout(),
  designs: {
    name: PROFILE_COLLECTION,
    idPrefix: PROFILE_SITE.designs,
    items: profileSiteTemplates(),
  },
});

/**
 * The value of `field` has to equal the key of the design picker in the form, here 'profile'. The
 * advice text contains a {{ fullName }} placeholder, so it depends on that form key as well. The
 * file name stands in outputPath and again in the descriptions and the advice; change them
 * together.
 */
export const profileSiteWorkflow = () =>
  designWorkflow({
    id: PROFILE_SITE.workflowId,
    name: 'Profile Site Builder',
    description: 'Writes the selected, filled-in profile site to index.html.',
    step: {
      name: 'Render profile site',
      description: 'Writes the chosen design, already filled in, to index.html.',
    },
    field: 'profile',
    outputKey: 'profileHtml',
    outputPath: 'index.html',
    advice:
      'The page of **{{ fullName }}** is ready: `index.html`, among the files of this run. Open it in any browser, print it to PDF, or put it on any web server.',
  });

/**
 * Derives the id from the key, so 'email' gets the id 'field-email'. `extra` is spread last, which
 * means that a width or section given there wins over the positional one. The section is a plain
 * string, and a misspelt one is not caught by the compiler.
 */
const field = (
  key: string,
  label: string,
  type: AppFormField['type'],
  width: AppFormField['width'],
  section: string,
  extra: Partial<AppFormField> = {},
): AppFormField => formField(`field-${key}`, key, label, type, { width, section, ...extra });

/**
 * Widths are chosen so that neighbours fill a row: two halves for name and headline, three thirds
 * for email, phone and website. Moving a field therefore changes the rows around it. The default
 * design id ends in 'editorial', the id of an entry in the list of page designs, and has to follow
 * if that entry is renamed. Project rows start at 0 and stop at 12; their inner fields are written
 * out in full because they carry their own 'proj-' ids and belong to no section.
 */
export const profileSiteFormFields = (): AppFormField[] => [
  designField({
    key: 'profile',
    label: 'Site design',
    helpText: 'One self-contained HTML file.',
    collection: PROFILE_COLLECTION,
    columns: 3,
    sortOptions: ['featured', 'popular', 'title-asc'],
    defaultItemId: `${PROFILE_SITE.designs}-editorial`,
    preview: { mode: 'html', title: 'Your page', height: 420 },
  }),
  field('fullName', 'Full name', 'text', 'half', 'identity', {
    required: true,
    placeholder: 'Sara Example',
  }),
  field('headline', 'Headline', 'text', 'half', 'identity', {
    placeholder: 'Staff Engineer · Distributed systems',
  }),
  field('location', 'Location', 'text', 'half', 'identity', {
    placeholder: 'Riyadh, Saudi Arabia',
  }),
  field('accentColor', 'Accent colour', 'color', 'half', 'identity', { defaultValue: '#2563eb' }),
  field('about', 'About you', 'textarea', 'full', 'identity', {
    rows: 5,
    placeholder: 'Two or three sentences on what you do and what you are looking for.',
    helpText: 'Line breaks are kept. The section disappears entirely when this is blank.',
  }),
  field('skills', 'Skills', 'tags', 'full', 'identity', {
    helpText: 'Each one becomes its own chip on the page.',
  }),
  field('email', 'Email', 'email', 'third', 'contact', { placeholder: 'sara@example.com' }),
  field('phone', 'Phone', 'tel', 'third', 'contact', { placeholder: '+966 50 123 4567' }),
  field('website', 'Website', 'url', 'third', 'contact', {
    placeholder: 'https://www.example.com',
  }),
  field('linkedin', 'LinkedIn URL', 'url', 'half', 'contact', {
    placeholder: 'https://www.linkedin.com/in/…',
  }),
  field('github', 'GitHub URL', 'url', 'half', 'contact', {
    placeholder: 'https://github.com/…',
  }),
  field('avatarUrl', 'Portrait photo URL', 'url', 'full', 'contact', {
    placeholder: 'https://www.example.com/sara.jpg',
    helpText: 'A public URL — the finished page is a single file with nothing else beside it.',
  }),
  field('projects', 'Selected work', 'array', 'full', 'work', {
    helpText: 'Each row becomes an entry on the page. Leave it empty to drop the section.',
    minItems: 0,
    maxItems: 12,
    // An empty row would be a section without anything in it.
    initialItems: 0,
    allowReorder: true,
    itemFields: [
      {
        id: 'proj-name',
        key: 'name',
        label: 'Name',
        type: 'text',
        width: 'third',
        required: true,
        placeholder: 'Ledger API',
      },
      {
        id: 'proj-summary',
        key: 'summary',
        label: 'One-line summary',
        type: 'text',
        width: 'third',
        required: false,
        placeholder: 'Event-sourced payments ledger',
      },
      {
        id: 'proj-url',
        key: 'url',
        label: 'Link',
        type: 'url',
        width: 'third',
        required: false,
        placeholder: 'https://…',
      },
    ],
  }),
];

/**
 * The ids 'identity', 'contact' and 'work' are the ones that the fields name as their section, so
 * they can be retitled freely but not renamed alone. The last section can be folded away, yet
 * starts open.
 */
export const profileSiteFormLayout = (): FormLayout => ({
  schemaVersion: ENTERPRISE_FORM_SCHEMA_VERSION,
  mode: 'workbench',
  orientation: 'vertical',
  submitLabel: 'Generate site',
  spacing: 'comfortable',
  sections: [
    { id: 'identity', title: 'About you', appearance: 'card' },
    { id: 'contact', title: 'Contact and links', appearance: 'card' },
    {
      id: 'work',
      title: 'Selected work',
      description:
        'Optional. Sections with nothing in them are left off the page rather than left empty.',
      appearance: 'card',
      collapsible: true,
      collapsedByDefault: false,
    },
  ],
});
