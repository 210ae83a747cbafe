import { Component } from '@angular/core';

/** The state of Orvane's own updates. */
@Component({ selector: 'qx-updates-section', template: '' })
export class UpdatesSectionComponent {}
