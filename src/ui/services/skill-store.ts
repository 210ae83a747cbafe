import { Service, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS, type CommandChannel } from '#shared/channels';
import type { AnswerOf, InputOf } from '#shared/commands/commands';
import type {
  SkillDetail,
  SkillImport,
  SkillScope,
  SkillSource,
  SkillSummary,
} from '#shared/skills/skill-summary';

import { IpcClient } from './ipc-client';

/** Whose skills are meant, beside those of all projects. */
export interface SkillLocation {
  readonly projectId?: string;
  readonly taskId?: string;
}

type Answer<Channel extends CommandChannel> = Promise<AnswerOf<Channel>>;

/** Where a skill comes from, in words. */
export const SKILL_SOURCE_LABELS: Readonly<Record<SkillSource, string>> = {
  project: 'This project',
  global: 'All projects',
  'claude-project': 'Claude (this project)',
  'claude-user': 'Claude (your account)',
};

/** The skills, as the main process finds them, and every command on them. */
@Service()
export class SkillStore {
  private readonly ipc = inject(IpcClient);
  private readonly changes = signal(0);

  /** Grows with each change of any skill. */
  readonly revision = this.changes.asReadonly();

  constructor() {
    this.ipc.on(IPC_EVENTS.skillsChanged, () => this.changes.update((count) => count + 1));
  }

  list(location: SkillLocation = {}): Promise<readonly SkillSummary[]> {
    return this.ipc.invoke(IPC.skills.list, { ...location });
  }
  detail(id: string, location: SkillLocation = {}): Promise<SkillDetail> {
    return this.ipc.invoke(IPC.skills.detail, { id, ...location });
  }

  create(input: InputOf<'skills:create'>): Promise<SkillDetail> {
    return this.ipc.invoke(IPC.skills.create, input);
  }

  /** Replaces the whole SKILL.md. The answer has another id when the name has changed. */
  save(id: string, content: string, location: SkillLocation = {}): Promise<SkillDetail> {
    return this.ipc.invoke(IPC.skills.save, { id, content, ...location });
  }

  setEnabled(id: string, enabled: boolean): Answer<'skills:setEnabled'> {
    return this.ipc.invoke(IPC.skills.setEnabled, { id, enabled });
  }

  settings(): Answer<'skills:settings'> {
    return this.ipc.invoke(IPC.skills.settings, {});
  }

  setIncludeClaude(include: boolean): Answer<'skills:setIncludeClaude'> {
    return this.ipc.invoke(IPC.skills.setIncludeClaude, { include });
  }

  /** Its folder goes to the trash. */
  remove(id: string, location: SkillLocation = {}): Answer<'skills:remove'> {
    return this.ipc.invoke(IPC.skills.remove, { id, ...location });
  }

  readFile(id: string, file: string, location: SkillLocation = {}): Answer<'skills:readFile'> {
    return this.ipc.invoke(IPC.skills.readFile, { id, file, ...location });
  }

  writeFile(
    id: string,
    file: string,
    content: string,
    location: SkillLocation = {},
  ): Promise<SkillDetail> {
    return this.ipc.invoke(IPC.skills.writeFile, { id, file, content, ...location });
  }

  /** An empty file, where there is none yet. */
  addFile(id: string, file: string, location: SkillLocation = {}): Promise<SkillDetail> {
    const input = { id, file, content: '', isNew: true, ...location };
    return this.ipc.invoke(IPC.skills.writeFile, input);
  }

  deleteFile(id: string, file: string, location: SkillLocation = {}): Promise<SkillDetail> {
    return this.ipc.invoke(IPC.skills.deleteFile, { id, file, ...location });
  }

  reveal(id: string, location: SkillLocation = {}): Answer<'skills:reveal'> {
    return this.ipc.invoke(IPC.skills.reveal, { id, ...location });
  }

  /** The user chooses a folder or an archive. */
  importSkills(
    scope: SkillScope,
    kind: 'folder' | 'archive',
    location: SkillLocation = {},
  ): Answer<'skills:import'> {
    return this.ipc.invoke(IPC.skills.importSkills, { scope, kind, ...location });
  }

  copyTo(id: string, scope: SkillScope, location: SkillLocation = {}): Promise<SkillImport> {
    return this.ipc.invoke(IPC.skills.copyTo, { id, scope, ...location });
  }

  exportSkill(id: string, location: SkillLocation = {}): Answer<'skills:export'> {
    return this.ipc.invoke(IPC.skills.exportSkill, { id, ...location });
  }

  /** Has a model write a skill, and stores nothing. */
  draft(input: InputOf<'skills:draft'>, signal?: AbortSignal): Answer<'skills:draft'> {
    return this.ipc.invoke(IPC.skills.draft, input, signal);
  }
}
