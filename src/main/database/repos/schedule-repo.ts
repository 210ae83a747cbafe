import { APPROVAL_ORDER } from '#shared/agent/policy';
import type { Schedule } from '#shared/records/schedule';

import { getDb, now, safeParse, toJson } from '../client';
import { schedules } from '../schema/triggers';
import type { RecordOf } from '../table';
import { readAddress, sealAddress } from './repository-address';

type ScheduleRow = RecordOf<typeof schedules>;

export type NewSchedule = Pick<
  Schedule,
  'id' | 'name' | 'workflowId' | 'scheduleType' | 'cronExpression' | 'timezone' | 'enabled'
> &
  Partial<
    Pick<
      Schedule,
      | 'prompt'
      | 'repositoryUrl'
      | 'providerId'
      | 'model'
      | 'attachments'
      | 'approvalMode'
      | 'workspaceRoot'
    >
  >;

export type SchedulePatch = Partial<Omit<Schedule, 'id' | 'createdAt' | 'updatedAt'>>;

export const scheduleRepo = {
  create({ attachments = [], repositoryUrl, ...schedule }: NewSchedule): Schedule {
    const time = now();
    return toSchedule(
      getDb().insert(schedules, {
        ...schedule,
        repositoryUrl: sealAddress(repositoryUrl),
        attachmentsJson: toJson(attachments),
        nextExecution: null,
        lastExecution: null,
        createdAt: time,
        updatedAt: time,
      }),
    );
  },

  /** Writes what the patch holds and returns the schedule, or null when there is none. */
  update(id: string, { attachments, repositoryUrl, ...patch }: SchedulePatch): Schedule | null {
    getDb().update(
      schedules,
      { id },
      {
        ...patch,
        repositoryUrl: sealAddress(repositoryUrl),
        attachmentsJson: toJson(attachments) ?? undefined,
        updatedAt: now(),
      },
    );
    return scheduleRepo.get(id);
  },

  get(id: string): Schedule | null {
    const row = getDb().one(schedules, { id });
    return row && toSchedule(row);
  },

  /** Newest first. */
  list: (): Schedule[] =>
    getDb()
      .list(schedules, { order: ['createdAt desc', 'rowid desc'] })
      .map(toSchedule),

  listEnabled: (): Schedule[] =>
    getDb()
      .list(schedules, { where: { enabled: true } })
      .map(toSchedule),

  remove: (id: string): void => void getDb().delete(schedules, { id }),
};

function toSchedule({
  attachmentsJson,
  approvalMode,
  repositoryUrl,
  ...row
}: ScheduleRow): Schedule {
  return {
    ...row,
    repositoryUrl: readAddress(repositoryUrl, row.id),
    attachments: safeParse<Schedule['attachments']>(attachmentsJson, []),
    approvalMode: APPROVAL_ORDER.find((mode) => mode === approvalMode) ?? null,
  };
}
