import { Injectable, computed, inject, signal } from '@angular/core';

import { SKILL_FILE } from '#shared/skills/skill-file';
import { type SkillDetail, type SkillSummary, errorsOf } from '#shared/skills/skill-summary';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { mayReplace } from '../../../services/editing/store-edits';
import { LatestRequest } from '../../../services/latest-request';
import { type SkillLocation, SkillStore } from '../../../services/skill-store';
import { ToastService } from '../../../services/toast';
import { isEditable } from '../skill-texts';

/** The skill that the user reads or edits, and the one of its files that is in the editor. */
@Injectable()
export class OpenSkill {
  private readonly store = inject(SkillStore);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  private readonly reads = new LatestRequest();
  private readonly follows = new LatestRequest();
  /** Another number after each thing that the user has done here. */
  private visit = 0;
  private readonly shown = signal<SkillDetail | null>(null);
  /** The text of the open file as it was last read or written. */
  private readonly storedText = signal('');
  private readonly gone = signal(false);
  private readonly writing = signal(false);
  private lastSave = Promise.resolve();
  private location: SkillLocation = {};

  readonly skill = this.shown.asReadonly();
  /** Relative to the folder of the skill. */
  readonly file = signal(SKILL_FILE);
  readonly text = signal('');
  readonly stored = this.storedText.asReadonly();
  readonly saving = this.writing.asReadonly();
  readonly dirty = computed(() => this.text() !== this.storedText());
  /** It was deleted elsewhere, and there are edits that stand nowhere else. */
  readonly isGone = this.gone.asReadonly();
  readonly editable = computed(() => {
    const skill = this.shown();
    return skill !== null && isEditable(skill) && !this.gone();
  });

  /** Whether what is in the editor may give way. Asks if it is stored nowhere. */
  async mayLeave(): Promise<boolean> {
    await this.lastSave;
    if (!this.dirty()) return true;
    return this.confirmations.confirm({
      title: 'Discard unsaved changes?',
      message: 'Your edits to this skill have not been saved.',
      confirmText: 'Discard',
      danger: true,
    });
  }

  async open(id: string, location: SkillLocation): Promise<void> {
    const isOpen = id === this.shown()?.id;
    if ((isOpen && this.dirty()) || !(await this.mayLeave())) return;
    await this.toasts.orTell('Skill not opened', () => this.read(id, SKILL_FILE, location));
  }

  /** Also reads the open file again, which takes back what was not saved. */
  async openFile(file: string): Promise<void> {
    const skill = this.shown();
    if (!skill || !(await this.mayLeave())) return;
    await this.toasts.orTell('File not opened', () => this.read(skill.id, file, this.location));
  }

  close(): void {
    this.reads.begin();
    this.shown.set(null);
    this.show(SKILL_FILE, '');
  }

  /** Takes over what has changed in the folders. Edits that were not saved stay, whatever happened. */
  async follow(skills: readonly SkillSummary[]): Promise<void> {
    const skill = this.shown();
    if (!skill || this.writing()) return;
    // One that was renamed elsewhere is still in its folder.
    const now =
      skills.find(({ id }) => id === skill.id) ?? skills.find(({ dir }) => dir === skill.dir);
    if (this.dirty()) {
      this.gone.set(!now);
      if (now) this.shown.set({ ...skill, ...now });
    } else if (now) {
      const file = now.files.includes(this.file()) ? this.file() : SKILL_FILE;
      // If it has gone meanwhile, the next list says so.
      await this.readAgain(now.id, file).catch(() => undefined);
    } else {
      this.close();
    }
  }

  save(): Promise<void> {
    if (this.editable() && this.dirty() && !this.writing()) this.lastSave = this.write();
    return this.lastSave;
  }

  async addFile(name: string): Promise<void> {
    const path = name.trim().replace(/^\/+/, '');
    const skill = this.shown();
    if (!path || !skill || !this.editable()) return;
    if (path === SKILL_FILE || skill.files.includes(path)) return this.openFile(path);
    if (!(await this.mayLeave())) return;
    await this.toasts.orTell('File not added', async () => {
      this.shown.set(await this.store.addFile(skill.id, path, this.location));
      this.show(path, '');
    });
  }

  async deleteFile(file: string): Promise<void> {
    const skill = this.shown();
    const agreed = await this.confirmations.confirm({
      title: `Delete ${file}?`,
      message: 'This removes the file from the skill.',
      confirmText: 'Delete',
      danger: true,
    });
    if (!skill || !agreed) return;
    await this.toasts.orTell('File not deleted', async () => {
      const left = await this.store.deleteFile(skill.id, file, this.location);
      this.shown.set(left);
      if (file === this.file()) this.show(SKILL_FILE, left.content);
    });
  }

  private async write(): Promise<void> {
    const skill = this.shown();
    if (!skill) return;
    const { location } = this;
    const [file, text] = [this.file(), this.text()];
    await this.toasts.once(this.writing, 'Skill not saved', async () => {
      const now = await this.load(skill.id, file, location).catch(() => undefined);
      const isNewer = now?.content !== this.storedText();
      if (isNewer && !(await mayReplace(this.confirmations, file))) return;
      const saved =
        file === SKILL_FILE
          ? await this.store.save(skill.id, text, location)
          : await this.store.writeFile(skill.id, file, text, location);
      this.visit++;
      this.storedText.set(text);
      this.shown.set(saved);
      const [fault] = errorsOf(saved);
      if (fault) {
        this.toasts.error('Saved, but the skill cannot be used yet', fault.message);
      } else {
        this.toasts.success('Skill saved');
      }
    });
  }

  private async read(id: string, file: string, location: SkillLocation): Promise<void> {
    const isLatest = this.reads.begin();
    const { skill, content } = await this.load(id, file, location);
    if (!isLatest()) return;
    this.location = location;
    this.shown.set(skill);
    this.show(file, content);
  }

  /** Gives way to whatever the user does meanwhile. */
  private async readAgain(id: string, file: string): Promise<void> {
    const isLatest = this.follows.begin();
    const { visit } = this;
    const { skill, content } = await this.load(id, file, this.location);
    if (!isLatest() || visit !== this.visit || this.dirty()) return;
    this.shown.set(skill);
    this.show(file, content);
    this.visit = visit;
  }

  private async load(id: string, file: string, location: SkillLocation) {
    const skill = await this.store.detail(id, location);
    const { content } = file === SKILL_FILE ? skill : await this.store.readFile(id, file, location);
    return { skill, content };
  }

  private show(file: string, text: string): void {
    this.visit++;
    this.gone.set(false);
    this.file.set(file);
    this.text.set(text);
    this.storedText.set(text);
  }
}
