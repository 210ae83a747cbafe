/*
 * Fills the tables of sprints, tasks and daily developer activity, all placed relative to today.
 * Sprint dates follow from a fixed first Sunday, so the two-week rhythm stays the same whichever
 * day the data is made. For every sprint, each developer gets a handful of tasks, and the points
 * of these tasks are summed up into the sprint's own row. A task's status is drawn from the state
 * of its sprint, and its progress, dates and hours follow from that status. Activity is drawn
 * separately and isn't derived from the tasks.
 */
import type { DatabaseSync } from 'node:sqlite';

import { calendarDay } from '#shared/dashboards/date-value';

import { insertInto } from '../insert-into';
import {
  addDays,
  addMinutes,
  daysFrom,
  earlier,
  isoTime,
  MINUTES_A_DAY,
  startOfDay,
} from '../local-time';
import { type Rng, round2 } from '../random';
import { DEVELOPERS } from './team';
import { SPRINT_GOALS, TASK_TITLES } from './texts';

const SPRINT_DAYS = 14;
/** A Sunday on which a sprint began. */
const FIRST_SPRINT = new Date(2024, 0, 7);
const SPRINTS = 8;
/**
 * Counted from zero: indexes 0 to 5 are completed, 6 is active and 7 is planned. With the first
 * number 40, the active one is Sprint 46.
 */
const ACTIVE_SPRINT = 6;
const FIRST_SPRINT_NUMBER = 40;
const FIRST_TASK_NUMBER = 101;
const ACTIVITY_DAYS = 120;

interface Sprint {
  readonly id: number;
  readonly name: string;
  readonly start: Date;
  readonly status: 'Completed' | 'Active' | 'Planned';
}

/** Two-week sprints around today, with their tasks, and what the team did on each working day. */
export function seedDelivery(db: DatabaseSync, rng: Rng, now: Date): void {
  seedSprints(db, rng, now);
  seedActivity(db, rng, now);
}

function seedSprints(db: DatabaseSync, rng: Rng, now: Date): void {
  const insertSprint = insertInto(db, 'sprints');
  const insertTask = insertInto(db, 'dev_tasks');
  const today = startOfDay(now);
  const days = daysFrom(FIRST_SPRINT, today) % SPRINT_DAYS;
  // The remainder says how far into its sprint today is: 20 days after the first sprint began it
  // is 6, so the active one began 6 days ago. Before that date the remainder is negative: -3 means
  // 11 days ago, not 3 days ahead.
  const activeStart = addDays(today, days < 0 ? -days - SPRINT_DAYS : -days);
  // Runs on through all sprints and developers, which keeps the task keys unique.
  let taskNumber = FIRST_TASK_NUMBER;

  for (let index = 0; index < SPRINTS; index++) {
    const sprint: Sprint = {
      id: index + 1,
      name: `Sprint ${FIRST_SPRINT_NUMBER + index}`,
      start: addDays(activeStart, (index - ACTIVE_SPRINT) * SPRINT_DAYS),
      status: index < ACTIVE_SPRINT ? 'Completed' : index === ACTIVE_SPRINT ? 'Active' : 'Planned',
    };
    let committed = 0;
    let completed = 0;
    for (const developer of DEVELOPERS) {
      const count = (sprint.status === 'Planned' ? 5 : 7) + rng.int(0, 2);
      for (let made = 0; made < count; made++) {
        const task = drawTask(rng, now, sprint, developer, `ORV-${taskNumber++}`);
        insertTask(task);
        committed += task.story_points;
        if (task.status === 'Done') completed += task.story_points;
      }
    }
    // Written after the tasks because only now are both sums of points complete.
    insertSprint({
      id: sprint.id,
      name: sprint.name,
      start_date: calendarDay(sprint.start),
      end_date: calendarDay(addDays(sprint.start, SPRINT_DAYS - 1)),
      status: sprint.status,
      goal: SPRINT_GOALS[index] ?? null,
      committed_points: committed,
      completed_points: completed,
    });
  }
}

