// Where all that comes with Orvane is stored. An id never changes: with another one, people would get
// a second copy beside the one that they have.

export const PETSTORE_WORKBENCH = {
  id: 'seed-app-petstore-workbench',
  formId: 'seed-form-petstore-workbench',
  workflowId: 'seed-wf-petstore-workbench',
};

/**
 * The template is a record of its own beside the app, the form and the workflow, so it needs a
 * fixed id as well.
 */
export const REPOSITORY_DELIVERY = {
  id: 'seed-app-repository-delivery',
  formId: 'seed-form-repository-delivery',
  workflowId: 'seed-wf-repository-delivery',
  templateId: 'seed-template-repository-delivery',
};

/**
 * Spread as a whole into the call of javaServiceApp, so a key that is added or renamed here
 * changes what that function receives.
 */
export const SONAR_COVERAGE = {
  id: 'seed-app-sonar-coverage',
  formId: 'seed-form-sonar-coverage',
  workflowId: 'seed-wf-sonar-coverage',
};

export const CODE_FORMAT = {
  id: 'seed-app-code-format',
  formId: 'seed-form-code-format',
  workflowId: 'seed-wf-code-format',
};

/**
 * The workflow id begins with seed-workflow, where the other sets have seed-wf or wf. It has to
 * stay so: aligning it would store a second workflow beside the one that people already have.
 */
export const LLD_GENERATOR = {
  id: 'seed-app-lld-generator',
  formId: 'seed-form-lld-generator',
  workflowId: 'seed-workflow-lld-generator',
  templateId: 'seed-template-lld-generator',
};

export const SIGNATURE_STUDIO = {
  id: 'seed-app-signature-studio',
  formId: 'seed-form-signature-studio',
  workflowId: 'seed-wf-signature-studio',
  designs: 'tpl-seed-catalog-email-signatures',
};

export const PROFILE_SITE = {
  id: 'seed-app-profile-site',
  formId: 'seed-form-profile-site',
  workflowId: 'seed-wf-profile-site',
  designs: 'tpl-seed-catalog-profile-designs',
};

export const FORMAT_EXPRESS = {
  id: 'seed-app-format-express',
  formId: 'seed-form-format-express',
  workflowId: 'seed-wf-format-express',
};

export const CONVERT_STUDIO = {
  id: 'seed-app-convert-studio',
  formId: 'seed-form-convert-studio',
  workflowId: 'seed-wf-convert-studio',
};

/**
 * Three apps in one constant, each with its own app, form and workflow, so that none overwrites
 * the records of another. The workflow ids begin with wf- and lack the seed- of the app and form
 * ids, so a test for that prefix would not find all built-in records.
 */
export const TASK_TRACKER_APPS = {
  update: {
    id: 'seed-app-update-task-status',
    formId: 'seed-form-update-task-status',
    workflowId: 'wf-update-task-status',
  },
  add: {
    id: 'seed-app-add-task',
    formId: 'seed-form-add-task',
    workflowId: 'wf-add-task',
  },
  delete: {
    id: 'seed-app-delete-task',
    formId: 'seed-form-delete-task',
    workflowId: 'wf-delete-task',
  },
};
