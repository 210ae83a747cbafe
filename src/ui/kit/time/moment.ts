/*
 * Writes a time in a template through momentText, and as a pure pipe does so again only when its
 * arguments change.
 */
import { Pipe, type PipeTransform } from '@angular/core';

import { type TimeForm, momentText } from './moment-text';

/** `{{ task.createdAt | moment }}`, or `| moment: 'clock'`. */
@Pipe({ name: 'moment' })
export class MomentPipe implements PipeTransform {
  transform(time: string | number | Date | null | undefined, form?: TimeForm): string {
    return momentText(time, form);
  }
}
