/*
 * Derives what the card of one model shows from its inputs and from the pull and measurement
 * services. The values are computed signals, so the card follows a download or a measurement
 * without being told of it. Those services know models by tag, which is how the card finds its own
 * part in them.
 */
import { Component, computed, inject, input, output } from '@angular/core';

import { MODEL_CAPABILITY_SHORT_LABELS, sortGrants } from '#shared/ai/model-capabilities';
import type { OllamaCatalogModel } from '#shared/records/local-model';
import type { CapabilityGrant, ModelClassifications } from '#shared/records/provider';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { InstallProgressComponent } from './install-progress';
import { ModelActions } from './model-actions';
import { COMPATIBILITY_LABELS, formatModelSize } from './model-groups';
import { ModelMeasurements } from './model-measurements';
import { ModelPulls } from './model-pulls';

/**
 * Only a failed grant stands out. The record type demands an entry for each status, so a new
 * status does not compile until it has a tone here.
 */
const TONES: Readonly<Record<CapabilityGrant['status'], string>> = {
  verified: '',
  declared: '',
  failed: 'qx-tone-danger',
};

/** One model of the catalogue, with what can be done with it now. */
@Component({
  selector: 'qx-model-card',
  imports: [IconButtonComponent, IconComponent, InstallProgressComponent],
  templateUrl: './model-card.html',
  styleUrl: './model-card.css',
  host: { '[class.is-installed]': 'model().isInstalled' },
})
export class ModelCardComponent {
  protected readonly actions = inject(ModelActions);
  protected readonly pulls = inject(ModelPulls);
  protected readonly measurements = inject(ModelMeasurements);

  readonly model = input.required<OllamaCatalogModel>();
  /** What the agent's models are for. Without it nothing is said about that. */
  readonly classifications = input<ModelClassifications | null>(null);
  /** The user wants to say what the model is for. */
  readonly classify = output<string>();

  protected readonly fit = computed(() => COMPATIBILITY_LABELS[this.model().compatibilityRating]);
  protected readonly size = computed(() => formatModelSize(this.model().sizeBytes));
  /**
   * A model without a capability profile gives an empty list. Each grant is copied before label
   * and tone are added, which leaves the catalogue's own objects unchanged.
   */
  protected readonly grants = computed(() =>
    sortGrants(this.model().capabilityProfile?.capabilities ?? []).map((grant) => ({
      ...grant,
      label: MODEL_CAPABILITY_SHORT_LABELS[grant.capability],
      tone: TONES[grant.status],
    })),
  );
  /**
   * Looked up by the exact tag. No classifications, or none for this tag, give an empty list.
   */
  protected readonly classes = computed(() =>
    (this.classifications()?.[this.model().tag] ?? []).map(
      (capability) => MODEL_CAPABILITY_SHORT_LABELS[capability],
    ),
  );

  /** The first that holds decides what the card offers. */
  protected readonly state = computed(() => {
    // Pulling is tested before `isInstalled`, because the catalogue is reloaded while the pull
    // still counts as running. The card therefore stays at pulling until the listeners are done,
    // then changes once.
    const { tag, isInstalled } = this.model();
    if (this.pulls.isPulling(tag)) return 'pulling';
    if (!isInstalled) return 'available';
    if (this.measurements.isMeasuring(tag)) return 'measuring';
    if (this.measurements.isQueued(tag)) return 'queued';
    // An exact comparison is enough here, as `uninstall` stores the tag of the catalogue entry
    // itself.
    return this.pulls.uninstalling() === tag ? 'uninstalling' : 'installed';
  });
}
