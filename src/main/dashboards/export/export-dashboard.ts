import type { DesktopWindow } from '../../../desktop/desktop';
import { recordAudit } from '../../audit/audit';
import { saveExport } from '../../documents/save-export';
import { capturePage, type PageSize } from './capture-page';
import { joinTiles, printTiles } from './page-tiles';

/** Of the page that shows the dashboard, in CSS pixels. */
interface ExportRequest extends PageSize {
  readonly name: string;
  readonly format: 'pdf' | 'png';
}

type Saved = { readonly path: string } | null;

const DRAWN = {
  png: { draw: joinTiles, title: 'Export dashboard as an image' },
  pdf: { draw: printTiles, title: 'Export dashboard as PDF' },
};

/** Saves the page of a window as it looks, at its full height. Null when the user cancels. */
export async function exportDashboard(
  window: DesktopWindow,
  { name, format, width, height }: ExportRequest,
): Promise<Saved> {
  const { draw, title } = DRAWN[format];
  const content = await draw(await capturePage(window, { width, height }));
  const saved = await saveExport(`${safeName(name)}.${format}`, content, { title, window });
  if (saved) {
    recordAudit({ action: 'Dashboard Exported', newValue: { name, format, path: saved.path } });
  }
  return saved;
}

/** Spreadsheets take a text for UTF-8 only when it begins with this mark. */
const BYTE_ORDER_MARK = '\uFEFF';

/** Saves the data of a widget. Null when the user cancels. */
export const saveWidgetData = (
  window: DesktopWindow,
  {
    name,
    extension,
    content,
  }: { readonly name: string; readonly extension: 'csv' | 'json'; readonly content: string },
): Promise<Saved> =>
  saveExport(
    `${safeName(name)}.${extension}`,
    extension === 'csv' ? BYTE_ORDER_MARK + content : content,
    { title: `Download data as ${extension.toUpperCase()}`, window },
  );

/** A name that every system takes for a file. */
const safeName = (name: string): string =>
  name
    .replace(/[\\/:*?"<>|]+/g, '-')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 120) || 'dashboard';
