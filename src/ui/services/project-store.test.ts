/*
 * Drives the store through a fake bridge that answers commands and sends events, and reads the
 * outcome from the store's signals. Each test begins with the loaded list a, b, c. The steps
 * within a test share one store, so an expected list is the sum of the steps before it.
 */
import { TestBed } from '@angular/core/testing';

import type { Project } from '#shared/records/project';

import { ProjectStore } from './project-store';
import { installFakeBridge } from './window-bridge.fixture';

const project = (id: string, status: Project['status'] = 'draft', parent: string | null = null) =>
  ({ id, name: id, status, parentProjectId: parent }) as Project;

describe('ProjectStore', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let store: ProjectStore;
  const shown = () => store.projects().map(({ id }) => id);

  // The bridge comes first, because the store subscribes to project events in its constructor.
  beforeEach(async () => {
    bridge = installFakeBridge();
    bridge.answer('project:list', () => ['a', 'b', 'c'].map((id) => project(id)));
    store = TestBed.inject(ProjectStore);
    await store.loadAll();
  });
  afterEach(() => bridge.remove());

  it('follows what happens to projects elsewhere', () => {
    bridge.tell('event:project-updated', project('b', 'queued'));
    // Goes to the end, since its id is not listed yet. Together with the queued b it makes 2
    // running, but its parent keeps it out of the master projects.
    bridge.tell('event:project-updated', project('new', 'running', 'a'));
    bridge.tell('event:project-updated', { ...project('c'), status: 'removed' });
    bridge.tell('event:project-updated', { ...project('unknown'), status: 'removed' });
    expect(shown()).toEqual(['a', 'b', 'new']);
    expect(store.masterProjects().map(({ id }) => id)).toEqual(['a', 'b']);
    expect(store.runningCount()).toBe(2);
  });

  it('does not bring back a project that was removed while the list was read', async () => {
    const load = store.loadAll();
    // The answer to the load still holds a, so the removal has to outlast it.
    bridge.tell('event:project-updated', { ...project('a'), status: 'removed' });
    await load;
    expect(shown()).toEqual(['b', 'c']);
  });

  it('deletes what it can, and tells how many are left', async () => {
    bridge.answer('project:remove', (input) => {
      // Only b rejects. The others leave the list as their own calls resolve, so 1 of 3 is left.
      if (Object(input).id === 'b') throw new Error('Pause the build first.');
      return { id: Object(input).id, trashed: false };
    });
    await expect(store.removeMany(['a', 'b', 'c'])).rejects.toThrow(
      '1 of 3 projects could not be deleted.',
    );
    expect(shown()).toEqual(['b']);
  });

  it('does not call a project left when only its folder is', async () => {
    bridge.answer('project:remove', (input) => {
      const { id } = Object(input);
      // The event drops b before its command fails. None of the named ids is left then, so the
      // folder's own error is thrown instead of a count.
      bridge.tell('event:project-updated', { ...project(id), status: 'removed' });
      if (id === 'b') throw new Error('Its folder could not be moved to the trash.');
      return { id, trashed: true };
    });
    await expect(store.removeMany(['a', 'b'], { trashFolder: true })).rejects.toThrow(
      'Its folder could not be moved to the trash.',
    );
    expect(shown()).toEqual(['c']);
  });
});
