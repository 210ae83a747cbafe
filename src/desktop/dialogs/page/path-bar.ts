/*
 * Builds a bar with two faces, never shown together: a row of step buttons, and a text field
 * holding a path. Showing a folder rebuilds the steps and remembers the path, which a later edit
 * starts from. Clicking a step or typing a path only reports to the callbacks; the bar itself
 * changes once its own `show` is called.
 */
import type { Place } from '../dialog-messages';
import { element, icon } from './element';
import { placeSymbols } from './places-list';

/** Shows the way to the folder, each step a button, and turns into a text field to type a path. */
export function createPathBar(show: (path: string) => void, type: (text: string) => void) {
  let folder = '';
  const steps = element('div', { className: 'steps' });
  const field = element('input', {
    type: 'text',
    className: 'field',
    hidden: true,
    spellcheck: false,
    ariaLabel: 'Path of a folder or file',
  });
  const bar = element('nav', { className: 'path-bar', ariaLabel: 'Path' }, steps, field);

  function edit(text = folder): void {
    steps.hidden = true;
    field.hidden = false;
    field.value = text;
    field.focus();
    // The whole path is selected so that typing replaces it; another text keeps the caret at its
    // end, so typing goes on from there.
    if (text === folder) field.select();
  }

  function stop(): void {
    field.hidden = true;
    steps.hidden = false;
  }

  steps.addEventListener('click', (event) => {
    if (event.target === steps) edit();
  });
  field.addEventListener('blur', () => {
    // The field keeps its text while the user looks something up in another window.
    if (document.activeElement !== field) stop();
  });
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    event.stopPropagation();
    if (event.key === 'Enter') type(field.value);
    field.blur();
  });

  return {
    element: bar,
    edit,
    show(path: string, trail: readonly Place[]): void {
      folder = path;
      steps.replaceChildren(
        ...trail.map(({ label, path: target, symbol }, index) =>
          element(
            'button',
            {
              type: 'button',
              className: 'step',
              title: target,
              ariaCurrent: String(index === trail.length - 1),
              // This calls the callback given to `createPathBar`, not the method around it, whose
              // name is no variable here.
              onclick: () => show(target),
            },
            ...(index === 0 ? [icon(placeSymbols[symbol])] : []),
            label,
          ),
        ),
      );
      steps.scrollLeft = steps.scrollWidth;
    },
  };
}
