/*
 * Edits one API as titled sections of lines, where each line names the member of the entry that it
 * shows. The component keeps no copy of the entry: a change goes out as a whole new entry through
 * entryChange, and is seen here once the parent hands it back through the entry input. Only
 * whether the entry is unfolded is its own state.
 */
import { Component, type OnInit, input, output, signal } from '@angular/core';

import { DatePickerComponent } from '../../../date/date-picker';
import { IconButtonComponent } from '../../../icon/icon-button';
import { SelectComponent } from '../../../select/select';
import { API_METHODS, type ApiFieldEntry } from './api-services';

/**
 * Describes one line of the form. Since member is a key of ApiFieldEntry, a line for a member that
 * doesn't exist won't compile.
 */
interface Line {
  readonly member: keyof ApiFieldEntry;
  readonly label: string;
  readonly placeholder: string;
  readonly kind?: 'date' | 'method' | 'data' | 'text';
}

/**
 * The order here is the order of the data that the template gets. A new member of ApiFieldEntry
 * needs a line here to belong to a section; apiName is the one member that has none.
 */
const SECTIONS: readonly { readonly title: string; readonly lines: readonly Line[] }[] = [
  {
    title: 'Ownership & change',
    lines: [
      { member: 'date', label: 'Date', placeholder: 'Select date', kind: 'date' },
      { member: 'designer', label: 'Designer', placeholder: 'Solution Architect' },
      { member: 'feature', label: 'Feature', placeholder: 'IBAN generation' },
      { member: 'changeType', label: 'Change', placeholder: 'NEW' },
    ],
  },
  {
    title: 'Routing',
    lines: [
      { member: 'path', label: 'Path / topic', placeholder: '/api/v1/ibans' },
      { member: 'method', label: 'Method', placeholder: 'GET', kind: 'method' },
      { member: 'swaggerSpec', label: 'Swagger / spec', placeholder: '/swagger/iban-service' },
      { member: 'provider', label: 'Provider', placeholder: 'iban-service' },
      { member: 'consumer', label: 'Consumer', placeholder: 'Digital channels' },
      { member: 'roles', label: 'Roles', placeholder: 'Customer, Operations' },
    ],
  },
  {
    title: 'Headers & caching',
    lines: [
      {
        member: 'requestHeaders',
        label: 'Request headers',
        placeholder: 'Authorization, X-Correlation-ID',
      },
      { member: 'responseHeaders', label: 'Response headers', placeholder: 'X-Correlation-ID' },
      { member: 'usedCache', label: 'Used cache', placeholder: 'No' },
      { member: 'cacheWrite', label: 'Cache write', placeholder: 'No' },
    ],
  },
  {
    title: 'Payload & logic',
    lines: [
      {
        member: 'request',
        label: 'Request',
        placeholder: '{ "customerId": "string" }',
        kind: 'data',
      },
      { member: 'response', label: 'Response', placeholder: '{ "iban": "string" }', kind: 'data' },
      {
        member: 'logic',
        label: 'Logic',
        placeholder: 'Validate account, generate IBAN, persist audit trail.',
        kind: 'text',
      },
    ],
  },
];

/** One API of a service. */
@Component({
  selector: 'qx-api-entry',
  imports: [DatePickerComponent, IconButtonComponent, SelectComponent],
  templateUrl: './api-entry.html',
  styleUrl: './api-entry.css',
})
export class ApiEntryComponent implements OnInit {
  readonly entry = input.required<ApiFieldEntry>();
  readonly serviceName = input('');
  readonly locked = input(false);
  readonly entryChange = output<ApiFieldEntry>();
  readonly remove = output();

  protected readonly sections = SECTIONS;
  protected readonly methodOptions = API_METHODS.map((value) => ({ value, label: value }));
  protected readonly isOpen = signal(true);

  /**
   * A required input can't be read before this hook, so isOpen starts as true and is settled here.
   * It happens once: an entry with a swaggerSpec starts folded, one without starts open, and later
   * edits of that member don't fold it.
   */
  ngOnInit(): void {
    // Imports bring many at once.
    this.isOpen.set(this.entry().swaggerSpec === '');
  }

  /**
   * The provider hints at the name of the service around it, such as "payments", and falls back to
   * the fixed text while that name is empty. This is only a hint and doesn't fill the entry.
   */
  protected placeholderOf({ member, placeholder }: Line): string {
    return member === 'provider' ? this.serviceName() || placeholder : placeholder;
  }

  /**
   * Copies the entry, so that the object held by the parent stays as it is and the other members
   * are kept.
   */
  protected change(member: keyof ApiFieldEntry, text: string): void {
    this.entryChange.emit({ ...this.entry(), [member]: text });
  }
}
