import { Component } from '@angular/core';

/** What agents and workflows may do, and what was decided. */
@Component({ selector: 'qx-governance-section', template: '' })
export class GovernanceSectionComponent {}
