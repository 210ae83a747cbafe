/*
 * Lets the user pick the look from groups of buttons and move within a group by arrow keys. A pick
 * goes into the shared SettingsForm and is then announced through an output, which leaves the
 * saving to the parent. The lists on offer and the font measures are only passed on to the
 * template.
 */
import { Component, inject, output } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { nextInTurn } from '../../../kit/menu/arrow-keys';
import type { SettingChanges } from '../../../services/settings/setting-entry';
import { fontPixels, fontStacks } from '../../../services/theme/fonts';
import { SettingsForm } from '../settings-form';
import { FONTS, MODES, SIZES, THEMES } from './look-choices';

/**
 * Right and down go forward, left and up go back. Any other key finds undefined here and is
 * ignored.
 */
const STEPS: Partial<Record<string, 1 | -1>> = {
  ArrowRight: 1,
  ArrowDown: 1,
  ArrowLeft: -1,
  ArrowUp: -1,
};

/** Chooses theme, light or dark, font and font size. Each group is one stop of the Tab key. */
@Component({
  selector: 'qx-look-picker',
  imports: [IconComponent],
  templateUrl: './look-picker.html',
  styleUrl: './look-picker.css',
})
export class LookPickerComponent {
  private readonly form = inject(SettingsForm);
  /** A choice was made. It is not saved yet. */
  readonly chosen = output();

  protected readonly values = this.form.values;
  protected readonly themes = THEMES;
  protected readonly modes = MODES;
  protected readonly fonts = FONTS;
  protected readonly sizes = SIZES;
  protected readonly stacks = fontStacks;
  protected readonly pixels = fontPixels;

  protected choose(change: SettingChanges): void {
    // The form takes the change before the output fires, so a listener that saves at once finds it
    // there.
    this.form.change(change);
    this.chosen.emit();
  }

  protected onKey(event: KeyboardEvent): void {
    const step = STEPS[event.key];
    // The element that carries the listener, which is the group; event.target would be the button
    // inside it.
    const group = event.currentTarget;
    if (!step || !(group instanceof HTMLElement)) return;
    // Stops the arrows from scrolling as well. It comes after the check, so Tab and other keys
    // keep their normal effect.
    event.preventDefault();
    const buttons = [...group.querySelectorAll('button')];
    // Undefined when no button of this group has the focus.
    const current = buttons.find((button) => button === document.activeElement);
    // Moves the focus only; nothing is chosen by this.
    nextInTurn(buttons, current, step)?.focus();
  }
}
