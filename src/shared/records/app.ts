import type { z } from 'zod';

import type { appFieldSchema } from '#shared/forms/field';
import type { formLayoutSchema } from '#shared/forms/layout';
import type { appTemplateSchema } from '#shared/forms/template';
import type { TemplatePresentation } from '#shared/records/template-presentation';
import type { TaskStatus } from '#shared/task-status';

export type AppFormField = z.infer<typeof appFieldSchema>;
export type FormLayout = NonNullable<z.infer<typeof formLayoutSchema>>;
export type AppTemplateContent = z.infer<typeof appTemplateSchema>;

/** A form that starts a workflow, and a template for the result. */
export interface AppDefinition {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly workflowId: string;
  readonly formId: string | null;
  readonly templateId: string | null;
  readonly enabled: boolean;
  /** Id of an `AppCategory`. */
  readonly category: string | null;
  /** Those of the linked form and template, or else the app's own. */
  readonly formFields: readonly AppFormField[];
  readonly template: AppTemplateContent;
  readonly formLayout: FormLayout | null;
  /** What stands beside the form: the runs, nothing, or the result. */
  readonly previewMode: 'default' | 'none' | 'result';
  readonly previewFormat: 'auto' | 'html' | 'markdown' | 'text' | 'json';
  readonly createdAt: string;
  readonly updatedAt: string;
}

export interface AppFormDefinition {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly enabled: boolean;
  readonly fields: readonly AppFormField[];
  readonly layout: FormLayout | null;
  readonly createdAt: string;
  readonly updatedAt: string;
}

export interface AppTemplateDefinition {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly enabled: boolean;
  readonly template: AppTemplateContent;
  /** How pickers offer the template. */
  readonly presentation?: TemplatePresentation;
  readonly createdAt: string;
  readonly updatedAt: string;
}

export interface AppRunStats {
  readonly appId: string;
  readonly runCount: number;
  readonly lastRunAt: string;
  readonly lastStatus: TaskStatus;
}

/** The apps and workflows that use a template, by their names. */
export interface TemplateUsage {
  readonly templateId: string;
  readonly appCount: number;
  readonly workflowCount: number;
  readonly appNames: readonly string[];
  readonly workflowNames: readonly string[];
}

export interface AppCategory {
  readonly id: string;
  readonly name: string;
  readonly createdAt: string;
}

export interface ConnectorCategory {
  readonly id: string;
  readonly name: string;
  /** Takes the connectors that name no other. */
  readonly isDefault: boolean;
  readonly createdAt: string;
}
