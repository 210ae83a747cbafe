/*
 * Checks how an "@" name gets from the prompt to the agent. Two pure functions come first: one
 * finds the query before the caret, the other ranks the catalogue for it. The service and the
 * picker state then run against a fake bridge, whose answers the tests set and which is removed
 * after each of them. The picker state is built on that same service, so a catalogue that one sync
 * has read serves the next, until the state is reset.
 */
import { TestBed } from '@angular/core/testing';

import { IPC } from '#shared/channels';
import type { MentionItem, MentionRef } from '#shared/records/mention';

import { ToastService } from '../../../services/toast';
import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { MentionPickerState } from './mention-picker-state';
import { MentionReferenceService } from './mention-reference-service';
import { findMentionTrigger, rankMentionCandidates } from './mention-trigger';

/**
 * The title is also the id, so an item and a reference made from the same title count as the same
 * item.
 */
const item = (title: string, subtitle?: string): MentionItem => ({
  kind: 'workflow',
  id: title,
  title,
  subtitle,
  available: true,
});
const ref = (title: string): MentionRef => ({ kind: 'workflow', id: title, label: `@${title}` });

it.each([
  ['@', 1, '', 0],
  ['see (@dep', 9, 'dep', 5],
  ['run @Deploy site', 8, 'Dep', 4],
  ['mail@host', 9, undefined],
  ['@a@b', 4, undefined],
  ['@dep ', 5, undefined],
  ['@dep', 0, undefined],
  ['@dep', 5, undefined],
  ['@dep', -1, undefined],
])('finds in "%s" with the caret at %i the query %s', (text, caret, query, start?: number) => {
  const trigger = findMentionTrigger(text, caret);
  expect(trigger).toEqual(query === undefined ? undefined : { text: query, start, end: caret });
});

// " REP " becomes "rep". "Report" and "Reports" begin with it and rank 0, "My report" has it at
// index 3, which is capped to 1, and "Other" has it in the subtitle, which gives 2. Whatever ranks
// 3 is left out, as all are for "zebra".
it('ranks by title first, and keeps the order of equals', () => {
  const catalogue = [item('Other', 'a report'), item('My report'), item('Report'), item('Reports')];
  const titles = (query: string, limit = 8) =>
    rankMentionCandidates(catalogue, query, limit).map(({ title }) => title);
  expect(titles(' REP ')).toEqual(['Report', 'Reports', 'My report', 'Other']);
  expect(titles('', 2)).toEqual(['Other', 'My report']);
  expect(titles('zebra')).toEqual([]);
});

