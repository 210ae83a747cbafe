import {
  Component,
  type ElementRef,
  afterRenderEffect,
  booleanAttribute,
  computed,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';

import { counted } from '#shared/text/counted';

import { AgentActivityStore } from '../../../services/agent-activity-store';
import type { ActivityItem } from '../../../services/live-agent-run';
import { IconComponent } from '../../icon/icon';
import { LoaderComponent } from '../../small/loader';
import { tickingClock } from '../../small/ticking-clock';
import { runningDuration } from '../durations';
import { ActivityRowComponent } from './activity-row';
import { activityStatus, quietNote, runningCommand } from './activity-status';
import { opensByItself } from './item-presentation';
import { streamedThought } from './streamed-thought';

/** So near to the end of the list, the reader wants to see what comes. */
const NEAR_END = 24;

/** What an agent does: now, and since a given moment. */
@Component({
  selector: 'qx-agent-activity',
  imports: [ActivityRowComponent, IconComponent, LoaderComponent],
  host: { role: 'region', 'aria-label': 'Agent activity', '[class.compact]': 'compact()' },
  templateUrl: './agent-activity.html',
  styleUrl: './agent-activity.css',
})
export class AgentActivityComponent {
  /** A task, a spec or a message to the assistant. */
  readonly scopeId = input<string | null>();
  /** Leaves out what was before. An ISO 8601 text, or epoch milliseconds. */
  readonly since = input(0, { transform: momentOf });
  /** Whether the agent still works. */
  readonly live = input(false, { transform: booleanAttribute });
  readonly compact = input(false, { transform: booleanAttribute });
  /** Of the list, in pixels; 0 for as high as it gets. */
  readonly maxHeight = input<number | null>(420);

  private readonly store = inject(AgentActivityStore);
  private readonly list = viewChild<ElementRef<HTMLElement>>('list');
  private lastTop = 0;
  protected readonly counted = counted;
  protected readonly now = tickingClock();
  /** Whether the list stays at its end when more comes. */
  protected readonly follow = signal(true);
  /** What the user opened and closed, by the item's id. */
  private readonly chosen = signal<ReadonlyMap<string, boolean>>(new Map());

  private readonly run = computed(() => this.store.forScope(this.scopeId()));
  protected readonly items = computed(() => {
    const since = this.since();
    const { items } = this.run();
    return since > 0 ? items.filter(({ at }) => at >= since) : items;
  });
  protected readonly thinking = computed(() => {
    const { modelText, turnStartedAt } = this.run();
    return this.live() && turnStartedAt >= this.since() ? streamedThought(modelText) : '';
  });
  protected readonly status = computed(() =>
    this.live() ? activityStatus(this.run(), this.items(), this.since()) : undefined,
  );
  protected readonly quiet = computed(() => {
    const { lastEventAt } = this.run();
    if (!this.live() || lastEventAt === 0) return '';
    return quietNote(this.now() - lastEventAt, runningCommand(this.items()) !== undefined);
  });

  constructor() {
    this.store.start();
    afterRenderEffect(() => {
      const list = this.list()?.nativeElement;
      this.items();
      this.thinking();
      if (list && this.follow()) list.scrollTop = list.scrollHeight;
    });
  }

  protected isOpen(item: ActivityItem): boolean {
    const isLast = item === this.items().at(-1);
    return this.chosen().get(item.id) ?? opensByItself(item, isLast, this.live());
  }

  protected toggle(item: ActivityItem): void {
    this.chosen.update((chosen) => new Map(chosen).set(item.id, !this.isOpen(item)));
  }

  protected setAll(open: boolean): void {
    this.chosen.set(new Map(this.items().map(({ id }) => [id, open])));
  }

  /** More may have come since the list was at its end: only whoever scrolls back wants to stay. */
  protected onScroll({ scrollHeight, scrollTop, clientHeight }: HTMLElement): void {
    if (scrollHeight - scrollTop - clientHeight < NEAR_END) this.follow.set(true);
    else if (scrollTop < this.lastTop) this.follow.set(false);
    this.lastTop = scrollTop;
  }

  protected elapsed(since: number): string {
    return runningDuration(since > 0 ? this.now() - since : 0);
  }
}

function momentOf(moment: string | number | null | undefined): number {
  return (typeof moment === 'string' ? Date.parse(moment) : moment) || 0;
}
