/*
 * Checks what the export card says about a file and which actions it passes on. draw() sets the
 * inputs by name, collects the emitted actions in a list, and reads the buttons anew at each call,
 * so labels are those of the last rendering. The test plays the part of the surrounding screen: it
 * sets busyAction itself, as the card only reports a click.
 */
import { TestBed } from '@angular/core/testing';

import { ExportResultCardComponent } from './export-result-card';

const file = { path: '/exports/a.jsonl', fileName: 'a.jsonl', directory: '/exports', bytes: 2048 };

async function draw(inputs: Record<string, unknown>) {
  const fixture = TestBed.createComponent(ExportResultCardComponent);
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  const acts: string[] = [];
  fixture.componentInstance.act.subscribe((action) => acts.push(action));
  await fixture.whenStable();
  const element = fixture.nativeElement as HTMLElement;
  const buttons = () => [...element.querySelectorAll<HTMLElement>('.actions button')];
  return {
    fixture,
    element,
    acts,
    buttons,
    labels: () => buttons().map((b) => b.textContent.trim()),
  };
}

describe('qx-export-result-card', () => {
  // Without a count of entries only the size is shown, and a name without an ending gets the kind
  // "FILE".
  it.each([
    [{ ...file, entries: 1 }, 'JSONL', '1 entry · 2.0 KB'],
    [{ ...file, entries: 1200 }, 'JSONL', `${(1200).toLocaleString()} entries · 2.0 KB`],
    [{ ...file, fileName: 'report' }, 'FILE', '2.0 KB'],
  ])('names %j', async (shown, kind, meta) => {
    const { element } = await draw({ file: shown });
    expect(element.querySelector('.qx-badge')?.textContent).toBe(kind);
    expect(element.querySelector('.file p span')?.textContent).toBe(`${meta} ·`);
  });

  it('runs one action at a time, and says that it copied this file', async () => {
    const { fixture, acts, buttons, labels } = await draw({ file, canPreview: false });
    expect(labels()).toEqual(['Show in folder', 'Copy path']);
    buttons()[1]?.click();
    fixture.componentRef.setInput('busyAction', 'copy');
    await fixture.whenStable();
    expect(labels()[1]).toBe('Copied');
    // With busyAction set this click emits nothing, so the list below holds only the copy.
    buttons()[0]?.click();
    expect(acts).toEqual(['copy']);
    // Equal content in a new object counts as another file, so "Copied" goes at once, without
    // waiting for the card's timer.
    fixture.componentRef.setInput('file', { ...file });
    await fixture.whenStable();
    expect(labels()[1]).toBe('Copy path');
  });
});
