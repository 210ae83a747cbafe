/*
 * Describes, for forms, templates and apps, what differs when a model drafts them: the prompts,
 * the schema of the answer, and the functions that read it. Each record follows the same three
 * stages. Clarify only builds a request; generate and refine also turn the raw JSON answer into a
 * typed value, refine with the current record at hand. The records hold no state and ask no model
 * themselves, so the code that runs a draft must call these functions in order.
 */
import type { GeneratedAppBundle } from '#shared/apps/generated-app';
import type { AppFormDefinition, AppTemplateDefinition } from '#shared/records/app';

import type { DraftWait } from '../../workflows/drafting/draft-request';
import {
  APP_BUNDLE_JSON_SCHEMA,
  APP_SETTINGS_JSON_SCHEMA,
  FORM_DEFINITION_JSON_SCHEMA,
  TEMPLATE_DEFINITION_JSON_SCHEMA,
} from './answer-schemas';
import type { AskModel } from './ask-model';
import { APP_CLARIFY_PROMPT, APP_GEN_PROMPT, APP_REFINE_PROMPT } from './prompts/app-prompts';
import { FORM_CLARIFY_PROMPT, FORM_GEN_PROMPT, FORM_REFINE_PROMPT } from './prompts/form-prompts';
import {
  TEMPLATE_CLARIFY_PROMPT,
  TEMPLATE_GEN_PROMPT,
  TEMPLATE_REFINE_PROMPT,
} from './prompts/template-prompts';
import { type AppInEditor, readAppBundle, readAppSettings } from './read-app';
import { type FormInEditor, readForm } from './read-form';
import { readTemplate, type TemplateInEditor } from './read-template';
import { repairGeneratedApp } from './repair-app';
import { shownApp, shownForm, shownTemplate } from './shown-records';

/** All in which the drafts of one kind of record differ from those of the others. */
export interface DraftKind<Made, Current, Changed> {
  /** What to say when the user described nothing. */
  readonly nothingWanted: string;
  /** Its steps can use what else the user has, such as databases. */
  readonly hasSteps?: boolean;
  /**
   * Clarify has no schema or reader here, unlike the other two stages, because its answer is a
   * list of questions whatever the kind of record.
   */
  readonly clarify: {
    readonly system: string;
    request(prompt: string, surroundings: string): string;
  };
  readonly generate: {
    readonly system: string;
    readonly schema: object;
    request(prompt: string, details: string, surroundings: string): string;
    /**
     * The prompt comes second, so a reader whose second parameter means something else must be
     * wrapped rather than passed directly.
     */
    read(answer: unknown, prompt: string): Made;
    /** A last look at the draft, with the model at hand. */
    finish?(ask: AskModel, prompt: string, made: Made, wait: DraftWait): Promise<Made>;
  };
  /**
   * Changed is a type apart from Made, because a refinement may return less than a first draft
   * does: for apps, settings instead of a whole bundle.
   */
  readonly refine: {
    readonly nothingWanted: string;
    readonly system: string;
    readonly schema: object;
    request(current: Current, prompt: string): string;
    read(answer: unknown, current: Current): Changed;
    /** What the audit log says of the change. */
    audit?(changed: Changed): { readonly action: string; readonly newValue: object };
  };
}

const FORM_BUILDER = 'You are Orvane, which builds form configurations in JSON format.';
const TEMPLATE_BUILDER = 'You are Orvane, which builds template configurations in JSON format.';

