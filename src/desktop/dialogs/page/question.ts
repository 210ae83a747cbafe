import { element } from './element';

/** Asks within the dialog. The answer is the text of the field, or undefined when refused. */
export function ask(question: {
  readonly title: string;
  readonly detail?: string;
  readonly accept: string;
  readonly isDangerous?: boolean;
  /** A text to begin with; without it the question has no field. */
  readonly text?: string;
}): Promise<string | undefined> {
  const field = element('input', {
    type: 'text',
    className: 'field',
    value: question.text ?? '',
    ariaLabel: question.title,
    spellcheck: false,
  });
  const refuse = element('button', { type: 'submit', className: 'button', value: 'no' }, 'Cancel');
  const accept = element(
    'button',
    { type: 'submit', className: `button ${question.isDangerous ? 'danger' : 'primary'}` },
    question.accept,
  );
  const dialog = element(
    'dialog',
    { ariaLabel: question.title },
    element(
      'form',
      { method: 'dialog' },
      element('h1', {}, question.title),
      ...(question.detail ? [element('p', {}, question.detail)] : []),
      ...(question.text === undefined ? [] : [field]),
      element('footer', {}, refuse, accept),
    ),
  );
  accept.value = 'yes';
  document.body.append(dialog);
  dialog.showModal();
  if (question.text === undefined) (question.isDangerous ? refuse : accept).focus();
  else field.select();
  // Enter in a field presses the first button of its form, which is the way out.
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    accept.click();
  });
  dialog.addEventListener('keydown', (event) => event.stopPropagation());

  return new Promise((resolve) => {
    dialog.addEventListener('close', () => {
      dialog.remove();
      resolve(dialog.returnValue === 'yes' ? field.value : undefined);
    });
  });
}
