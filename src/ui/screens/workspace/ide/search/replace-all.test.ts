/*
 * Runs `ReplaceAll` with the real search session against a fake bridge and checks what it asks, in
 * which order it saves, takes a snapshot and replaces, and when it stops. The bridge and the
 * `save` callback write to the shared `steps`, which is emptied before each test. Tests change an
 * answer of the bridge before the run that needs it. The last test stands apart and checks how a
 * found line is cut into parts.
 */
import { TestBed } from '@angular/core/testing';

import { IPC } from '#shared/channels';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { installFakeBridge } from '../../../../services/window-bridge.fixture';
import { windowProviders } from '../../../../shell/window-providers';
import { ReplaceAll } from './replace-all';
import { lineParts } from './search-rows';
import { SearchSession } from './search-session';

const hit = (path: string) => ({ path, line: 1, content: 'x', matches: [{ start: 0, end: 1 }] });

describe('ReplaceAll', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let steps: string[];

  beforeEach(() => {
    bridge = installFakeBridge();
    steps = [];
    const paths = ['a.txt', 'api/b.txt', 'web/c.txt'];
    bridge.answer(IPC.task.search, () => paths.map(hit));
    bridge.answer(IPC.git.snapshot, (payload) => {
      // The template joins the array of files with commas.
      steps.push(`snapshot: ${Object(payload).files}`);
      return { success: true, commit: 'abc' };
    });
    bridge.answer(IPC.task.replaceAll, (payload) => {
      // Trial runs change nothing and are left out, so "replace" in the steps means that files
      // were really written.
      if (!Object(payload).isTrial) steps.push('replace');
      return { occurrences: 1200, modifiedFiles: paths, skippedFiles: [] };
    });
  });
  afterEach(() => bridge.remove());

  async function run(answers: boolean[], isSaved = true) {
    TestBed.configureTestingModule({ providers: [...windowProviders, SearchSession, ReplaceAll] });
    const questions: string[] = [];
    // Collects each question and answers from the list in turn. Once the list is used up the
    // answer is no, so an unexpected question cannot start a replacement.
    TestBed.inject(ConfirmService).confirm = async ({ message }) => {
      questions.push(message);
      return answers.shift() ?? false;
    };
    const session = TestBed.inject(SearchSession);
    session.query.set(' x');
    session.replacement.set('y ');
    // `push` returns the new length, which is above 0 here, so this notes the step and still
    // resolves to `isSaved`.
    const save = async () => steps.push('save') > 0 && isSaved;
    await TestBed.inject(ReplaceAll).run('T1', save);
    return { questions, session };
  }

  it('keeps all files first, and can be undone', async () => {
    const { questions, session } = await run([true]);
    expect(questions).toEqual([
      'Replace 1,200 occurrences across 3 files? A git snapshot will be created so you can recover the changes.',
    ]);
    // Saving has to come before the snapshot, which otherwise would lack the latest edits, and the
    // snapshot before the replacement.
    expect(steps).toEqual(['save', 'snapshot: a.txt,api/b.txt,web/c.txt', 'replace']);
    // The blanks in " x" and "y " must survive, as they are part of what is searched and written.
    expect(bridge.payloadsOf(IPC.task.replaceAll).at(-1)).toMatchObject({
      query: ' x',
      replacement: 'y ',
    });
    expect(session.query()).toBe('');

    bridge.answer(IPC.git.restore, () => ({ success: true, before: 'def' }));
    const replacing = TestBed.inject(ReplaceAll);
    await replacing.undo('T1');
    // The second call restores the commit that the first reported as `before`, and so takes back
    // the undo.
    await replacing.undo('T1');
    expect(bridge.payloadsOf(IPC.git.restore)).toEqual([
      { id: 'T1', commit: 'abc' },
      { id: 'T1', commit: 'def' },
    ]);
  });

  it.each([
    ['there can be no snapshot', { success: false }, 'a.txt\napi/b.txt\nweb/c.txt'],
    ['it lacks a file', { success: true, commit: 'abc', missing: ['web/c.txt'] }, 'web/c.txt'],
  ])('asks again when %s', async (_case, outcome, files) => {
    bridge.answer(IPC.git.snapshot, () => outcome);
    // Yes to the replacement, then no to going on without a full snapshot.
    const { questions } = await run([true, false]);
    expect(questions[1]).toContain(`cannot be recovered:\n${files}`);
    expect(steps).not.toContain('replace');
  });

  it.each([
    ['the search fails', () => Promise.reject(new Error('Unterminated group'))],
    [
      'another text is typed before it has found anything',
      () => {
        // Typing while the search is still answering makes its hits belong to an old query.
        TestBed.inject(SearchSession).type('T1', 'other');
        return [hit('a.txt')];
      },
    ],
  ])('asks and replaces nothing when %s', async (_case, search) => {
    // This run sets up the injector and is refused. Its one question is all that may be counted at
    // the end, and the empty steps show that a refusal comes before any saving.
    const first = await run([false]);
    first.session.query.set('(');
    bridge.answer(IPC.task.search, search);
    await TestBed.inject(ReplaceAll).run('T1', async () => true);
    expect(first.questions).toHaveLength(1);
    expect(steps).toEqual([]);
  });

  it('replaces nothing while an open file could write old text back', async () => {
    await run([true], false);
    // Neither a snapshot nor a replacement follows a failed save.
    expect(steps).toEqual(['save']);
    // The dialog may be drawn only after `run` has returned.
    await vi.waitFor(() =>
      expect(document.querySelector('qx-ide-dialog')?.textContent).toContain('Save or close it'),
    );
  });
});

it('shows a line around its first match', () => {
  const content = `  ${'long '.repeat(20)}match and match`;
  const at = content.indexOf('match');
  // "match and " has 10 letters, so the second match begins 10 after the first.
  const matches = [at, at + 10].map((start) => ({ start, end: start + 5 }));
  const parts = lineParts({ path: 'a', line: 1, content, matches });
  expect(parts[0]).toBe('…long ');
  // Plain text and matches alternate, beginning and ending with plain text, which may be empty. So
  // the odd places are the matches.
  expect(parts.slice(1)).toEqual(['match', ' and ', 'match', '']);
  // A short indentation is dropped without an ellipsis.
  expect(
    lineParts({ path: 'a', line: 1, content: '  a', matches: [{ start: 2, end: 3 }] }),
  ).toEqual(['', 'a', '']);
});
