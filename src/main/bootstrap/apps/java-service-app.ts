/*
 * Turns a description of work on a Java service into an app with one repository field and a
 * workflow of four steps. The URL typed into the form reaches the clone step as
 * input.params.repositoryUrl. The branch step then names its branch after the cloned repository,
 * the coding step works towards the given goal, and a desktop notification ends the run. The steps
 * build on each other, so their order matters.
 */
import { wf } from '../../workflows/workflow-builder';
import { appStep } from '../app-step';
import type { BuiltInApp } from '../built-in-app';
import { formField } from './form-field';

/** What a coding agent does to a Java service, and how people are told. */
interface JavaServiceWork {
  readonly id: string;
  readonly formId: string;
  readonly workflowId: string;
  readonly name: string;
  readonly description: string;
  readonly formDescription: string;
  readonly helpText: string;
  readonly sectionDescription: string;
  readonly submitLabel: string;
  readonly workflowDescription: string;
  /**
   * Limit for the whole run, in minutes, while the step limits are in seconds. Cloning may take
   * 900 s and the notification 60 s, so with codingTimeoutSeconds at 3600 the three add up to 15 +
   * 60 + 1 = 76 minutes, before the branch step and any retry.
   */
  readonly timeoutMinutes: number;
  readonly branchStep: string;
  /** The name of the service follows. */
  readonly branchPrefix: string;
  readonly codingStep: string;
  readonly codingTimeoutSeconds: number;
  readonly goal: string;
  /** Which commands the agent may run. */
  readonly commands: { readonly commandPolicy: string; readonly commandAllowlist?: string };
  /**
   * Sent with level success as the last step, so word it for a run whose coding step has
   * completed.
   */
  readonly doneMessage: string;
}

/**
 * An app that asks for a repository alone. A coding agent works there on a branch of its own, for the
 * user to review: nothing is committed or pushed.
 */
export const javaServiceApp = (work: JavaServiceWork): BuiltInApp => ({
  id: work.id,
  formId: work.formId,
  name: work.name,
  description: work.description,
  formDescription: work.formDescription,
  category: 'Developer Tools',
  previewMode: 'none',
  fields: [
    formField('field-repository-url', 'repositoryUrl', 'Repository URL', 'url', {
      required: true,
      section: 'target',
      placeholder: 'https://github.com/org/spring-boot-service',
      helpText: work.helpText,
      validation: [
        {
          id: 'rule-repository-url-format',
          type: 'url',
          message: 'Enter a valid http or https repository URL.',
        },
      ],
    }),
  ],
  layout: {
    schemaVersion: 2,
    mode: 'default',
    orientation: 'vertical',
    submitLabel: work.submitLabel,
    sections: [{ id: 'target', title: 'Repository', description: work.sectionDescription }],
  },
  workflow: workflowOf(work),
});

/**
 * The branch name is put together in two stages: branchPrefix is filled in here, the repository
 * name only during the run. A prefix of upgrade/ and a repository called orders give
 * upgrade/orders. The commands are spread before protectedPaths, so they cannot replace that list.
 * A failed notification does not fail the run, since the work on the branch is already done by
 * then.
 */
const workflowOf = (work: JavaServiceWork) =>
  wf(
    work.workflowId,
    work.name,
    work.workflowDescription,
    [
      appStep(1, 'Clone repository', 'REPOSITORY_CLONE', {
        timeoutSeconds: 900,
        inputs: {
          sourceMode: 'configured',
          repositories: [{ url: '{{ input.params.repositoryUrl }}', branch: '', primary: true }],
          outputKey: 'repositories',
          indexAll: false,
          cloneIntoWorkspaceRoot: 'true',
        },
      }),
      appStep(2, work.branchStep, 'GIT_BRANCH', {
        inputs: {
          branch: `${work.branchPrefix}{{ results.primaryRepository.name }}`,
          baseBranch: '',
          checkout: 'true',
          push: 'false',
          remote: 'origin',
        },
      }),
      appStep(3, work.codingStep, 'AGENTIC_CODING', {
        timeoutSeconds: work.codingTimeoutSeconds,
        inputs: {
          maxIterations: 60,
          goal: work.goal,
          approvalMode: 'auto',
          allowedTools: 'all',
          ...work.commands,
          protectedPaths: '.env, .env.*, *.pem, *.key, secrets/**, .git/**',
        },
      }),
      appStep(4, 'Notify', 'NOTIFICATION', {
        timeoutSeconds: 60,
        continueOnFailure: true,
        inputs: {
          channels: ['desktop'],
          level: 'success',
          title: work.name,
          message: work.doneMessage,
        },
      }),
    ],
    { maxRetries: 1, timeoutMinutes: work.timeoutMinutes },
  );
