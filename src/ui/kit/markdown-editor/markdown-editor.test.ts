/*
 * Runs the whole editor in the page and works it as a user does, by the titles of its buttons.
 * `open` renders it, records each text it emits and waits for the code editor, which may appear
 * later than the component is stable.
 */
import { TestBed } from '@angular/core/testing';

import { prepareEditors } from '../code-editor/code-editor.fixture';
import { MarkdownEditorComponent } from './markdown-editor';

describe('qx-markdown-editor', () => {
  beforeAll(prepareEditors);

  async function open(value: string, readOnly = false) {
    const fixture = TestBed.createComponent(MarkdownEditorComponent);
    fixture.componentRef.setInput('value', value);
    fixture.componentRef.setInput('readOnly', readOnly);
    const page: HTMLElement = fixture.nativeElement;
    document.body.append(page);
    const texts: string[] = [];
    fixture.componentInstance.valueChange.subscribe((text) => texts.push(text));
    await fixture.whenStable();
    await vi.waitFor(() => expect(page.querySelector('.cm-content')).not.toBeNull());
    return {
      page,
      texts,
      async click(label: string) {
        // Searched anew for each click, since changing the mode or opening the outline adds and
        // removes buttons.
        const buttons = [...page.querySelectorAll('button')];
        const button = buttons.find((each) => each.title === label);
        expect(button, label).toBeDefined();
        button?.click();
        await fixture.whenStable();
      },
      preview: () => page.querySelector('.preview'),
    };
  }

  it('adds a section to a text that is only previewed, and loses nothing of it', async () => {
    const { page, texts, click, preview } = await open('# Plan\n\n## Later');
    await click('Preview');
    expect(page.querySelector('qx-code-editor')).toBeNull();
    expect(preview()?.querySelector('h2')?.textContent).toBe('Later');

    await click('Document outline & table of contents');
    // There is no editor in preview mode, so the jump first switches to the split view and acts
    // after the next render.
    await click('Jump to line 3');
    await click('Insert Notes section');
    // Exactly one emitted text: the jump alone must not report a change.
    await vi.waitFor(() => expect(texts).toHaveLength(1));
    expect(texts[0]).toMatch(/^# Plan\n\n## Later\n\n## Notes\n- Security/);
    await vi.waitFor(() => expect(preview()?.textContent).toContain('Security'));
  });

  it('leaves a text alone that can only be read', async () => {
    const { page, click } = await open('', true);
    expect(page.querySelector<HTMLButtonElement>('[title="Heading 1"]')?.disabled).toBe(true);
    await click('Document outline & table of contents');
    expect(page.textContent).not.toContain('Add standard section');
    // An empty text takes no time to read, while a single word would already give one minute.
    expect(page.textContent).toContain('~0m read');
    // Changing the view remains possible when the text can only be read.
    await click('Split view');
    expect(page.textContent).toContain('Nothing to preview yet.');
  });
});
