import type { GeneratedAppBundle } from '#shared/apps/generated-app';
import type { AppDefinition, AppFormDefinition } from '#shared/records/app';

import type { AppStore } from '../../../services/app-store';
import type { WorkflowStore } from '../../../services/workflow-store';

/**
 * Stores new apps with their forms and workflows. What is stored already when one fails is not stored
 * again by the next attempt.
 */
export class NewAppStoring {
  private bundle: GeneratedAppBundle | undefined;
  private form: AppFormDefinition | undefined;
  private workflowId: string | undefined;

  constructor(
    private readonly apps: AppStore,
    private readonly workflows: WorkflowStore,
  ) {}

  async store(bundle: GeneratedAppBundle): Promise<AppDefinition> {
    if (this.bundle !== bundle) await this.discard().catch(() => undefined);
    this.bundle = bundle;
    const { app, workflow } = bundle;
    const { name, description, fields, layout } = bundle.form;
    this.form ??= await this.apps.upsertForm({ name, description, fields, layout, enabled: true });
    this.workflowId ??= (await this.workflows.create(workflow)).id;
    const stored = await this.apps.upsert({
      ...app,
      workflowId: this.workflowId,
      formId: this.form.id,
      enabled: true,
      formFields: this.form.fields,
      template: { format: 'html', content: '' },
    });
    this.form = this.workflowId = undefined;
    return stored;
  }

  /** Removes what was stored for an app that never came to be. */
  async discard(): Promise<void> {
    const { form, workflowId } = this;
    this.form = this.workflowId = undefined;
    // The form cannot be removed when the app is there after all: then its workflow stays too.
    if (form) await this.apps.removeForm(form.id);
    if (workflowId) await this.workflows.remove(workflowId);
  }
}
