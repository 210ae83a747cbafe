/*
 * Defines an app that converts a pasted document: a form with a catalog of conversions, and a
 * workflow whose template hands the form's values to convertDocument. The field keys are the names
 * that the template reads from input.params, so renaming source, conversion or rootName in the
 * form means renaming it there as well. The catalog is checked against DOCUMENT_CONVERSIONS
 * whenever the form is built, so an item without an implementation keeps the whole app from being
 * created.
 */
import { defaultCatalogConfig } from '#shared/forms/catalog/catalog-config';
import type { CatalogItem } from '#shared/forms/catalog/catalog-item';
import type { AppFormField, FormLayout } from '#shared/records/app';
import { DOCUMENT_CONVERSIONS } from '#shared/templates/text-tools/conversions';

import type { BuiltInApp } from '../built-in-app';
import { CONVERT_STUDIO } from '../built-in-ids';
import { documentWorkflow } from './document-workflow';
import { formField } from './form-field';
import { indentField } from './format-express';

/** Converts a pasted document as the chosen conversion says, or names the line to mend. */
export const convertStudioApp = (): BuiltInApp => ({
  id: CONVERT_STUDIO.id,
  formId: CONVERT_STUDIO.formId,
  name: 'Convert Studio',
  description:
    'Convert a pasted document between XML, JSON, HTML and SQL — or find out exactly which line stops it being valid. Runs locally, needs no Agent, and nothing is sent anywhere.',
  formDescription: 'Choose a conversion and paste the document to convert.',
  category: 'Developer Tools',
  previewMode: 'result',
  previewFormat: 'text',
  fields: convertStudioFormFields(),
  layout: convertStudioFormLayout(),
  workflow: documentWorkflow(
    CONVERT_STUDIO.workflowId,
    'Convert Studio',
    'Converts a pasted document between XML, JSON, HTML and SQL, or says exactly where it stops being valid.',
    'Convert the document',
    {
      template:
        '{{ convertDocument input.params.source input.params.conversion.id input.params.indent input.params.rootName }}',
      outputKey: 'converted',
      outputPath: 'converted.txt',
    },
  ),
});

/** An item's id is that of the conversion it stands for. */
const CONVERSION_ITEMS: readonly CatalogItem[] = [
  {
    id: 'xml-to-json',
    title: 'XML to JSON',
    category: 'Convert',
    description:
      'Elements become objects, attributes become "@name" keys, and text becomes "#text".',
    badge: 'Popular',
    popularity: 100,
    tags: ['xml', 'json'],
  },
  {
    id: 'json-to-xml',
    title: 'JSON to XML',
    category: 'Convert',
    description:
      'Objects become elements. "@name" keys become attributes; arrays repeat their element.',
    popularity: 90,
    tags: ['json', 'xml'],
  },
  {
    id: 'json-format',
    title: 'Format JSON',
    category: 'Format',
    description:
      'Indents a JSON document, or names the line and column where it stops being valid.',
    popularity: 80,
    tags: ['json'],
  },
  {
    id: 'json-minify',
    title: 'Minify JSON',
    category: 'Format',
    description: 'Strips every space and newline that JSON does not need. Still parses first.',
    popularity: 50,
    tags: ['json'],
  },
  {
    id: 'xml-format',
    title: 'Format XML',
    category: 'Format',
    description: 'Indents elements by depth and keeps text content where the document put it.',
    popularity: 60,
    tags: ['xml'],
  },
  {
    id: 'html-format',
    title: 'Format HTML',
    category: 'Format',
    description: 'Indents markup, leaving void elements and inline text alone.',
    popularity: 55,
    tags: ['html'],
  },
  {
    id: 'sql-format',
    title: 'Format SQL',
    category: 'Format',
    description:
      'Breaks clauses onto their own lines. String literals and comments are left untouched.',
    popularity: 45,
    tags: ['sql'],
  },
];

/** The items to choose from. An app that offers what it can't do isn't stored. */
export function convertStudioItems(items = CONVERSION_ITEMS): CatalogItem[] {
  // Ids are compared exactly, so a different case or spelling counts as missing. The parameter
  // lets a caller check a list other than the built-in one.
  const missing = items.map(({ id }) => id).filter((id) => !DOCUMENT_CONVERSIONS.includes(id));
  // All missing ids are collected before this throws, so one message names every item to mend. An
  // empty list passes and gives an empty catalog.
  if (missing.length > 0) {
    throw new Error(
      `Convert Studio offers conversions with no implementation: ${missing.join(', ')}.`,
    );
  }
  // Callers get copies, so setting a title on one leaves CONVERSION_ITEMS as it is. The copies are
  // shallow: their tags are still the same arrays.
  return items.map((item) => ({ ...item }));
}

/**
 * Building the fields also builds the catalog, so the check of the items throws from here. Fields
 * with the section "input" refer to the section of that id in the layout below.
 */
const convertStudioFormFields = (): AppFormField[] => [
  formField('field-conversion', 'conversion', 'Conversion', 'catalog', {
    required: true,
    helpText: 'Everything runs on this machine.',
    catalog: conversionCatalog(),
  }),
  formField('field-source', 'source', 'Paste your document', 'textarea', {
    required: true,
    section: 'input',
    rows: 16,
    placeholder: 'Paste the document to convert…',
    helpText: 'Left exactly as you pasted it — nothing is sent anywhere.',
  }),
  indentField(),
  formField('field-root', 'rootName', 'XML root element', 'text', {
    width: 'half',
    section: 'input',
    defaultValue: 'root',
    placeholder: 'root',
    helpText:
      'Names the outermost element when converting JSON to XML and the document has no single top-level key — an array, or an object with several.',
  }),
];

const conversionCatalog = (): AppFormField['catalog'] => {
  const catalog = defaultCatalogConfig();
  // The defaults are spread first, so what follows overrides them. The source is spread once more
  // by itself, because a plain object in its place would drop its other defaults; preview, in
  // contrast, is replaced as a whole. With seven items and six to a page, one item falls on a
  // second page unless the user picks twelve. The defaultItemId has to be the id of one of the
  // items.
  return {
    ...catalog,
    source: { ...catalog.source, type: 'inline', mode: 'client', items: convertStudioItems() },
    layout: 'list',
    columns: 2,
    pageSize: 6,
    pageSizeOptions: [6, 12],
    sortOptions: ['featured', 'popular', 'title-asc', 'title-desc'],
    defaultSort: 'popular',
    searchable: true,
    showCategories: true,
    showTags: false,
    defaultItemId: 'xml-to-json',
    selectLabel: 'Use this conversion',
    preview: { mode: 'none' },
  };
};

/**
 * The id of the one section is what the source and root name fields point to, so it can't be
 * renamed alone. The conversion field names no section.
 */
const convertStudioFormLayout = (): FormLayout => ({
  schemaVersion: 2,
  mode: 'workbench',
  orientation: 'vertical',
  submitLabel: 'Convert',
  spacing: 'comfortable',
  resultPanel: {
    title: 'Result',
    keepOpenOnRun: true,
    allowCopy: true,
    emptyMessage:
      'Choose a conversion, paste a document, and press Convert. The result appears here.',
  },
  sections: [
    {
      id: 'input',
      title: 'Document',
      description: 'If it will not parse, the result names the line and column to look at.',
      appearance: 'plain',
    },
  ],
});