function drawTask(
  rng: Rng,
  now: Date,
  sprint: Sprint,
  { name, speed, components }: (typeof DEVELOPERS)[number],
  key: string,
) {
  const component = rng.weighted(components);
  const type = rng.weighted([
    ['Feature', 5],
    ['Bug', 3],
    ['Chore', 1.5],
    ['Spike', 0.6],
  ]);
  const title = rng.pick(TASK_TITLES[component]);
  const priority = rng.weighted([
    ['Critical', 0.6],
    ['High', 2.4],
    ['Medium', 4],
    ['Low', 1.8],
  ]);
  const points = rng.pick([1, 2, 3, 3, 5, 5, 8, 13]);
  const estimate = round2(points * rng.float(3.2, 4.6));
  const createdDay = addDays(sprint.start, -rng.int(1, 12));
  const dueDay = addDays(sprint.start, rng.int(4, 13));
  const status = drawStatus(rng, now, sprint);
  // In the active sprint this day can still lie ahead. The start time written below is therefore
  // capped at now, or at the completion if there is one.
  const startDay = status === 'To Do' ? undefined : addDays(sprint.start, rng.int(0, 5));
  // In days, and at least half a day. A task of 8 points takes 6 days on average at speed 1, and
  // about 5.4 at speed 1.12.
  const cycle = round2(Math.max(0.5, rng.normal((points * 0.75) / speed, 1.8)));
  let completed: Date | undefined;
  if (status === 'Done' && startDay) {
    completed = addMinutes(startDay, cycle * MINUTES_A_DAY);
    // A task that is done can't end in the future, so its end moves to between half an hour and
    // ten hours ago.
    if (completed > now) completed = addMinutes(now, -rng.int(30, 600));
  }
  const progress = drawProgress(rng, status);
  // Hours for the part that is done, more for slower members: an estimate of 20 hours at 50% with
  // a factor of 1 and speed 0.9 gives 11.11. A task not yet begun has progress 0 and so spent 0.
  const spent = round2((((estimate * progress) / 100) * rng.float(0.8, 1.35)) / speed);
  return {
    task_key: key,
    title: type === 'Bug' ? `Fix: ${title.toLowerCase()}` : title,
    type,
    priority,
    status,
    assignee: name,
    sprint: sprint.name,
    sprint_id: sprint.id,
    component,
    story_points: points,
    estimate_hours: estimate,
    spent_hours: spent,
    progress,
    // Early in a sprint some of these days are still to come. Nobody works on a task before it began.
    created_at: isoTime(earlier(now, addMinutes(createdDay, rng.int(480, 1020)))),
    started_at: startDay
      ? isoTime(earlier(completed ?? now, addMinutes(startDay, rng.int(480, 720))))
      : null,
    completed_at: completed ? isoTime(completed) : null,
    due_date: calendarDay(dueDay),
    cycle_days: completed ? cycle : null,
    is_overdue: status !== 'Done' && dueDay < startOfDay(now) ? 1 : 0,
    reopened: rng.chance(0.07) ? 1 : 0,
  };
}

/**
 * A planned sprint has only tasks to do. A completed one still leaves about 4% of its tasks
 * blocked or in review.
 */
function drawStatus(rng: Rng, now: Date, { status, start }: Sprint) {
  if (status === 'Planned') return 'To Do';
  if (status === 'Completed') {
    return rng.weighted([
      ['Done', 16],
      ['Blocked', 0.4],
      ['In Review', 0.3],
    ]);
  }
  // From 0 on the first day to 13/14 on the last, which keeps every weight positive. Halfway
  // through, Done weighs 6 and To Do 2.5, compared with 2 and 4 at the start.
  const elapsed = daysFrom(start, now) / SPRINT_DAYS;
  return rng.weighted([
    ['Done', 2 + 8 * elapsed],
    ['In Review', 2],
    ['In Progress', 4],
    ['To Do', 4 - 3 * elapsed],
    ['Blocked', 0.9],
  ]);
}

/**
 * Matches the statuses that drawStatus can return, one case each. With strict type checks, a new
 * status without a case here doesn't compile.
 */
function drawProgress(rng: Rng, status: ReturnType<typeof drawStatus>): number {
  switch (status) {
    case 'Done':
      return 100;
    case 'In Review':
      return rng.int(85, 95);
    case 'In Progress':
      return rng.int(20, 80);
    case 'Blocked':
      return rng.int(10, 60);
    case 'To Do':
      return 0;
  }
}

function seedActivity(db: DatabaseSync, rng: Rng, now: Date): void {
  const insert = insertInto(db, 'dev_activity');
  for (let back = ACTIVITY_DAYS - 1; back >= 0; back--) {
    const day = addDays(startOfDay(now), -back);
    if (!isWorkday(day)) continue;
    for (const { name, speed } of DEVELOPERS) {
      // About one working day in twenty has no row for a member, so a reader of the table can't
      // count on one row per person and day.
      if (rng.chance(0.05)) continue;
      const isSunday = day.getDay() === 0;
      // Sundays open the working week and get an extra hour of meetings. Meetings also reduce the
      // focus hours below, which stop at zero: 7.6 hours logged with 2.5 in meetings and 0.5 lost
      // otherwise leave 4.6.
      const meetings = round2(rng.float(0.5, 2.5) + (isSunday ? 1 : 0));
      const hours = round2(Math.min(9.5, rng.normal(7.6, 1.2)));
      const commits = Math.max(0, Math.round(rng.normal(5.5 * speed, 3)));
      const opened = rng.int(0, 2);
      insert({
        day: calendarDay(day),
        member: name,
        commits,
        prs_opened: opened,
        prs_merged: Math.min(opened + rng.int(0, 1), 3),
        reviews: rng.int(0, 4),
        lines_added: commits * rng.int(18, 70),
        lines_removed: commits * rng.int(5, 30),
        hours_logged: hours,
        focus_hours: round2(Math.max(0, hours - meetings - rng.float(0.3, 1))),
        meeting_hours: meetings,
      });
    }
  }
}

/** The working week runs from Sunday to Thursday. */
const isWorkday = (day: Date): boolean => day.getDay() < 5;
