import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import { createCanvas, loadImage } from '@napi-rs/canvas';
import { expect, it, vi } from 'vitest';

import type { PagePart } from '../../../desktop/desktop';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { auditRepo } from '../../database/repos/audit-repo';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { exportDashboard, saveWidgetData } from './export-dashboard';

const folder = useTemporaryDatabase();
const desktop = useWorkerPrograms(folder, { pictures: './pictures/entry.ts' });

/** A window whose pictures are as large as those of a screen with that many pixels to a CSS pixel. */
function windowWith(ratio: number) {
  const window = desktop.windows.create({
    width: 800,
    height: 600,
    title: 'Sales',
    background: '#ffffff',
    bridge: true,
  });
  window.answerScript = () => ratio;
  const parts: PagePart[] = [];
  // Notes the parts asked for, then answers each with a picture of width × ratio × scale pixels,
  // as a real screen of that density would.
  window.captureParts = async (_size, wanted) => {
    parts.push(...wanted);
    return wanted.map(({ width, height, scale }) =>
      createCanvas(width * ratio * scale, height * ratio * scale).toBuffer('image/png'),
    );
  };
  return { window, parts };
}

const page = { name: 'Q3: Sales / Ops?', width: 400, height: 2500 };

it('saves the whole page as a sharp picture, in parts that graphics cards can draw', async () => {
  const path = join(folder, 'sales.png');
  // These parts fill up although the export below is cancelled, because the page is captured and
  // drawn before the dialog asks for a path.
  const { window, parts } = windowWith(1);
  expect(await exportDashboard(window, { ...page, format: 'png' })).toBeNull();
  expect(auditRepo.list(1)).toEqual([]);

  desktop.dialogs.answerSave = ({ proposedPath }) =>
    proposedPath === 'Q3- Sales - Ops-.png' ? path : undefined;
  // The file has two pixels to a CSS pixel whatever the screen's ratio: 400 × 2500 becomes 800 ×
  // 5000.
  for (const ratio of [1, 1.25, 2]) {
    const request = { ...page, format: 'png' } as const;
    expect(await exportDashboard(windowWith(ratio).window, request)).toEqual({ path });
    const { width, height } = await loadImage(readFileSync(path));
    expect([width, height]).toEqual([800, 5000]);
  }
  expect(Math.max(...parts.map((part) => part.height * part.scale))).toBeLessThan(4096);
  expect(auditRepo.list(1)).toMatchObject([{ action: 'Dashboard Exported' }]);
  const lost = windowWith(1).window;
  lost.captureParts = () => Promise.reject(new Error('The window has closed.'));
  await expect(exportDashboard(lost, { ...page, format: 'png' })).rejects.toThrow('has closed');
});

it('saves the page as a PDF of one page', async () => {
  const print = vi.spyOn(desktop.system, 'printToPdf');
  desktop.dialogs.answerSave = ({ title }) =>
    title === 'Export dashboard as PDF' ? join(folder, 'sales.pdf') : undefined;
  expect(await exportDashboard(windowWith(1).window, { ...page, format: 'pdf' })).not.toBeNull();
  const [html = ''] = print.mock.calls[0] ?? [];
  expect(html).toContain('@page { size: 400px 2500px; margin: 0 }');
  // Positions count picture pixels: at density 2 the second tile's 4000px is shrunk by the zoom to
  // 2000 CSS pixels.
  expect(html.match(/left: \d+px; top: \d+px/g)).toEqual([
    'left: 0px; top: 0px',
    'left: 0px; top: 4000px',
  ]);
});

it('saves the data of a widget so that spreadsheets read it right', async () => {
  const path = join(folder, 'data');
  desktop.dialogs.answerSave = () => path;
  const { window } = windowWith(1);
  await saveWidgetData(window, { name: 'Städte', extension: 'csv', content: 'Köln' });
  expect(readFileSync(path, 'utf8')).toBe('\uFEFFKöln');
  // JSON goes without the byte order mark, which JSON.parse would reject.
  await saveWidgetData(window, { name: 'Städte', extension: 'json', content: '{}' });
  expect(readFileSync(path, 'utf8')).toBe('{}');
});
