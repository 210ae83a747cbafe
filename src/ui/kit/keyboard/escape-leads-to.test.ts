import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';

import { escapeLeadsTo } from './escape-leads-to';

@Component({ selector: 'qx-list', template: '' })
class ListComponent {}

@Component({ selector: 'qx-record', template: '' })
class RecordComponent {
  constructor() {
    escapeLeadsTo(() => '/tasks');
  }
}

it.each([
  ['/inbox', '/inbox'],
  ['/tasks?status=FAILED', '/tasks'],
  ['/tasks/2/history', '/tasks'],
  ['/workflows/3', '/tasks'],
])('leads who came to a task from %s to %s', async (from, to) => {
  const routes = [
    { path: 'tasks/1', component: RecordComponent },
    { path: '**', component: ListComponent },
  ];
  TestBed.configureTestingModule({ providers: [provideRouter(routes)] });
  const window = await RouterTestingHarness.create(from);
  await window.navigateByUrl('/tasks/1');
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  await vi.waitFor(() => expect(TestBed.inject(Router).url).toBe(to));
});
