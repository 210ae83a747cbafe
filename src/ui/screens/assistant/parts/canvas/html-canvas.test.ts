/*
 * Runs the canvas with its real document, preview and workbench against a fake bridge and a fake
 * IntersectionObserver. The tests act as the owner by setting inputs, as the browser through
 * tellSight, and as the user through buttons or the CanvasDocument. They then check what was
 * published over the bridge and what the outputs told: codeChange reports a change at once,
 * settled follows later or when the component is destroyed.
 */
import { getDebugNode } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { mermaidImageUrl } from '#shared/templates/diagram-markdown';

import { findControl } from '../../../../services/window.fixture';
import { installFakeBridge } from '../../../../services/window-bridge.fixture';
import { CanvasDocument } from './canvas-document';
import { HtmlCanvasComponent } from './html-canvas';
// It is loaded on demand, which takes its time on a busy machine.
import './canvas-workbench-dialog';

/**
 * Names a picture on the web, which is what brings up the notice with its button.
 */
const PICTURE = '<img src="https://pictures.test/?what-the-chat-knows">';

describe('qx-html-canvas', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  // Set when a component creates its observer, so it can be called only after show.
  let tellSight: (isIntersecting: boolean) => void;

  beforeEach(() => {
    bridge = installFakeBridge();
    let version = 0;
    // The id stays the same while the version rises, so a page published again gets a new address
    // for its frame: v=1, then v=2.
    bridge.answer('canvas:createPreview', () => ({
      id: 'one',
      url: `orvane-canvas://preview/one?v=${++version}`,
    }));
    class Sight {
      constructor(report: (entries: { isIntersecting: boolean }[]) => void) {
        tellSight = (isIntersecting) => report([{ isIntersecting }]);
      }
      /**
       * A real observer reports once soon after it starts. This one stays silent, so a canvas is
       * out of sight until a test says otherwise.
       */
      observe() {}
      disconnect() {}
    }
    vi.stubGlobal('IntersectionObserver', Sight);
  });
  afterEach(() => {
    // Comes first so that the components are destroyed while the fake bridge is still installed.
    TestBed.resetTestingModule();
    vi.unstubAllGlobals();
    bridge.remove();
  });

  async function show(source: string, artifactType = 'html') {
    const fixture = TestBed.createComponent(HtmlCanvasComponent);
    fixture.componentRef.setInput('source', source);
    fixture.componentRef.setInput('artifactType', artifactType);
    document.body.append(fixture.nativeElement);
    await fixture.whenStable();
    const changes: string[] = [];
    const settled: string[] = [];
    // Subscribed after the first rendering, so the lists hold what happens from then on.
    fixture.componentInstance.codeChange.subscribe((code) => changes.push(code));
    fixture.componentInstance.settled.subscribe((code) => settled.push(code));
    const canvas = fixture.debugElement.injector.get(CanvasDocument);
    return { fixture, canvas, changes, settled };
  }

  const published = () => bridge.payloadsOf('canvas:createPreview');
  const frame = () => document.querySelector('iframe');

  it('publishes a page while it is in sight, and lets it load nothing until the user asks', async () => {
    const { fixture } = await show(PICTURE);
    expect(published()).toEqual([]);
    tellSight(true);
    await vi.waitUntil(() => frame());
    expect(frame()?.getAttribute('sandbox')).toBe('');
    expect(published()).toEqual([expect.objectContaining({ isClosed: true })]);

    findControl('Load it').click();
    await vi.waitUntil(() => published().length === 2);
    // The second request carries the id from the first answer, so the page is replaced and not
    // added.
    expect(published()[1]).toMatchObject({ id: 'one', isClosed: false });

    // Another source takes the consent back, because it was given for the earlier page.
    fixture.componentRef.setInput('source', `${PICTURE} and more`);
    await vi.waitUntil(() => published().length === 3);
    expect(published()[2]).toMatchObject({ isClosed: true });

    // Out of sight the frame is removed, and coming back publishes the page a fourth time.
    tellSight(false);
    await fixture.whenStable();
    expect(frame()).toBeNull();
    tellSight(true);
    await vi.waitUntil(() => frame());
    expect(published()).toHaveLength(4);
  });

  it('keeps what the user wrote when a newer text comes, and goes back to that one', async () => {
    const { fixture, canvas, changes, settled } = await show('<p>one</p>');
    canvas.onCodeInput('<p>mine</p>');
    fixture.componentRef.setInput('source', '<p>two</p>');
    await fixture.whenStable();
    // The newer text has become the target of the way back, but an edited code is not overwritten.
    expect(canvas.code()).toBe('<p>mine</p>');
    // Stored, it comes back as the owner's: the way back stays.
    fixture.componentRef.setInput('source', '<p>mine</p>');
    await fixture.whenStable();
    findControl('Reset').click();
    // The first entry is the edit, the second the reset to the owner's newer text. The inputs set
    // in between report nothing.
    expect(changes).toEqual(['<p>mine</p>', '<p>two</p>']);
    expect(settled).toEqual([]);
    fixture.destroy();
    // Destroying the component hands over the last text without waiting. The edit before it was
    // replaced too soon to be stored.
    expect(settled).toEqual(['<p>two</p>']);
  });

  it('finds the way back after what was stored meanwhile, and never stores an empty page', async () => {
    const { fixture, canvas, settled } = await show('<p>one</p>');
    canvas.onCodeInput('<p>mine</p>\n');
    await vi.waitFor(() => expect(settled).toEqual(['<p>mine</p>\n']));
    // With the editor emptied, the returning text no longer matches the code. It is recognized by
    // what was stored last, compared without the line break at its end.
    canvas.onCodeInput('');
    fixture.componentRef.setInput('source', '<p>mine</p>');
    await fixture.whenStable();
    expect(canvas.initialHtml()).toBe('<p>one</p>');
    fixture.destroy();
    // Still the one entry from before: the empty text was not handed over on leaving either.
    expect(settled).toHaveLength(1);
  });

  it('takes over what was edited over the whole window', async () => {
    const { changes } = await show('<p>one</p>');
    findControl('Expand').click();
    const dialog = await vi.waitUntil(() => document.querySelector('qx-canvas-workbench-dialog'));
    // The dialog has its own CanvasDocument, so the edit is made there and reaches the canvas when
    // it is minimized.
    getDebugNode(dialog)?.injector.get(CanvasDocument).onCodeInput('<p>mine</p>');
    findControl('Minimize').click();
    await vi.waitFor(() => expect(changes).toEqual(['<p>mine</p>']));
  });

  it('draws Markdown without asking the servers of its pictures', async () => {
    const { fixture } = await show('# Plan\n![Map](https://a.test/?secret) <b>', 'markdown');
    const text = fixture.nativeElement.querySelector('[role=region]');
    expect(text.querySelector('img')).toBeNull();
    // The picture has become a link, so its server hears nothing until somebody follows it.
    expect(text.querySelector('a').textContent).toBe('Picture: Map');
    expect(text.textContent).toContain('<b>');
    expect(published()).toEqual([]);
  });

  it('draws the diagrams of a document itself', async () => {
    const address = mermaidImageUrl('flowchart LR\n  a[Offer] --> b[Order]');
    const { fixture } = await show(`# Plan\n![Flow](${address})`, 'markdown');
    const picture = () => fixture.nativeElement.querySelector('[role=region] img');
    expect(picture()).toBeNull();
    tellSight(true);
    // Drawing a diagram can take long. This wait ends before the limit of the whole test, so a
    // missing picture fails here.
    await vi.waitUntil(picture, { timeout: 20_000 });
    expect(picture().alt).toBe('Flow');
    // The source is a data address that holds the drawn SVG with the label of a node, so the
    // picture was not fetched from the address in the text.
    expect(decodeURIComponent(picture().src)).toMatch(/^data:image\/svg\+xml.*Offer/);
  }, 30_000);
});
