import { oneOf } from '#shared/one-of';
import { isRecord, plainText } from '#shared/workflow/json-value';

/** One piece of the work, as a model broke it down. */
export interface GeneratedTask {
  readonly id: string;
  readonly title: string;
  readonly description: string;
  readonly priority: 'low' | 'medium' | 'high';
  readonly estimatedComplexity: 'low' | 'medium' | 'high';
}

const LEVELS = ['low', 'medium', 'high'] as const;

/**
 * The tasks of a model's answer. What the model left out is filled in, since a task without an id
 * would count as done together with the next one.
 */
export function readGeneratedTasks(answer: readonly unknown[]): GeneratedTask[] {
  return answer.map((value, index) => {
    const task = isRecord(value) ? value : { title: value };
    const [id, title, description] = ['id', 'title', 'description'].map((field) =>
      plainText(task[field]).trim(),
    );
    return {
      id: id || `task-${index + 1}`,
      title: title || description?.split('\n')[0] || `Task ${index + 1}`,
      description: description ?? '',
      priority: oneOf(task.priority, LEVELS, 'medium'),
      estimatedComplexity: oneOf(task.estimatedComplexity, LEVELS, 'medium'),
    };
  });
}
