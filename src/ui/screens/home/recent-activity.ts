/*
 * Derives a short list of runs from the task store, leaving out those that belong to the
 * opened-folder workflow. The total, the visible rows and the hint that there are more all build
 * on the same filtered list, so they agree with each other.
 */
import { Component, computed, inject } from '@angular/core';
import { RouterLink } from '@angular/router';

import { OPENED_FOLDER_WORKFLOW_ID } from '#shared/records/task';

import { StatusBadgeComponent } from '../../kit/badge/status-badge';
import { statusColor } from '../../kit/badge/status-tone';
import { IconComponent } from '../../kit/icon/icon';
import { PageStateComponent } from '../../kit/page/page-state';
import { SkeletonComponent } from '../../kit/page/skeleton';
import { tickingClock } from '../../kit/small/ticking-clock';
import { timeAgo } from '../../kit/time/moment-text';
import { TaskStore } from '../../services/task-store';
import { HomeView } from './home-view';
import { taskDuration } from './task-duration';

/**
 * Sets the number of rows and of placeholders alike, so the card keeps its number of lines once
 * loaded.
 */
const RECENT_LIMIT = 6;

/** The newest runs, and how each went. */
@Component({
  selector: 'qx-recent-activity',
  imports: [IconComponent, PageStateComponent, RouterLink, SkeletonComponent, StatusBadgeComponent],
  host: { class: 'qx-card' },
  templateUrl: './recent-activity.html',
  styleUrls: ['./section.css', './rows.css', './recent-activity.css'],
})
export class RecentActivityComponent {
  protected readonly view = inject(HomeView);
  protected readonly store = inject(TaskStore);
  protected readonly now = tickingClock();

  /**
   * Keeps the order of the store. Nothing is sorted here, so the newest runs come first only if
   * the store lists them first.
   */
  protected readonly runs = computed(() =>
    this.store.tasks().filter(({ workflowId }) => workflowId !== OPENED_FOLDER_WORKFLOW_ID),
  );
  /** The window may hold the newest alone. */
  protected readonly total = computed(
    () => `${this.runs().length}${this.store.completeSince() === null ? '' : '+'}`,
  );
  protected readonly recentTasks = computed(() => this.runs().slice(0, RECENT_LIMIT));
  /**
   * Exactly 6 runs fit and give false; with 7, six are shown and this is true.
   */
  protected readonly hasMoreTasks = computed(() => this.runs().length > RECENT_LIMIT);
  protected readonly placeholders = Array.from({ length: RECENT_LIMIT });
  protected readonly colorOf = statusColor;
  protected readonly relativeTime = timeAgo;
  protected readonly taskDuration = taskDuration;
}
