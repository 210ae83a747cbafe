/*
 * Assembles the built-in app that turns a form into an e-mail signature in signature.html. The app
 * value gathers a workflow, the form fields, a layout and the catalogue of signature designs. The
 * form's keys are the names that the placeholders in the signature bodies use, and the picker's
 * key tells the workflow which field holds the chosen design. Each function returns new objects
 * and keeps no state, so they can be called in any order.
 */
import { ENTERPRISE_FORM_SCHEMA_VERSION } from '#shared/forms/limits';
import type { AppFormField, FormLayout } from '#shared/records/app';

import { formField } from '../apps/form-field';
import type { BuiltInApp } from '../built-in-app';
import { SIGNATURE_STUDIO } from '../built-in-ids';
import { designField, designWorkflow } from './design-app';
import { emailSignatureTemplates } from './email-signatures';

/**
 * Shared by the app's catalogue entry and the design picker, which must name the same collection
 * for the picker to refer to these designs.
 */
const SIGNATURE_COLLECTION = 'Email signature designs';

/** Makes e-mail signatures that look in a mail program as they do here. */
export const signatureStudioApp = (): BuiltInApp => ({
  id: SIGNATURE_STUDIO.id,
  name: 'Signature Studio',
  description:
    'Choose from eight email signature designs, fill in your details, and get HTML you can paste straight into Outlook, Gmail or Apple Mail. Every design is table-based with inline styles, which is what those clients actually render. No Agent required.',
  category: 'Productivity',
  previewMode: 'result',
  previewFormat: 'html',
  workflow: signatureStudioWorkflow(),
  formId: SIGNATURE_STUDIO.formId,
  formDescription: 'Pick an email signature design, then fill in your details.',
  fields: signatureStudioFormFields(),
  layout: signatureStudioFormLayout(),
  designs: {
    name: SIGNATURE_COLLECTION,
    idPrefix: SIGNATURE_STUDIO.designs,
    items: emailSignatureTemplates(),
  },
});

/**
 * `field` repeats the key of the design picker, 'signature', and the two must change together. The
 * advice reads {{ fullName }} from the form, a field that is required, so its sentence has a name
 * to show.
 */
export const signatureStudioWorkflow = () =>
  designWorkflow({
    id: SIGNATURE_STUDIO.workflowId,
    name: 'Signature Studio',
    description: 'Writes the selected, filled-in email signature to signature.html.',
    step: {
      name: 'Render signature',
      description: 'Writes the chosen signature, already filled in, to signature.html.',
    },
    field: 'signature',
    outputKey: 'signatureHtml',
    outputPath: 'signature.html',
    advice:
      'The signature of **{{ fullName }}** is ready. Press **Copy** above the signature itself, and paste it where your mail program keeps signatures. The button under this answer copies only these words.',
  });

/**
 * `type` is taken out of the options because formField wants it as an argument of its own; without
 * one, it is 'text'. The remaining options are spread after the defaults and so win over them:
 * logoUrl passes type 'url' and section 'media', and ends up with width 'half' in 'media' instead
 * of 'details'.
 */
const text = (
  key: string,
  label: string,
  width: AppFormField['width'],
  { type = 'text', ...options }: Partial<AppFormField> = {},
): AppFormField =>
  formField(`field-${key}`, key, label, type, { width, section: 'details', ...options });

/**
 * Each key has to match a placeholder in the signature bodies, and several serve only some
 * designs: logoUrl appears in 'executive-card', photoUrl in 'photo-left', linkedin and github in
 * 'technical-mono', mobile in 'classic-column' and 'modern-split'. Removing a field thus affects
 * the designs that name it, while a new one shows nowhere until a body uses it. Only fullName is
 * marked as required among the fields made with `text`, which is why the bodies put conditions
 * around the other details. The default design id must end in an existing design's id.
 */
export const signatureStudioFormFields = (): AppFormField[] => [
  designField({
    key: 'signature',
    label: 'Signature design',
    helpText: 'Built for Outlook, Gmail and Apple Mail.',
    collection: SIGNATURE_COLLECTION,
    columns: 4,
    sortOptions: ['featured', 'popular', 'title-asc', 'title-desc'],
    defaultItemId: `${SIGNATURE_STUDIO.designs}-classic-column`,
    preview: { mode: 'html', title: 'Your signature', height: 300 },
  }),
  text('fullName', 'Full name', 'half', { required: true, placeholder: 'Sara Example' }),
  text('jobTitle', 'Job title', 'half', { placeholder: 'Head of Engineering' }),
  text('company', 'Company', 'half', { placeholder: 'Orvane' }),
  text('department', 'Department', 'half', { placeholder: 'Platform' }),
  text('email', 'Email', 'third', { type: 'email', placeholder: 'sara@example.com' }),
  text('phone', 'Phone', 'third', { type: 'tel', placeholder: '+966 11 234 5678' }),
  text('mobile', 'Mobile', 'third', { type: 'tel', placeholder: '+966 50 123 4567' }),
  text('website', 'Website', 'half', { type: 'url', placeholder: 'https://www.example.com' }),
  text('addressLine', 'Address line', 'half', { placeholder: '1 Sample Street, Riyadh' }),
  text('linkedin', 'LinkedIn URL', 'third', {
    type: 'url',
    placeholder: 'https://www.linkedin.com/in/…',
  }),
  text('github', 'GitHub URL', 'third', { type: 'url', placeholder: 'https://github.com/…' }),
  text('accentColor', 'Accent colour', 'third', {
    type: 'color',
    defaultValue: '#2563eb',
    helpText: 'Used for links and rules in every design.',
  }),
  text('logoUrl', 'Company logo URL', 'half', {
    type: 'url',
    section: 'media',
    placeholder: 'https://www.example.com/logo.png',
    helpText: 'Must be a public URL — mail clients cannot show a file from your computer.',
  }),
  text('photoUrl', 'Portrait photo URL', 'half', {
    type: 'url',
    section: 'media',
    placeholder: 'https://www.example.com/sara.jpg',
    helpText: 'Used by the designs that show a photo. Square images look best.',
  }),
  text('disclaimer', 'Confidentiality notice', 'full', {
    type: 'textarea',
    rows: 3,
    section: 'media',
    placeholder: 'This message and any attachments are confidential…',
    helpText: 'Left out of the signature entirely when blank.',
  }),
];

/**
 * 'details' is the section that `text` assigns by default, and 'media' is the one that logo, photo
 * and notice ask for; both ids have to stay in step with the fields. The second section starts
 * folded, so a required field placed there would be out of sight at first.
 */
export const signatureStudioFormLayout = (): FormLayout => ({
  schemaVersion: ENTERPRISE_FORM_SCHEMA_VERSION,
  mode: 'workbench',
  orientation: 'vertical',
  submitLabel: 'Generate signature',
  spacing: 'comfortable',
  resultPanel: { title: 'Signature' },
  sections: [
    {
      id: 'details',
      title: 'Your details',
      description:
        'Anything left blank is dropped from the signature rather than left as an empty line.',
      appearance: 'card',
    },
    {
      id: 'media',
      title: 'Logo, photo and legal text',
      description: 'Optional. Only the designs that use them will show them.',
      appearance: 'card',
      collapsible: true,
      collapsedByDefault: true,
    },
  ],
});
