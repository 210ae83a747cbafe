import { projectRepo } from '../database/repos/project-repo';
import { taskRepo } from '../database/repos/task-repo';
import { lockOwner } from './workspace-lock-service';

/** What kinds of work take a folder, and how a sentence names them. */
const KINDS: readonly (readonly [
  beginning: string,
  name: (id: string) => string | undefined,
  words: string,
])[] = [
  [lockOwner.workflow(''), taskName, 'the task'],
  [lockOwner.vibe(''), taskName, 'the chat about'],
  [lockOwner.refine(''), taskName, 'the chat about'],
  [lockOwner.project(''), (id) => projectRepo.get(id)?.name, 'the build of'],
];

/** Names the work that holds a folder, as the user knows it. */
export function describeHolder(owner: string): string {
  const kind = KINDS.find(([beginning]) => owner.startsWith(beginning));
  if (!kind) return 'other work';
  const [beginning, nameOf, words] = kind;
  const name = nameOf(owner.slice(beginning.length).split(':')[0] ?? '');
  return name ? `${words} "${name}"` : 'other work';
}

function taskName(id: string): string | undefined {
  return taskRepo.get(id)?.name;
}
