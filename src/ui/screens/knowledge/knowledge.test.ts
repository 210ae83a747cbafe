import { TestBed } from '@angular/core/testing';

import type { KnowledgeDocument, KnowledgeIndexStatus } from '#shared/records/knowledge';

import { layOutLists } from '../../kit/list/list-view.fixture';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../services/window.fixture';
import { windowProviders } from '../../shell/window-providers';
// The page loads them on demand, which takes its time on a busy machine.
import './details/knowledge-detail-dialog';
import './index/index-dialog';
import KnowledgeComponent from './knowledge';

const entry = (id: string, status: KnowledgeIndexStatus = 'indexed') =>
  ({
    id,
    title: `Document ${id}`,
    source: 'file',
    uri: `${id}.pdf`,
    tags: ['rag'],
    chunkCount: 3,
    createdAt: '2027-01-01T00:00:00.000Z',
    updatedAt: '2027-01-01T00:00:00.000Z',
    index: { status, indexError: null, indexedAt: null },
    embeddingSelection: null,
    enhanceWithAi: true,
    verbatimPassageLimit: 3,
  }) as unknown as KnowledgeDocument;

const models = ['small', 'large'].map((model) => ({
  providerId: 'p',
  model,
  label: model,
  providerLabel: 'Local',
}));

