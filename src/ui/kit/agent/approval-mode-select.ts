/*
 * A menu button that works out one approval mode from several sources and sends a choice down one
 * of two paths. When the store holds a provider with the given `agentId`, its policy supplies the
 * mode and a choice is written back through the store. Otherwise the choice stays in a local
 * signal and goes out through `valueChange`. Both the mode shown and the path taken hang on the
 * same computed agent, so they cannot disagree about whether the agent is known.
 */
import {
  Component,
  booleanAttribute,
  computed,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  viewChild,
} from '@angular/core';

import { providerModelsDefaultFirst } from '#shared/ai/model-capabilities';
import { providerLabel } from '#shared/ai/provider-label';

import { ProviderStore } from '../../services/provider-store';
import { ToastService } from '../../services/toast';
import { IconComponent } from '../icon/icon';
import { moveFocus } from '../menu/arrow-keys';
import { FloatingPanelDirective } from '../menu/floating-panel';
import { type PanelPlace, positionsAt } from '../menu/panel-place';
import { LoaderComponent } from '../small/loader';
import { APPROVAL_MODE_OPTIONS, type ApprovalMode } from './approval-modes';

const WIDTH = 300;
const GAP = 6;
const MARGIN = 8;
/** The preferred side is good enough with this much room. */
const USABLE = 260;
/**
 * The menu's maximum height does not go below this, even if both sides of the trigger have less
 * room.
 */
const LOWEST = 160;

/**
 * Sets how much an agent may do without asking. With a known `agentId` the choice is saved to that
 * agent's policy; otherwise it is a value for one run, which the owner keeps.
 */
@Component({
  selector: 'qx-approval-mode-select',
  imports: [FloatingPanelDirective, IconComponent, LoaderComponent],
  templateUrl: './approval-mode-select.html',
  styleUrl: './approval-mode-select.css',
})
export class ApprovalModeSelectComponent {
  private readonly store = inject(ProviderStore);
  private readonly toasts = inject(ToastService);

  readonly agentId = input<string | null>();
  readonly model = input<string | null>();
  /** None means the agent's policy. */
  readonly value = input<ApprovalMode | null>(null);
  /** The mode of the agent's policy, as far as the owner knows it. */
  readonly agentMode = input<ApprovalMode | null>();
  /** The side on which the menu opens if there is room. */
  readonly direction = input<'up' | 'down'>('up');
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly valueChange = output<ApprovalMode | null>();

  private readonly panel = viewChild.required(FloatingPanelDirective);
  protected readonly open = computed(() => this.panel().isOpen());
  /**
   * True while a policy is being written; `toggle` does nothing until it is false again.
   */
  protected readonly saving = signal(false);
  protected readonly modes = APPROVAL_MODE_OPTIONS;
  protected readonly moveFocus = moveFocus;

  /** The mode for this run. */
  protected readonly chosen = linkedSignal(() => this.value());

  /**
   * Null when no provider has the id, which puts the component on the one-run path. A model that
   * the provider does not list becomes undefined, but a provider with an empty list cannot
   * contradict the name, so it is kept. With models `a` and `b`, a wanted `c` gives undefined;
   * with no models, `c` stays `c`.
   */
  protected readonly agent = computed(() => {
    const provider = this.store.providers().find(({ id }) => id === this.agentId());
    if (!provider) return null;
    const models = providerModelsDefaultFirst(provider);
    // The `||` lets a model of blanks only fall back to the first one too, which `??` would not.
    const wanted = this.model()?.trim() || models[0];
    const isListed = provider.models.length === 0 || provider.models.includes(wanted ?? '');
    return {
      id: provider.id,
      name: providerLabel(provider),
      model: isListed ? wanted : undefined,
      modelCount: models.length,
      mode: provider.agenticPolicy?.approvalMode ?? 'auto',
    };
  });
  /**
   * The order is the precedence. A known agent has a mode in any case, since its own default is
   * 'auto', so the later sources count only when there is no known agent.
   */
  protected readonly mode = computed(
    () => this.agent()?.mode ?? this.chosen() ?? this.agentMode() ?? 'auto',
  );
  protected readonly modeOption = computed(
    () => this.modes.find(({ id }) => id === this.mode()) ?? this.modes[0],
  );

  protected labelFor(mode: ApprovalMode): string {
    return this.modes.find(({ id }) => id === mode)?.short ?? mode;
  }

  /**
   * An arrow function keeps `this` when the function is handed over by itself. Example for 'up': a
   * trigger at top 300 leaves 300 - 6 - 8 = 286 above, enough for 260, so the menu opens upwards
   * whatever is below. At top 200 only 186 is left, and it opens downwards if there is more room
   * there.
   */
  protected readonly place = (trigger: DOMRect): PanelPlace => {
    const above = trigger.top - GAP - MARGIN;
    const below = window.innerHeight - trigger.bottom - GAP - MARGIN;
    // The preferred side also wins when both sides are equally short of room.
    const opensUp =
      this.direction() === 'up'
        ? above >= USABLE || above >= below
        : below < USABLE && below < above;
    return {
      width: Math.min(WIDTH, window.innerWidth - 2 * MARGIN),
      maxHeight: Math.max(LOWEST, opensUp ? above : below),
      positions: positionsAt(
        GAP,
        opensUp ? ['above-start', 'above-end'] : ['below-start', 'below-end'],
      ),
    };
  };

  toggle(): void {
    // A second choice would be lost.
    if (this.saving()) return;
    this.panel().toggle();
    // The element is read straight after the toggle, and without one the focus stays where it is.
    // An active entry is preferred, so that the arrow keys start from the present mode.
    const menu = this.panel().element;
    const first = menu?.querySelector<HTMLElement>('.is-active') ?? menu?.querySelector('button');
    first?.focus({ preventScroll: true });
  }

  /**
   * A null mode takes the local path even with a known agent, because a policy is only ever set to
   * a real mode here.
   */
  protected async choose(mode: ApprovalMode | null): Promise<void> {
    this.panel().close();
    const agent = this.agent();
    if (!agent || !mode) {
      // Set here as well as emitted, so the choice shows before the owner answers. A later change
      // of `value` replaces it.
      this.chosen.set(mode);
      this.valueChange.emit(mode);
      return;
    }
    if (mode === agent.mode) return;
    // The success message follows the awaited write, so a rejected write does not announce itself
    // as saved.
    await this.toasts.once(this.saving, 'Could not save the approval mode', async () => {
      await this.store.setApprovalMode(agent.id, mode);
      this.toasts.success(`${agent.name}: ${this.labelFor(mode)}`, "Saved to the agent's policy.");
    });
  }
}