describe('references', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let service: MentionReferenceService;
  const toasts = () =>
    TestBed.inject(ToastService)
      .toasts()
      .map(({ title }) => title);

  beforeEach(() => {
    bridge = installFakeBridge();
    service = TestBed.inject(MentionReferenceService);
  });
  afterEach(() => bridge.remove());

  describe('expand', () => {
    it('adds what the names stand for', async () => {
      bridge.answer(IPC.mentions.resolve, () => [
        { kind: 'workflow', id: 'a', title: 'Deploy', detail: 'Two steps.' },
        { kind: 'app', id: 'b', title: 'Gone', detail: '', missing: true },
      ]);
      expect(await service.expand('Run @Deploy \n\n', [ref('Deploy'), ref('Unnamed')])).toBe(
        `Run @Deploy

---
## Referenced items
The prompt above mentions the following by name. This is their current definition, read from this installation.

### Workflow: Deploy
Two steps.

### App: Gone
_This item was referenced by name but no longer exists. Do not assume its contents._
`,
      );
      expect(bridge.payloadsOf(IPC.mentions.resolve)).toEqual([{ refs: [ref('Deploy')] }]);
    });

    it('describes the first 20 of more, and says so', async () => {
      const refs = Array.from({ length: 21 }, (_, index) => ref(`item ${index}.`));
      // Gives back the references it was asked for, so the headings in the text count what was
      // requested.
      bridge.answer(IPC.mentions.resolve, (payload) => Object(payload).refs);
      const text = await service.expand(refs.map(({ label }) => label).join(' '), refs);
      expect(text.match(/^### /gm)).toHaveLength(20);
      expect(toasts()).toEqual(['Too many references']);
    });

    it('leaves the text as it is without references, and when they cannot be read', async () => {
      expect(await service.expand('Run @Dep ', [ref('Deploy')])).toBe('Run @Dep ');
      expect(bridge.sent).toEqual([]);
      bridge.answer(IPC.mentions.resolve, () => {
        throw new Error('busy');
      });
      expect(await service.expand('Run @Deploy ', [ref('Deploy')])).toBe('Run @Deploy ');
      expect(toasts()).toEqual(['References not described']);
    });
  });

  describe('MentionPickerState', () => {
    let written: [string, number];
    let state: MentionPickerState;
    const labels = () => state.refs().map(({ label }) => label);

    beforeEach(() => {
      bridge.answer(IPC.mentions.catalog, () => [item('Deploy site'), item('Deploy')]);
      // The last callback stands in for the field: it keeps the text and the caret, but doesn't
      // report them back. A test that needs the state to see a text calls sync itself.
      state = new MentionPickerState(
        service,
        () => ['workflow'],
        (...text) => (written = text),
      );
    });

    async function choose(text: string, caret: number, title: string): Promise<string> {
      await state.sync(text, caret);
      state.choose(text, item(title));
      return written[0];
    }

    it('puts the name in the place of what was typed', async () => {
      await choose('run @dep now', 8, 'Deploy site');
      // The "@" is at 4, and the label with its space has 13 characters, so the caret lands at 17.
      // The space that stood before "now" stays, which makes two.
      expect(written).toEqual(['run @Deploy site  now', 17]);
      expect(state.open()).toBe(false);
      expect(labels()).toEqual(['@Deploy site']);
    });

    it('drops a reference with its name, and takes it back with it', async () => {
      const text = await choose('@', 1, 'Deploy site');
      await state.sync('@Deploy sit', 11);
      expect(labels()).toEqual([]);
      // Nothing is chosen again here: the state must still know the reference whose name was gone
      // for a while.
      await state.sync(text, text.length);
      expect(labels()).toEqual(['@Deploy site']);
    });

    it('removes a name without touching a longer one', async () => {
      const text = await choose((await choose('@', 1, 'Deploy site')) + 'and @', 18, 'Deploy');
      expect(text).toBe('@Deploy site and @Deploy ');
      expect(state.remove(text, ref('Deploy'))).toBe('@Deploy site and ');
      expect(state.remove(text, ref('Deploy site'))).toBe('and @Deploy ');
    });

    it('stays closed at an "@" whose menu was sent away', async () => {
      await state.sync('@d', 2);
      const escape = new KeyboardEvent('keydown', { key: 'Escape', cancelable: true });
      expect(state.handleKeydown(escape, undefined)).toBe(true);
      await state.sync('@d', 2);
      await state.sync('@de', 3);
      expect(state.open()).toBe(false);
      // The new "@" at index 4 is another trigger than the dismissed one at 0.
      await state.sync('@de @', 5);
      expect(state.open()).toBe(true);
    });

    it('ignores a catalogue that arrives after the menu was closed', async () => {
      const late = state.sync('@', 1);
      state.close();
      await late;
      expect(state.candidates()).toEqual([]);
    });

    it('goes on loading until the newest call has the catalogue', async () => {
      const first = state.sync('@', 1);
      const late = Promise.withResolvers<MentionItem[]>();
      bridge.answer(IPC.mentions.catalog, () => late.promise);
      // The first answer isn't cached yet, so this call asks the bridge too and gets the open
      // promise. The service's loading flag falls when the first read ends, so the state can't
      // rely on that flag alone.
      const second = state.sync('@d', 2);
      await first;
      expect(state.loading()).toBe(true);
      late.resolve([item('Deploy')]);
      await second;
      expect([state.loading(), state.candidates().length]).toEqual([false, 1]);
    });

    it('asks for the catalogue once per prompt', async () => {
      await state.sync('@', 1);
      await state.sync('@d', 2);
      expect(bridge.payloadsOf(IPC.mentions.catalog)).toEqual([{ kinds: ['workflow'] }]);
      // Empties the service's cache as well, which is why the next sync sends a second request.
      state.reset();
      await state.sync('@', 1);
      expect(bridge.payloadsOf(IPC.mentions.catalog)).toHaveLength(2);
    });
  });
});
