const MOST_CHARACTERS = 200;

let held = '';

/** What was edited in the main window and not stored yet, as the user calls it. */
export const unsavedEdits = {
  /** Empty when a quit would lose nothing. */
  what: () => held,
  hold(what: string): void {
    held = what.slice(0, MOST_CHARACTERS);
  },
};
