import { Component } from '@angular/core';

/** The root of every window. */
@Component({
  selector: 'qx-root',
  template: `<main>
    <h1>Orvane</h1>
    <p>Your workspace is ready.</p>
  </main>`,
})
export class Root {}
