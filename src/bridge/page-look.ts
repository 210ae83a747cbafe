/*
 * Keeps the latest look in `current` and writes it into the document's head, at once if there is
 * one and again when the document has been parsed.
 */
import { LOOK_EVENT, type PageLook, type PageSetup } from '#shared/bridge-messages';

/** Keeps the title that the window was given, and shows its icon and the colour of its title bar. */
export function keepLook({ title, look }: PageSetup): void {
  let current: PageLook = { title, ...look };
  addEventListener('DOMContentLoaded', () => show(current));
  addEventListener(LOOK_EVENT, (event) => {
    if (!(event instanceof CustomEvent)) return;
    // The new look replaces the old one whole, yet a part that it leaves out keeps its element,
    // since `show` skips what is undefined.
    current = { title, ...event.detail };
    if (document.head) show(current);
  });
}

function show({ title, icon, titleBarColor }: PageLook): void {
  if (title !== undefined && title !== document.title) keepTitle(title);
  if (titleBarColor !== undefined) {
    replace('meta[name=theme-color]', 'meta', { name: 'theme-color', content: titleBarColor });
  }
  if (icon !== undefined) replace('link[rel~=icon]', 'link', { rel: 'icon', href: icon });
}

/** Whatever the page calls itself. */
function keepTitle(title: string): void {
  // An earlier call may have left its own property here, whose empty setter would swallow the
  // assignment below.
  Reflect.deleteProperty(document, 'title');
  document.title = title;
  // Being configurable lets the next call delete it.
  const own = { get: () => title, set: () => {}, configurable: true };
  Object.defineProperty(document, 'title', own);
}

function replace(old: string, name: 'meta' | 'link', attributes: Record<string, string>): void {
  document.head.querySelectorAll(old).forEach((element) => element.remove());
  const element = document.createElement(name);
  for (const [attribute, value] of Object.entries(attributes))
    element.setAttribute(attribute, value);
  document.head.append(element);
}
