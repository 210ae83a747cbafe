import { Component, inject } from '@angular/core';

import { IconComponent } from '../../../../../kit/icon/icon';
import { AbilitySwitch } from './ability-switch';

/** What Orvane can do on this computer: always, or once it is switched on. */
@Component({
  selector: 'qx-abilities',
  imports: [IconComponent],
  templateUrl: './abilities-section.html',
  styleUrl: './abilities-section.css',
})
export class AbilitiesComponent {
  protected readonly abilities = inject(AbilitySwitch);

  /** The box shows what is, not what was asked for. */
  protected async toggle(
    ability: Parameters<AbilitySwitch['toggle']>[0],
    box: HTMLInputElement,
  ): Promise<void> {
    await this.abilities.toggle(ability, box.checked);
    const row = this.abilities.rows().find((each) => each.ability === ability);
    box.checked = row?.state !== 'off';
  }
}
