import { TestBed } from '@angular/core/testing';

import { Root } from './root';

describe('Root', () => {
  it('greets the user', async () => {
    const fixture = TestBed.createComponent(Root);
    await fixture.whenStable();
    expect((fixture.nativeElement as HTMLElement).textContent).toContain('Orvane');
  });
});
