/*
 * Shows a message with its buttons and sends back which one was pressed, together with the state
 * of the checkbox. Buttons are drawn in an order of their own, so each carries its original
 * position for the answer, while the arrow keys follow the drawn order.
 */
import { CircleAlert, CircleQuestionMark, Info, TriangleAlert } from 'lucide-static';

import type { MessageBoxSetup } from '../dialog-messages';
import { element, icon } from './element';

const SYMBOLS: Record<MessageBoxSetup['symbol'], string> = {
  info: Info,
  question: CircleQuestionMark,
  warning: TriangleAlert,
  error: CircleAlert,
};

export function showMessageBox(setup: MessageBoxSetup): void {
  const { symbol, message, detail, buttons, defaultButton, cancelButton, checkbox } = setup;
  const check = element('input', { type: 'checkbox' });
  // Without a checkbox text the input never enters the page and stays unchecked.
  const answer = (button: number) => panel.send({ button, checked: check.checked });

  // The way out stands first and the likely answer last, whatever order the buttons came in.
  const rank = (position: number) =>
    position === defaultButton ? 2 : position === cancelButton ? 0 : 1;
  // Save, Cancel, Discard with default 0 and cancel 1 rank 2, 0, 1 and are drawn as Cancel,
  // Discard, Save.
  const order = buttons
    .map((label, position) => ({ label, position }))
    .sort((a, b) => rank(a.position) - rank(b.position));
  const drawn = order.map(({ label, position }) =>
    element(
      'button',
      {
        type: 'button',
        className: `button ${position === defaultButton ? 'primary' : ''}`,
        onclick: () => answer(position),
      },
      label,
    ),
  );

  document.body.className = 'message-box';
  document.body.append(
    element(
      'main',
      { className: symbol, role: 'alertdialog', ariaLabel: message },
      icon(SYMBOLS[symbol]),
      element(
        'div',
        {},
        element('h1', {}, message),
        ...(detail ? [element('p', { className: 'detail' }, detail)] : []),
        ...(checkbox ? [element('label', { className: 'check' }, check, checkbox)] : []),
      ),
    ),
    element('footer', {}, ...drawn),
  );
  // The last button has the focus from the start, so Enter presses it.
  drawn.at(-1)?.focus();

  addEventListener('keydown', (event) => {
    if (event.key === 'Escape') answer(cancelButton);
    // A focused button reacts to Enter by itself; handling that here too would answer twice.
    if (event.key === 'Enter' && document.activeElement === check) answer(defaultButton);
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const current = drawn.findIndex((button) => button === document.activeElement);
    // Past either end there is no button, and the focus stays.
    if (step !== undefined && current >= 0) drawn[current + step]?.focus();
  });
}
