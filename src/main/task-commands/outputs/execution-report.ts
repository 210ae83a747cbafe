import type { Task, TaskStepRecord } from '#shared/records/task';
import { sanitizeSnapshotObject } from '#shared/redaction/sensitive-fields';
import { redactSensitiveData } from '#shared/redaction/sensitive-text';

const MAX_LOG_CHARS = 3000;

/** How a task ran, step by step, for people to read. Secrets are masked. */
export function generateTaskReportMarkdown(task: Task, steps: readonly TaskStepRecord[]): string {
  const count = (status: TaskStepRecord['status']) =>
    steps.filter((step) => step.status === status).length;
  return [
    `# Execution Report: ${task.name}`,
    '',
    `- **Task ID**: \`${task.id}\``,
    `- **Status**: \`${task.status}\``,
    `- **Created At**: ${task.createdAt}`,
    `- **Updated At**: ${task.updatedAt}`,
    ...(task.model ? [`- **Model**: ${task.model}`] : []),
    ...(task.prompt ? [`- **Prompt**: ${redactSensitiveData(task.prompt)}`] : []),
    '',
    '## Summary',
    `- **Total Steps**: ${steps.length}`,
    `- **Succeeded**: ${count('SUCCEEDED')}`,
    `- **Failed**: ${count('FAILED')}`,
    '',
    '## Step Breakdown',
    '',
    ...steps.flatMap(reportStep),
  ].join('\n');
}

function reportStep(step: TaskStepRecord): string[] {
  return [
    `### Step ${step.order}: ${step.stepName} (\`${step.stepType}\`)`,
    `- **Status**: \`${step.status}\``,
    `- **Attempt**: ${step.attempt}`,
    ...(step.startedAt ? [`- **Started**: ${step.startedAt}`] : []),
    ...(step.completedAt ? [`- **Completed**: ${step.completedAt}`] : []),
    ...(step.logs ? reportLog(step.logs) : []),
    '',
  ];
}

/** A secret that the cut goes through would not be known any more, so it is masked first. */
function reportLog(logs: string): string[] {
  const end = redactSensitiveData(logs).slice(-MAX_LOG_CHARS);
  const text = end.replace(/^[\udc00-\udfff]/, '');
  // A log may hold the mark that ends it.
  const longest = Math.max(2, ...(text.match(/`+/g) ?? []).map(({ length }) => length));
  const fence = '`'.repeat(longest + 1);
  return ['', '**Logs**:', fence, text, fence];
}

/** The same as data, with all that is known of the task. */
export function generateTaskReportJson(task: Task, steps: readonly TaskStepRecord[]): string {
  const report = {
    task: sanitizeSnapshotObject(task),
    steps: sanitizeSnapshotObject(steps),
    exportedAt: new Date().toISOString(),
    app: 'Orvane Desktop',
  };
  return JSON.stringify(report, null, 2);
}
