/*
 * Suppresses the browser's context menu unless the page has handled the event, and opens a popover
 * menu where the target is an editable field. Each opening builds a new menu from what the field
 * permits at that moment. A choice closes the menu, gives the focus back and then reports the
 * command; closing also removes the element.
 */
import type { TextEdit } from '#shared/bridge-messages';

/**
 * Decides only how the shortcuts are written; the menu does not listen for them.
 */
const isMac = /mac/i.test(navigator.userAgent);

const ENTRIES: readonly { edit: TextEdit; label: string; key: string }[] = [
  { edit: 'cut', label: 'Cut', key: 'X' },
  { edit: 'copy', label: 'Copy', key: 'C' },
  { edit: 'paste', label: 'Paste', key: 'V' },
  { edit: 'selectAll', label: 'Select all', key: 'A' },
];

/** In the theme of the page. Without one, as the system has it. */
const STYLE = `
  :host {
    position: fixed; inset: auto; margin: 0; padding: 4px; min-width: 176px; overflow: hidden;
    border: 1px solid var(--qx-border-strong, GrayText); border-radius: 10px;
    background: var(--qx-surface, Canvas); color: var(--qx-text, CanvasText);
    box-shadow: var(--qx-shadow-elevated, 0 8px 24px #0004);
    font: var(--qx-type-control, 13px) var(--qx-font-sans, system-ui);
  }
  button {
    display: flex; justify-content: space-between; gap: 24px; width: 100%; min-height: 30px;
    align-items: center; padding: 4px 8px; border: 0; border-radius: 6px; outline: 0;
    background: none; color: inherit; font: inherit;
  }
  button:is(:hover, :focus) { background: var(--qx-hover, #8883); }
  button:disabled { opacity: 0.5; background: none; }
  kbd { color: var(--qx-text-muted, GrayText); font: inherit; }`;

/** Gives text fields a menu of their own in place of the browser's. */
export function offerTextMenu(edit: (command: TextEdit) => void): void {
  addEventListener('contextmenu', (event) => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    // The first entry is the innermost element, even in an open shadow root, where the event's own
    // target would be the host.
    const [target] = event.composedPath();
    if (target instanceof HTMLElement && isEditable(target)) openMenu(target, event, edit);
  });
}

/**
 * Browsers report an unknown type as `text`, so it is enough to list the exceptions.
 */
const WITHOUT_TEXT = /^(button|checkbox|color|file|image|radio|range|reset|submit)$/;

function isEditable(target: HTMLElement): boolean {
  if (target instanceof HTMLInputElement) return !WITHOUT_TEXT.test(target.type);
  return target instanceof HTMLTextAreaElement || target.isContentEditable;
}

function openMenu(
  field: HTMLElement,
  { clientX, clientY }: MouseEvent,
  edit: (command: TextEdit) => void,
): void {
  // Read before the menu takes the focus from the field.
  const allowed = allowedEdits(field);
  const menu = document.createElement('div');
  // The browser closes such a popover on Escape or a click elsewhere, so cleaning up belongs in
  // the toggle listener.
  menu.popover = 'auto';
  menu.role = 'menu';
  menu.ariaLabel = 'Text';
  // Styles of the page do not reach the buttons in here, but its custom properties are inherited,
  // which is how the theme gets in.
  const content = menu.attachShadow({ mode: 'open' });
  const style = document.createElement('style');
  style.textContent = STYLE;
  const buttons = ENTRIES.map(({ edit: command, label, key }) => {
    const button = document.createElement('button');
    const keys = document.createElement('kbd');
    keys.textContent = `${isMac ? '⌘' : 'Ctrl+'}${key}`;
    button.role = 'menuitem';
    button.disabled = !allowed[command];
    button.append(label, keys);
    button.onclick = () => {
      menu.hidePopover();
      // The command names no field, so the focus has to be back before it is reported.
      field.focus();
      edit(command);
    };
    return button;
  });
  content.append(style, ...buttons);
  menu.addEventListener('keydown', (event) => {
    // Keeps keys pressed in the menu from listeners further up the page.
    event.stopPropagation();
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step === undefined) return;
    event.preventDefault();
    const usable = buttons.filter(({ disabled }) => !disabled);
    const current = usable.findIndex((button) => button === content.activeElement);
    // The remainder keeps its sign and `at` counts negatives from the end. With four usable
    // entries, up from 0 gives -1, the last one, and down from 3 gives 4 % 4 = 0.
    usable.at((current + step) % usable.length)?.focus();
  });
  menu.addEventListener('toggle', ({ newState }) => {
    if (newState === 'open') return;
    menu.remove();
    // Focus on the body means that nothing else has taken it. A field that the user clicked to
    // close the menu keeps it.
    if (document.activeElement === document.body) field.focus();
  });
  // What lies outside of a modal dialog cannot be used.
  (field.closest('dialog') ?? document.body).append(menu);
  menu.showPopover();
  // The menu has a size only once it is shown. In a window 800 wide, a menu of 180 opened at 700
  // moves to 616, which leaves a margin of 4.
  menu.style.left = `${Math.min(clientX, innerWidth - menu.offsetWidth - 4)}px`;
  menu.style.top = `${Math.min(clientY, innerHeight - menu.offsetHeight - 4)}px`;
  buttons.find(({ disabled }) => !disabled)?.focus();
}

function allowedEdits(field: HTMLElement): Readonly<Record<TextEdit, boolean>> {
  const isInput = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
  const canWrite = !isInput || (!field.readOnly && !field.disabled);
  // Inputs keep a selection of their own. Types without one, such as `number`, give null twice and
  // count as having nothing selected.
  const hasSelection = isInput
    ? field.selectionStart !== field.selectionEnd
    : getSelection()?.isCollapsed === false;
  // Text in a password field can be neither copied nor cut, as cutting depends on this too.
  const canCopy = hasSelection && !(isInput && field.type === 'password');
  return { cut: canCopy && canWrite, copy: canCopy, paste: canWrite, selectAll: true };
}
