import { isRecord, plainText, readExactJson } from '#shared/workflow/json-value';

/** No workflow is larger. Reading such a file would only hold up the window. */
const LARGEST_FILE = 20_000_000;
/** Steps within steps take three each. What lies deeper could not even be written down again. */
const MOST_LEVELS = 200;

/** The text of the file that the user chose, which can then be chosen again. None without a choice. */
export async function takeFileText(chooser: HTMLInputElement): Promise<string | undefined> {
  const [file] = chooser.files ?? [];
  chooser.value = '';
  if (!file) return undefined;
  if (file.size > LARGEST_FILE) throw new Error('The file is larger than 20 MB.');
  return file.text();
}

/** What the text of a file holds, whether it is a workflow or not. Throws what is wrong with it. */
export function parseWorkflowFile(text: string): unknown {
  const value = readExactJson(text);
  let level = [value];
  for (let depth = 0; level.length > 0; depth++) {
    if (depth > MOST_LEVELS) throw new Error(`It has more than ${MOST_LEVELS} levels.`);
    level = level.flatMap((each) => (each instanceof Object ? Object.values(each) : []));
  }
  return value;
}

/** What a file with a definition is called and holds. It can be imported again. */
export function workflowFile(definition: unknown): [name: string, text: string] {
  const id = isRecord(definition) ? plainText(definition['id']) : '';
  const name = id.replaceAll(/[^\w.-]/g, '-') || 'workflow';
  return [`${name}.json`, JSON.stringify(definition, null, 2)];
}
