/*
 * Renders the icon component through TestBed and reads the resulting svg, then checks the drawings
 * themselves against the list of names.
 */
import { TestBed } from '@angular/core/testing';

import { IconComponent } from './icon';
import { drawingOf, iconNames } from './icons';

describe('qx-icon', () => {
  async function draw(name: string | null, size?: number) {
    const fixture = TestBed.createComponent(IconComponent);
    fixture.componentRef.setInput('name', name);
    // Without a size the input keeps its default, which the 18 expected below relies on.
    if (size) fixture.componentRef.setInput('size', size);
    await fixture.whenStable();
    return (fixture.nativeElement as HTMLElement).querySelector('svg');
  }

  it('draws the named icon at the given size', async () => {
    const svg = await draw('check', 12);
    expect(svg?.getAttribute('width')).toBe('12');
    expect(svg?.querySelector('path')?.getAttribute('d')).toBe('M20 6 9 17l-5-5');
  });

  // The last name exists on every plain object, so a lookup that accepted inherited members would
  // not give the dot.
  it.each(['no-such-icon', '', null, 'toString'])('draws the dot for the name %j', async (name) => {
    const svg = await draw(name);
    expect(svg?.getAttribute('width')).toBe('18');
    expect(svg?.innerHTML).toContain('<circle cx="12" cy="12" r="2"');
  });

  it('has a drawing for every name', () => {
    for (const name of iconNames) expect(drawingOf(name).trim(), name).toMatch(/^<.*\/>$/s);
  });
});
