/** Creates an element with its properties and children. */
export function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]> = {},
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  const created = Object.assign(document.createElement(tag), properties);
  created.append(...children);
  return created;
}

/** A picture that only accompanies a text, so that screen readers pass over it. */
export function icon(svg: string): HTMLElement {
  return element('span', { className: 'icon', innerHTML: svg, ariaHidden: 'true' });
}

/** A button that shows only a picture; its label is read out and shown as a tip. */
export function iconButton(svg: string, label: string, onclick: () => void): HTMLButtonElement {
  return element(
    'button',
    { type: 'button', className: 'icon-button', ariaLabel: label, title: label, onclick },
    icon(svg),
  );
}
