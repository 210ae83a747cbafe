import { isRecord, plainText } from '#shared/workflow/json-value';

import { download } from '../analytics/deliver';

/** No workflow is larger. Reading such a file would only hold up the window. */
const LARGEST_FILE = 20_000_000;

/** The text of the file that the user chose, which can then be chosen again. None without a choice. */
export async function takeFileText(chooser: HTMLInputElement): Promise<string | undefined> {
  const [file] = chooser.files ?? [];
  chooser.value = '';
  if (!file) return undefined;
  if (file.size > LARGEST_FILE) throw new Error('The file is larger than 20 MB.');
  return file.text();
}

/** Gives the user a definition as a file, named after its id, that can be imported again. */
export function saveWorkflowFile(definition: unknown): void {
  const id = isRecord(definition) ? plainText(definition['id']) : '';
  const name = id.replaceAll(/[^\w.-]/g, '-') || 'workflow';
  download(`${name}.json`, 'application/json', JSON.stringify(definition, null, 2));
}
