import { Component } from '@angular/core';

import { IconComponent } from '../../../icon/icon';
import { IconButtonComponent } from '../../../icon/icon-button';
import { FormFieldComponent } from '../../form-field';
import { RowsDirective } from './rows-directive';
import { RowsHeaderComponent } from './rows-header';

/** Rows as a table, with a column for each member. */
@Component({
  selector: 'qx-grid-field',
  imports: [FormFieldComponent, IconButtonComponent, IconComponent, RowsHeaderComponent],
  templateUrl: './grid-field.html',
  styleUrl: './grid-field.css',
})
export class GridFieldComponent extends RowsDirective {}
