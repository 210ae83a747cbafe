import { LOOK_EVENT, type PageLook, type PageSetup } from '#shared/bridge-messages';

/** Keeps the title that the window was given, and shows its icon and the colour of its title bar. */
export function keepLook({ title, look }: PageSetup): void {
  let current = look;
  addEventListener('DOMContentLoaded', () => {
    document.title = title;
    Object.defineProperty(document, 'title', { get: () => title, set: () => {} });
    show(current);
  });
  addEventListener(LOOK_EVENT, (event) => {
    if (!(event instanceof CustomEvent)) return;
    current = event.detail;
    if (document.head) show(current);
  });
}

function show({ icon, titleBarColor }: PageLook): void {
  if (titleBarColor !== undefined) {
    replace('meta[name=theme-color]', 'meta', { name: 'theme-color', content: titleBarColor });
  }
  if (icon !== undefined) replace('link[rel~=icon]', 'link', { rel: 'icon', href: icon });
}

function replace(old: string, name: 'meta' | 'link', attributes: Record<string, string>): void {
  document.head.querySelectorAll(old).forEach((element) => element.remove());
  const element = document.createElement(name);
  for (const [attribute, value] of Object.entries(attributes))
    element.setAttribute(attribute, value);
  document.head.append(element);
}