describe('qx-knowledge', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let library: KnowledgeDocument[];
  let takeBackHeight: () => void;
  beforeEach(() => {
    takeBackHeight = layOutLists();
    bridge = installFakeBridge();
    library = [entry('a'), entry('b', 'failed'), entry('c', 'reindex_required')];
    bridge.answer('knowledge:list', () => library);
    bridge.answer('knowledge:embeddingModels', () => models);
    bridge.answer('knowledge:filesAt', ({ paths }) => ({ filePaths: paths, skipped: [] }));
  });
  afterEach(() => {
    takeBackHeight();
    bridge.remove();
  });

  async function open() {
    TestBed.configureTestingModule({ providers: [...windowProviders] });
    const fixture = TestBed.createComponent(KnowledgeComponent);
    const page: HTMLElement = fixture.nativeElement;
    document.body.append(page);
    const settle = async () => {
      await new Promise((resolve) => setTimeout(resolve, 20));
      await fixture.whenStable();
    };
    await settle();
    return {
      page,
      settle,
      toasts: shownToasts,
      async click(name: string) {
        (await vi.waitFor(() => findControl(name))).click();
        await settle();
      },
      async drop(...names: string[]) {
        const event = new Event('drop', { bubbles: true, cancelable: true });
        const files = names.map((name) => new File(['x'], name));
        Object.defineProperty(event, 'dataTransfer', { value: { files, types: ['Files'] } });
        page.querySelector('qx-collection')?.dispatchEvent(event);
        await settle();
      },
    };
  }

  it('takes in what is dropped on it, and tells which files are not ready', async () => {
    bridge.answer('knowledge:ingestFiles', () => {
      library = [entry('d'), entry('e', 'failed'), ...library];
      return {
        documents: library,
        created: 2,
        createdIds: ['d', 'e'],
        skipped: [
          { path: 'e.md', reason: 'The model is asleep.' },
          ...['f.md', 'g.md', 'h.md', 'i.md'].map((path) => ({ path, reason: 'Unreadable.' })),
        ],
      };
    });
    const { page, drop, click, toasts } = await open();
    await drop('d.md', 'e.md');
    expect(page.querySelector('qx-add-panel')?.textContent).toContain('/files/d.md');
    await click('Save');
    expect(bridge.payloadsOf('knowledge:ingestFiles')).toMatchObject([
      {
        filePaths: ['/files/d.md', '/files/e.md'],
        embeddingSelection: { providerId: 'p', model: 'small' },
      },
    ]);
    expect(toasts()).toEqual([
      'Knowledge added: 1 document(s) ready for retrieval.',
      'Saved, but not ready for retrieval: e.md: The model is asleep. Skipped, too: f.md, g.md, h.md, 1 more.',
    ]);
    expect(page.querySelector('qx-add-panel')).toBeNull();
    expect(page.textContent).toContain('Document d');
  });

  it('keeps what was entered when no file could be taken in', async () => {
    bridge.answer('knowledge:ingestFiles', () => ({
      documents: library,
      created: 0,
      createdIds: [],
      skipped: [{ path: 'a.md', reason: 'No readable text found.' }],
    }));
    const { page, drop, click } = await open();
    await drop('a.md');
    await click('Save');
    const panel = page.querySelector('qx-add-panel')?.textContent;
    expect(panel).toContain('/files/a.md');
    expect(panel).toContain('No readable text found.');
  });

  it('takes in a large folder in groups, and says what only its words find', async () => {
    const filePaths = Array.from({ length: 170 }, (_, at) => `/files/all/${at}.md`);
    const skipped = [{ path: 'photo.png', reason: 'Unsupported file type.' }];
    bridge.answer('knowledge:filesAt', () => ({ filePaths, skipped }));
    const index = { status: 'indexed', indexError: 'Found by its words only.' };
    let calls = 0;
    bridge.answer('knowledge:ingestFiles', () => {
      if (++calls === 2) throw new Error('Stopped.');
      const id = `d${calls}`;
      library = [{ ...entry(id), index } as KnowledgeDocument, ...library];
      return { documents: library, created: 1, createdIds: [id], skipped: [] };
    });
    const { page, drop, click, toasts } = await open();
    await drop('all');
    expect(page.querySelector('qx-add-panel')?.textContent).toContain('photo.png: Unsupported');
    await click('Save');
    expect(page.querySelectorAll('qx-add-panel li')).toHaveLength(90);
    await click('Save');
    const sent = bridge.payloadsOf('knowledge:ingestFiles') as { filePaths: string[] }[];
    expect(sent).toMatchObject([
      { start: 0, total: 170 },
      { start: 80, total: 170 },
      { start: 0, total: 90 },
      { start: 80, total: 90 },
    ]);
    expect(sent.map((each) => each.filePaths.length)).toEqual([80, 80, 80, 10]);
    expect(toasts()[0]).toContain('indexed by words');
    expect(page.textContent).toContain('Indexed by words');
  });

  it('replaces no file while typed changes wait', async () => {
    bridge.answer('knowledge:get', () => ({ ...entry('a'), content: 'All of it.' }));
    const { page, click } = await open();
    page.querySelector<HTMLElement>('qx-virtual-list [role=row]')?.click();
    await click('Edit');
    const title = document.querySelector<HTMLInputElement>('qx-knowledge-detail-dialog input')!;
    title.value = 'Rules';
    title.dispatchEvent(new Event('input'));
    await click('Replace file');
    expect(bridge.payloadsOf('knowledge:selectFiles')).toEqual([]);
    expect(document.querySelector('#replace-file')?.textContent).toContain('Save your changes');
  });

  it('follows what is being indexed, and reads the list when it is done', async () => {
    const { page, settle } = await open();
    expect(page.textContent).toContain('Index 2 pending');
    const tell = async (status: 'indexing' | 'indexed', chunks: number) => {
      const message = 'Embedding chunk 2 of 4…';
      const progress = { documentId: 'b', status, chunks, totalChunks: 4, message };
      bridge.tell('event:knowledge-index-progress', progress);
      await settle();
    };
    library = [entry('a'), entry('b', 'indexing'), entry('c', 'reindex_required')];
    await tell('indexing', 1);
    expect(page.textContent).toContain('Indexing 25%');
    library = [entry('a'), entry('b'), entry('c', 'reindex_required')];
    await tell('indexed', 4);
    await vi.waitFor(() => expect(page.textContent).toContain('Index 1 pending'));
    expect(page.textContent).not.toContain('Indexing 25%');
  });

  it('changes the title, the tags and the way of answering together', async () => {
    bridge.answer('knowledge:get', () => ({ ...entry('a'), content: 'All of it.' }));
    bridge.answer('knowledge:update', () => library);
    const { page, click, toasts } = await open();
    page.querySelector<HTMLElement>('qx-virtual-list [role=row]')?.click();
    await click('Edit');
    const dialog = document.querySelector('qx-knowledge-detail-dialog')!;
    const [title, tags] = dialog.querySelectorAll<HTMLInputElement>('input.qx-input');
    for (const [field, text] of [
      [title, ' Rules '],
      [tags, 'a, , b ,'],
    ] as const) {
      field!.value = text;
      field!.dispatchEvent(new Event('input'));
    }
    dialog.querySelector<HTMLElement>('input[type=checkbox]')?.click();
    await click('Save changes');
    expect(bridge.payloadsOf('knowledge:update')).toEqual([
      { id: 'a', title: 'Rules', tags: ['a', 'b'], enhanceWithAi: false, verbatimPassageLimit: 3 },
    ]);
    expect(toasts()).toEqual(['Knowledge updated: ']);
  });

  it('offers the model that a document was indexed with', async () => {
    library = [{ ...entry('a'), embeddingSelection: { providerId: 'p', model: 'large' } }];
    bridge.answer('knowledge:indexDocument', () => ({ activated: false, error: 'Too long.' }));
    const { click, toasts } = await open();
    await click('Actions for Document a');
    await click('Reindex');
    await click('Reindex');
    expect(bridge.payloadsOf('knowledge:indexDocument')).toEqual([
      { id: 'a', embeddingSelection: { providerId: 'p', model: 'large' } },
    ]);
    expect(toasts()).toEqual(['Indexing Failed: Too long.']);
  });
});
