import { loadEditor } from './code-editor';

/** Readies the page of a test for editors: all that they load is there, and nothing is laid out. */
export async function prepareEditors(): Promise<void> {
  Element.prototype.scrollIntoView = () => undefined;
  Range.prototype.getClientRects = () => document.createElement('i').getClientRects();
  const [{ languageOf }] = await Promise.all([loadEditor(), import('./mirror/find-panel')]);
  await Promise.all(['a.ts', 'a.md'].map(languageOf));
}
