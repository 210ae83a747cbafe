type Keys = Readonly<Record<string, () => void>>;

/** Binds keys, written like "control+shift+n", for the whole dialog. */
export function bindKeys(keys: {
  readonly everywhere: Keys;
  readonly inText: Keys;
  /** Keys that write or move within a text while the user types one. */
  readonly outsideText: Keys;
}): void {
  addEventListener('keydown', (event) => {
    const place = event.target instanceof HTMLInputElement ? keys.inText : keys.outsideText;
    const pressed = nameOf(event);
    const action = keys.everywhere[pressed] ?? place[pressed];
    if (!action) return;
    event.preventDefault();
    action();
  });
}

function nameOf({ key, altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent): string {
  const modifiers = [
    altKey ? 'alt+' : '',
    ctrlKey || metaKey ? 'control+' : '',
    // Many keyboards need it for signs such as "/".
    shiftKey && /\w/.test(key) ? 'shift+' : '',
  ];
  return modifiers.join('') + key.toLowerCase();
}
