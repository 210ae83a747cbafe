/*
 * Builds the texts that ask a model to clarify, generate or change a form. The generation prompt
 * shows one large example as JSON and then gives rules that refer back to it, so example and rules
 * have to change together. Types, widths and calculation operations are read from the shared form
 * definitions, while most other choices are written out by hand. Nothing is sent or checked here.
 */
import { APP_FIELD_WIDTHS } from '#shared/forms/field';
import { APP_FIELD_TYPES } from '#shared/forms/field-types';
import { calculationSchema } from '#shared/forms/layout';

import {
  clarifyPrompt,
  json,
  MONEY_RULE,
  numbered,
  prompt,
  refinePrompt,
  section,
} from './prompt-parts';

/**
 * Spread into the single field of `FORM`, which adds the properties for rows and validation.
 * Unlike the prompt for apps, this one offers the full list of field types, without a filter.
 * `section` and `page` repeat the ids "secDetails" and "pageDetails" of the layout below, so
 * rename them in both places.
 */
const FIELD = {
  id: 'field-name',
  key: 'fieldName',
  label: 'Field name',
  type: APP_FIELD_TYPES.join('|'),
  required: true,
  width: APP_FIELD_WIDTHS.join('|'),
  placeholder: 'An example of what to enter',
  helpText: 'What the value is for',
  options: ['First choice', 'Second choice'],
  section: 'secDetails',
  page: 'pageDetails',
};

/**
 * Shows optional parts of a form together, so that the model sees how they refer to each other by
 * id. The rule is the pattern for a field that belongs to one case: it hides `field-reason` while
 * `field-name` is not "Other". With "First choice" the condition holds and the field is hidden;
 * with "Other" it fails and the field shows. Strings with "|" list alternatives, of which an
 * answer takes one.
 */
const FORM = {
  name: 'Form name',
  description: 'What the form is for',
  fields: [
    {
      ...FIELD,
      itemFields: [{ id: 'item-name', key: 'itemName', label: 'Item name', type: 'text' }],
      minItems: 1,
      maxItems: 20,
      initialItems: 1,
      allowReorder: true,
      allowDuplicate: true,
      validation: [
        {
          id: 'validation-1',
          type: 'min-length',
          value: 3,
          message: 'Enter at least 3 characters.',
          enabled: true,
        },
      ],
    },
  ],
  layout: {
    schemaVersion: 2,
    mode: 'default|stepper',
    orientation: 'horizontal|vertical',
    accentColor: '#16a34a or null',
    sections: [
      {
        id: 'secDetails',
        title: 'Details',
        description: '',
        page: 'pageDetails',
        collapsible: false,
        appearance: 'plain|card|notice',
      },
    ],
    pages: [{ id: 'pageDetails', title: 'Details', description: '', review: false }],
    rules: [
      {
        id: 'rule-1',
        name: 'Ask for a reason only for "Other"',
        enabled: true,
        when: {
          operator: 'and|or',
          conditions: [
            { id: 'condition-1', fieldId: 'field-name', operator: 'not-equals', value: 'Other' },
          ],
        },
        actions: [{ id: 'action-1', type: 'hide', target: 'field', targetId: 'field-reason' }],
      },
    ],
    calculations: [
      {
        id: 'calculation-1',
        name: 'Total',
        targetFieldId: 'field-total',
        operation: calculationSchema.shape.operation.options.join('|'),
        sourceFieldIds: ['field-price', 'field-amount'],
        precision: 2,
      },
    ],
    spacing: 'compact|comfortable|spacious',
    labelPlacement: 'top|left',
    showProgress: true,
    allowDraft: false,
  },
};

/**
 * Takes no surroundings, as a form has no steps that could use them. The example is an optional
 * text question, so its hint has to say how to write several values.
 */
export const FORM_CLARIFY_PROMPT = (request: string): string =>
  clarifyPrompt(
    {
      wanted: 'a parameter input form for the Orvane platform',
      topics: [
        'which fields are required',
        'the options of select menus',
        'whether the fields split into pages or steps',
      ],
      mayBeComplete: true,
      example: {
        id: 'options',
        label: 'Which options does the dropdown offer?',
        hint: 'Separate them with commas.',
        kind: 'text',
        required: false,
      },
    },
    request,
  );

/**
 * The shape has to stay ahead of the rules, because the one about hiding says "as above" and means
 * the example rule in `FORM`. `details` holds the formatted answers to earlier questions and is
 * empty by default.
 */
export const FORM_GEN_PROMPT = (request: string, details = ''): string =>
  prompt(
    'You design reusable parameter input forms for Orvane apps. Operators fill them in to capture inputs (text, lists, checkboxes, files) that are passed to automated software workflows.',
    section(
      'Form Schema Shape (schemaVersion 2)',
      `Return one valid JSON object without Markdown or comments. Optional properties may be left out.\n${json(FORM)}`,
    ),
    section(
      'Rules & Guidelines:',
      numbered([
        'Output only valid JSON.',
        'Field keys are camelCase.',
        'Use the type that fits the meaning of each field. Repeating or structured data is an array, editable-grid or group field with itemFields, which may have itemFields themselves.',
        'Every id is unique and stable. Every reference to a field, section, page, validation, rule, action or calculation names one that exists.',
        'Split long forms into pages, with a final review page when users confirm high-impact data. When there are pages, every ordinary field is on one of them.',
        'Nest conditions with AND/OR. Write few rules that are easy to understand, without cycles and without conflicting actions. Everything shows until a rule hides it: what belongs to one case is hidden under the opposite condition, as above.',
        'A field may have several validation objects, for itself, for comparisons with other fields and for conditions. Their messages say what to do.',
        'Calculations are structured data only. Never write executable code, expressions, HTML event handlers, URLs built from user values or unsafe object keys. They take number fields, and "age" takes a date: none counts the days between two dates or adds up the rows of a list.',
        MONEY_RULE,
        'Where it helps, a field has a "defaultValue". One that a calculation fills has "readOnly": true.',
        'Keep the form concise, accessible and professional. Nobody needs to know code to use it.',
      ]),
    ),
    section('Known details:', details),
    section('User request', request),
  );

/**
 * Ids and keys are kept for different reasons: conditions and calculations in the layout point to
 * field ids, while workflow templates read values by key, as in `{{ input.params.title }}`. A
 * changed label breaks neither. The hiding rule is spelled out with its operator here, since this
 * prompt does not include the `FORM` example.
 */
export const FORM_REFINE_PROMPT = (current: unknown, request: string): string =>
  refinePrompt(
    {
      noun: 'form',
      rules: [
        'Return the full updated form, not a patch.',
        'Keep the ids and keys of unchanged fields, so that apps and workflow bindings keep working.',
        'Field keys are camelCase and unique.',
        'Keep the features of schemaVersion 2, with stable section, page, rule and calculation ids and valid references.',
        'Conditions refer to stable field ids, never to labels or keys. There are no circular calculations and no conflicting unconditional actions.',
        'Everything shows until a rule hides it: what belongs to one case is hidden under the opposite condition ("not-equals" with "hide").',
        'Use structured calculation operations only, never executable code.',
        'Repeating data is an array, editable-grid or group field with itemFields, never a row of numbered fields.',
        'Labels, placeholders and help texts are professional.',
      ],
    },
    current,
    request,
  );
