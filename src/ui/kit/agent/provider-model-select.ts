/*
 * Offers agents and their models as one list of options and reports both the choice and what it
 * comes to. The inputs are narrowed to the agents ready for the purpose, ordered by build history
 * if there is one, and the best of them stands behind "Auto". A selection travels as one string
 * token, which is split again into provider id and model before it is stored and emitted.
 * Separately, effects publish the provider and model that would run now, so an owner hears of a
 * change even when nobody touched the list.
 */
import {
  Component,
  DestroyRef,
  type OutputEmitterRef,
  type Signal,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
} from '@angular/core';
import { RouterLink } from '@angular/router';

import { defaultProviderModel, providerModelsDefaultFirst } from '#shared/ai/model-capabilities';
import { providerLabel } from '#shared/ai/provider-label';
import {
  type BuildHistoryEntry,
  type BuildSuitability,
  type SuitabilityLevel,
  assessModelBuildSuitability,
} from '#shared/projects/build-suitability';
import type { AgentPurpose } from '#shared/records/provider';

import { IconComponent } from '../icon/icon';
import { SelectComponent } from '../select/select';
import type { HintTone, SelectOption } from '../select/select-option';
import {
  type AgentProvider,
  effectiveProviderFor,
  inBuildOrder,
  providerHasCredential,
  providerIsReady,
  providersReadyFor,
} from './agent-providers';

type Readiness = 'ok' | 'none' | 'no-key' | 'none-matching' | 'no-model';

/** What stands in place of the list while it would be empty. Each leads to the agents screen. */
const EMPTY_STATES = {
  none: {
    text: 'No AI providers configured',
    link: 'Configure',
    tooltip: 'No AI providers configured. Click to configure providers.',
  },
  'no-key': {
    text: 'No API key configured',
    link: 'Setup Key',
    tooltip: 'No API key configured on any provider. Click to add API key.',
  },
  'none-matching': {
    text: '',
    link: 'Review agents',
    tooltip: 'Your agents are set up, but none qualifies for this. Click to review them.',
  },
  'no-model': {
    text: 'No verified model',
    link: 'Verify',
    tooltip: 'No verified model configured. Click to test providers.',
  },
};

/**
 * Levels without an entry get no tone on their hint.
 */
const HINT_TONES: Partial<Record<SuitabilityLevel, HintTone>> = {
  proven: 'ok',
  caution: 'warn',
  unreliable: 'danger',
};

/** Parts a provider's id from its model, whose name may hold single colons. */
const SEPARATOR = '::';

/** Chooses the agent and the model for a piece of work, or leaves both to "Auto". */
@Component({
  selector: 'qx-provider-model-select',
  imports: [IconComponent, RouterLink, SelectComponent],
  templateUrl: './provider-model-select.html',
  styleUrl: './provider-model-select.css',
})
export class ProviderModelSelectComponent {
  readonly providers = input<readonly AgentProvider[] | null>();
  /** Every agent that is set up, where `providers` holds only some. */
  readonly allProviders = input<readonly AgentProvider[] | null>();
  /** Null stands for "Auto". */
  readonly providerId = input<string | null>(null);
  /** Null stands for the agent's first model. */
  readonly model = input<string | null>(null);
  readonly purpose = input<AgentPurpose | null>(null);
  /** What models did in builds on this machine. With it, the fittest agents come first. */
  readonly buildHistory = input<readonly BuildHistoryEntry[] | null>(null);
  readonly ariaLabel = input('Provider and model');
  readonly placeholder = input('Select provider and model');
  readonly searchPlaceholder = input('Search providers or models...');
  readonly autoLabel = input('Auto');
  readonly noneMatchingText = input<string>();
  readonly buildWarningNote = input('');

  readonly providerIdChange = output<string | null>();
  readonly modelChange = output<string | null>();
  /** The agent and the model that would do the work now, "Auto" resolved. */
  readonly effectiveProviderChange = output<string | null>();
  readonly effectiveModelChange = output<string | null>();

  private readonly given = computed(() => this.providers() ?? []);
  /**
   * Without `allProviders` the given agents count as the whole set.
   */
  private readonly all = computed(() => this.allProviders() ?? this.given());
  /**
   * A pick is held here at once, without waiting for the owner to pass it back. Any change of
   * either input resets both halves: after a local pick of PV1 with `a:7b`, a new `providerId` of
   * PV2 with `model` still null gives PV2 and null, not PV2 with the old model.
   */
  private readonly choice = linkedSignal(() => ({ id: this.providerId(), model: this.model() }));

  /**
   * Without a build history the order that `providersReadyFor` returns is kept.
   */
  private readonly ready = computed(() => {
    const ready = providersReadyFor(this.given(), this.purpose(), this.all());
    const history = this.buildHistory();
    return history ? inBuildOrder(ready, history) : ready;
  });
  private readonly automatic = computed(() =>
    effectiveProviderFor(this.ready(), this.buildHistory()),
  );