export const FORM_DRAFTS: DraftKind<AppFormDefinition, FormInEditor, AppFormDefinition> = {
  nothingWanted: 'Describe the form you want to generate.',
  clarify: { system: FORM_BUILDER, request: FORM_CLARIFY_PROMPT },
  generate: {
    system: FORM_BUILDER,
    schema: FORM_DEFINITION_JSON_SCHEMA,
    request: FORM_GEN_PROMPT,
    // The wrapper drops the prompt. Passed directly, readForm would take the prompt for the
    // current form, which is its second parameter.
    read: (answer) => readForm(answer).form,
  },
  refine: {
    nothingWanted: 'Describe what you want to update in this form.',
    system:
      'You are Orvane, an expert form designer. Update the supplied Orvane form JSON according to the user request. Return ONLY the complete updated form JSON. Preserve existing field ids, keys and section ids, unless a field or section is being removed or the user explicitly asks to rename it.',
    schema: FORM_DEFINITION_JSON_SCHEMA,
    // The model gets the form as shownForm renders it, not the record itself, so preset secrets
    // stay out of the request.
    request: (current, prompt) => FORM_REFINE_PROMPT(shownForm(current), prompt),
    // The current form is needed to fill in what the answer leaves out, such as the secrets that
    // the model was not shown.
    read: (answer, current) => readForm(answer, current).form,
    // Logs the number of fields instead of the fields, so a form with three fields is noted as 3
    // and no preset value reaches the log.
    audit: ({ id, name, fields }) => ({
      action: 'App Form Refined With AI',
      newValue: { id, name, fields: fields.length },
    }),
  },
};

export const TEMPLATE_DRAFTS: DraftKind<
  AppTemplateDefinition,
  TemplateInEditor,
  AppTemplateDefinition
> = {
  nothingWanted: 'Describe the template you want to generate.',
  clarify: { system: TEMPLATE_BUILDER, request: TEMPLATE_CLARIFY_PROMPT },
  generate: {
    system: TEMPLATE_BUILDER,
    schema: TEMPLATE_DEFINITION_JSON_SCHEMA,
    request: TEMPLATE_GEN_PROMPT,
    // Wrapped for the same reason as with forms: the second parameter of readTemplate is the
    // current template. In refine the parameters agree, so there it is passed as it is.
    read: (answer) => readTemplate(answer),
  },
  refine: {
    nothingWanted: 'Describe what you want to update in this template.',
    system:
      'You are Orvane, an expert document and template designer. Update the supplied Orvane template JSON according to the request. Return ONLY the complete updated template JSON. Preserve useful bindings, and use valid double-curly bindings for dynamic values.',
    schema: TEMPLATE_DEFINITION_JSON_SCHEMA,
    request: (current, prompt) => TEMPLATE_REFINE_PROMPT(shownTemplate(current), prompt),
    read: readTemplate,
    // Names the format but leaves out the content, which can be a whole document.
    audit: ({ id, name, template }) => ({
      action: 'App Template Refined With AI',
      newValue: { id, name, format: template.format },
    }),
  },
};

/**
 * The one kind with steps and with a finish stage: repairGeneratedApp gets the means to ask again,
 * since form and workflow can each be valid and still not fit together. The readAppBundle used
 * here comes from read-app and reads a model's answer; the function of that name for app files is
 * another one.
 */
export const APP_DRAFTS: DraftKind<
  GeneratedAppBundle,
  AppInEditor,
  ReturnType<typeof readAppSettings>
> = {
  nothingWanted: 'Describe the app you want to generate.',
  hasSteps: true,
  clarify: {
    system: 'You are Orvane, which builds complete workflow app bundles in JSON format.',
    request: APP_CLARIFY_PROMPT,
  },
  generate: {
    system:
      'You are Orvane, which generates complete workflow app bundles in JSON format. You are extremely precise, and always produce valid, complete JSON.',
    schema: APP_BUNDLE_JSON_SCHEMA,
    request: APP_GEN_PROMPT,
    read: readAppBundle,
    finish: repairGeneratedApp,
  },
  refine: {
    nothingWanted: 'Describe what you want to update in this app.',
    system:
      'You are Orvane, an expert product designer for workflow apps. Update the supplied Orvane app shell JSON. Return ONLY the complete updated app JSON. Preserve id, workflowId, formId, templateId and compatibility fields, unless the user explicitly asks to change them.',
    schema: APP_SETTINGS_JSON_SCHEMA,
    // Only the shell of the app is sent and read back. Its form fields and workflow steps are not
    // up for change here.
    request: (current, prompt) => APP_REFINE_PROMPT(shownApp(current), prompt),
    read: readAppSettings,
  },
};
