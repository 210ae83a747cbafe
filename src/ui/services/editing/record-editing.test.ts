/*
 * Takes `RecordEditing` through edits, saves and undos, and checks the value, the dirty flag and
 * the fields it reports. Each test makes its own editor with `start`, and the clock stands still,
 * so the time limit for typing never depends on the speed of the machine.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { RecordEditing } from './record-editing';

interface Note {
  readonly title: string;
  readonly lines: string[];
  readonly color?: string;
}
const note: Note = { title: 'Shop', lines: ['milk', 'bread'] };

describe('RecordEditing', () => {
  // `told` collects the field names that each undo or redo reports.
  const start = () => {
    const told: (readonly string[])[] = [];
    const editing = new RecordEditing<Note>((fields) => void told.push(fields));
    editing.open(note);
    return { editing, told };
  };
  // A push is no replaced text, so each call is an undo step of its own even though no time
  // passes.
  const add = (line: string) => (draft: Note) => void draft.lines.push(line);

  beforeEach(() => vi.useFakeTimers({ toFake: ['Date'] }));
  afterEach(() => vi.useRealTimers());

  it('takes a record from elsewhere as one edit, and shares what is the same', () => {
    const { editing, told } = start();
    const before = editing.value();
    editing.replace({ title: 'Trip', lines: ['milk', 'bread'], color: 'red' });
    // The new list is equal but another object, so `toBe` proves that the known one was kept.
    expect(editing.value()?.lines).toBe(before?.lines);
    expect(editing.dirty()).toBe(true);
    editing.undo();
    expect(editing.value()).toEqual(note);
    // More edits are counted than stored, but each field holds its stored value again.
    expect(editing.dirty()).toBe(false);
    expect(told).toEqual([['title', 'color']]);
    editing.redo();
    expect(editing.value()).toEqual({ ...note, title: 'Trip', color: 'red' });
  });

  it('keeps what is edited during a save, and what can be undone after it', () => {
    const { editing } = start();
    editing.edit(add('eggs'));
    // Taken between the two edits, so the save covers the eggs but not the tea.
    const moment = editing.moment();
    editing.edit(add('tea'));
    editing.noteStored({ ...note, lines: ['milk', 'bread', 'eggs'] }, moment);
    expect(editing.value()?.lines).toContain('tea');
    expect(editing.dirty()).toBe(true);

    // What the main process writes by itself arrives, and no undo takes it away.
    editing.noteStored({ title: 'Shop', lines: ['milk', 'bread', 'eggs', 'tea'], color: 'red' });
    expect(editing.dirty()).toBe(false);
    editing.undo();
    // The undo entry holds only `lines`, so the color that came with the save stays.
    expect(editing.value()).toEqual({ ...note, lines: ['milk', 'bread', 'eggs'], color: 'red' });
    expect(editing.dirty()).toBe(true);
  });

  it('starts anew with each record that is opened', () => {
    const { editing } = start();
    editing.edit(add('eggs'));
    // `false` means never stored, which makes the record dirty before any edit.
    editing.open({ ...note, title: 'Other' }, false);
    expect([editing.canUndo(), editing.dirty()]).toEqual([false, true]);
    editing.close();
    expect([editing.value(), editing.dirty()]).toEqual([null, false]);
  });
});
