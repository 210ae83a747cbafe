const LONGEST = 80;

/** The name of the variable that holds a reference file: "cv path" becomes `cvPath`. */
export function referenceVariable(text: string): string {
  if (!text.trim()) return '';
  const name = text
    .trim()
    .replace(/[^\w$]+([\w$])/g, (_, next: string) => next.toUpperCase())
    .replace(/[^\w$]+/g, '');
  return (/^[a-z_$]/i.test(name) ? name : `file${name}`).slice(0, LONGEST);
}
