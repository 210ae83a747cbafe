import { Component } from '@angular/core';

@Component({ selector: 'qx-worker-fleet', template: '' })
export class WorkerFleetComponent {}
