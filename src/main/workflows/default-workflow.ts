import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';

import { notify, step, wf } from './workflow-builder';

/** What a task runs that names no workflow: from a wish to a verified change. */
export const professionalDefaultWorkflow = () =>
  wf(
    DEFAULT_WORKFLOW_ID,
    'Professional Feature Delivery',
    'Analyses a software request, creates an executable plan, implements it safely, verifies the build, and reports the result.',
    [
      step('delivery-analyse', 1, 'Analyse Requirement', 'AI_PROMPT_ANALYSIS'),
      step('delivery-plan', 2, 'Create Implementation Plan', 'IMPLEMENTATION_PLAN'),
      step('delivery-tasks', 3, 'Generate Engineering Tasks', 'TASK_GENERATION'),
      step(
        'delivery-agent',
        4,
        'Implement Safely',
        'AGENTIC_CODING',
        {
          goal: '{{ input.message }}\n\nPlan:\n{{ results.implementationPlan }}',
          maxIterations: '30',
          approvalMode: 'auto',
          allowedTools: 'all',
          commandPolicy: 'safe',
          protectedPaths: '.env, .env.*, *.pem, *.key, secrets/**, .git/**',
        },
        { timeoutSeconds: 1800 },
      ),
      step(
        'delivery-build',
        5,
        'Verify Build and Tests',
        'BUILD_VERIFICATION',
        {},
        {
          // It mends the build itself: each further attempt would do all of that again.
          retryCount: undefined,
          // Who only asks a question wants nothing installed and no other fault mended.
          metadata: { onlyAfterChanges: true },
        },
      ),
      notify(
        'delivery-notify',
        6,
        'Feature delivery finished for {{ task.name }}. Build passed: {{ default results.buildOk "not checked" }}',
      ),
    ],
    {
      timeoutMinutes: 180,
      notifications: { onStart: true, onSuccess: true, onFailure: true, channels: ['desktop'] },
    },
  );

export const defaultWorkflow = professionalDefaultWorkflow;
