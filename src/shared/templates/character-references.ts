/**
 * Replaces the character references of a text ("&amp;", "&#65;", "&#x41;"). `named` gives the
 * character of a name; a reference that stands for no character stays as it is.
 */
export function decodeReferences(
  text: string,
  named: (name: string) => string | undefined,
): string {
  return text.replace(
    /&(?:#(\d+)|#[xX]([\dA-Fa-f]+)|([A-Za-z]+));/g,
    (reference: string, decimal?: string, hexadecimal?: string, name?: string) => {
      if (name) return named(name) ?? reference;
      const code = decimal ? Number(decimal) : parseInt(hexadecimal ?? '', 16);
      return code <= MAX_CODE_POINT ? String.fromCodePoint(code) : reference;
    },
  );
}

const MAX_CODE_POINT = 0x10ffff;
