const UNTITLED = 'Untitled Workflow';

/** "Invoices Copy", then "Invoices Copy 2" and so on, also for the copy of a copy. */
export function nextWorkflowCopyName(sourceName: string, existingNames: readonly string[]): string {
  const root = (sourceName.trim() || UNTITLED).replace(/ copy( \d+)?$/i, '').trim() || UNTITLED;
  const taken = new Set(existingNames.map(comparable));
  for (let number = 1; ; number++) {
    const name = number === 1 ? `${root} Copy` : `${root} Copy ${number}`;
    if (!taken.has(comparable(name))) return name;
  }
}

function comparable(name: string): string {
  return name.trim().toLocaleLowerCase();
}
