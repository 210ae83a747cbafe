import { Component } from '@angular/core';

/** The restore points, and what goes into and out of the profile. */
@Component({ selector: 'qx-backups-tab', template: '' })
export class BackupsTabComponent {}