  /**
   * The checks run from the most basic lack to the most specific, so the user is told the first
   * thing to mend. The first three look at the whole set of agents and only the last at what is
   * left for this use. With no agents given but a ready one in `allProviders`, the result is
   * 'none-matching' rather than 'none'.
   */
  private readonly readiness = computed((): Readiness => {
    const withCredential = this.all().filter(providerHasCredential);
    if (this.all().length === 0) return 'none';
    if (withCredential.length === 0) return 'no-key';
    if (!withCredential.some(providerIsReady)) return 'no-model';
    const isAnyLeft = this.purpose() ? this.ready().length > 0 : this.given().length > 0;
    return isAnyLeft ? 'ok' : 'none-matching';
  });
  /**
   * A state without words of its own takes the owner's text, or the general sentence if the owner
   * gave none.
   */
  protected readonly emptyState = computed(() => {
    const readiness = this.readiness();
    if (readiness === 'ok') return null;
    const state = EMPTY_STATES[readiness];
    return {
      ...state,
      text: state.text || (this.noneMatchingText() ?? 'No agent qualifies for this'),
    };
  });

  /**
   * The null option comes first and names what "Auto" would use now, as in `Auto — currently
   * OpenAI · o`. The addition is dropped when there is no agent or no default model to name.
   */
  protected readonly options = computed((): SelectOption<string | null>[] => {
    const automatic = this.automatic();
    const model = defaultProviderModel(automatic);
    const now = automatic && model ? ` — currently ${providerLabel(automatic)} · ${model}` : '';
    return [
      { value: null, label: this.autoLabel() + now },
      ...this.ready().flatMap((provider) =>
        providerModelsDefaultFirst(provider).map((model) => this.optionFor(provider, model)),
      ),
    ];
  });
  /**
   * The token must be spelled exactly like an option's value for the list to find it, so a missing
   * model is filled in with the default. PV1 with a null model and the default `b:7b` gives
   * `PV1::b:7b`. An id that is not among the given agents yields null, the value of "Auto".
   */
  protected readonly selected = computed(() => {
    const { id, model } = this.choice();
    const provider = this.given().find((each) => each.id === id);
    if (!provider) return null;
    return provider.id + SEPARATOR + (model || (defaultProviderModel(provider) ?? ''));
  });

  private readonly effectiveProvider = computed(
    () => this.choice().id ?? this.automatic()?.id ?? null,
  );
  /**
   * A model of blanks only counts as none, and the default of the chosen or automatic agent takes
   * its place.
   */
  private readonly effectiveModel = computed(() => {
    const { id, model } = this.choice();
    const provider = id ? this.given().find((each) => each.id === id) : this.automatic();
    return model?.trim() || defaultProviderModel(provider);
  });
  /**
   * The model that would really run is judged, so "Auto" can raise the warning as well. Without a
   * build history there is no warning at all.
   */
  protected readonly buildWarning = computed(() => {
    const model = this.effectiveModel();
    if (!this.buildHistory() || !model) return null;
    const suitability = this.assess(model);
    return ['caution', 'unreliable'].includes(suitability.level) ? suitability : null;
  });

  /**
   * `publish` calls `inject` and `effect`, which need an injection context, and the constructor
   * provides one. The provider is set up before the model, and the test of this component expects
   * its event first.
   */
  constructor() {
    publish(this.effectiveProvider, this.effectiveProviderChange);
    publish(this.effectiveModel, this.effectiveModelChange);
  }

  /**
   * `PV1::a:7b` splits into `PV1` and `a:7b`, as the single colon does not match the separator.
   * Further separators in a model name are put back by the join, but a provider id must not
   * contain one. The null of "Auto" makes both halves null, and both events go out on every
   * selection.
   */
  protected onSelect(token: string | null): void {
    const [id, ...rest] = token?.split(SEPARATOR) ?? [];
    const choice = { id: id || null, model: rest.join(SEPARATOR) || null };
    this.choice.set(choice);
    this.providerIdChange.emit(choice.id);
    this.modelChange.emit(choice.model);
  }

  private optionFor(provider: AgentProvider, model: string): SelectOption<string> {
    const { badge, level } = this.assess(model);
    return {
      value: provider.id + SEPARATOR + model,
      label: model,
      group: providerLabel(provider) + (provider.active ? ' - active' : ''),
      hint: badge,
      hintTone: HINT_TONES[level],
    };
  }

  /**
   * History is looked up by model name alone, so the same model under two agents gets the same
   * verdict. A model without an entry is assessed with undefined history.
   */
  private assess(model: string): BuildSuitability {
    const history = this.buildHistory()?.find((entry) => entry.model === model);
    return assessModelBuildSuitability({ model, history });
  }
}

/**
 * Emits the first value, null included, and then each new one. It waits until the update that made
 * the value is over, so that a listener may change what it draws.
 */
function publish<Value>(value: Signal<Value>, target: OutputEmitterRef<Value>): void {
  // The component may be destroyed between the effect and the microtask, and Angular throws when a
  // destroyed output emits.
  const owner = inject(DestroyRef);
  effect(() => {
    // The signal has to be read here and not in the microtask, since an effect tracks only what it
    // reads while it runs.
    const latest = value();
    queueMicrotask(() => {
      if (!owner.destroyed) target.emit(latest);
    });
  });
}
