import type { Type } from '@angular/core';

import { ActivitySectionComponent } from '../activity/activity-section';
import { AgentSectionComponent } from '../agent/agent-section';
import { AiQuestionsSectionComponent } from '../ai-questions/ai-questions-section';
import { CodeEditorSectionComponent } from '../code-editor/code-editor-section';
import { CollectionSectionComponent } from '../collection/collection-section';
import { ComposerSectionComponent } from '../composer/composer-section';
import { BadgeSectionComponent } from '../badge/badge-section';
import { DateSectionComponent } from '../date/date-section';
import { FormRuntimeSectionComponent } from '../form-runtime/form-runtime-section';
import { IconSectionComponent } from '../icon/icon-section';
import { ListSectionComponent } from '../list/list-section';
import { MarkdownEditorSectionComponent } from '../markdown-editor/markdown-editor-section';
import { MenuSectionComponent } from '../menu/menu-section';
import { PageSectionComponent } from '../page/page-section';
import { PaginationSectionComponent } from '../pagination/pagination-section';
import { SelectSectionComponent } from '../select/select-section';

/** What the page shows of each folder of the kit. */
export const sections: readonly { readonly title: string; readonly content: Type<unknown> }[] = [
  { title: 'Selects', content: SelectSectionComponent },
  { title: 'Date pickers', content: DateSectionComponent },
  { title: 'Forms of apps', content: FormRuntimeSectionComponent },
  { title: 'Agents and approval', content: AgentSectionComponent },
  { title: 'Lists of records', content: CollectionSectionComponent },
  { title: 'Lists with details', content: ListSectionComponent },
  { title: 'Action menus', content: MenuSectionComponent },
  { title: 'Status badges', content: BadgeSectionComponent },
  { title: 'Pagers', content: PaginationSectionComponent },
  { title: 'Agents at work', content: ActivitySectionComponent },
  { title: 'Prompt composer', content: ComposerSectionComponent },
  { title: 'Code editor', content: CodeEditorSectionComponent },
  { title: 'Markdown editor', content: MarkdownEditorSectionComponent },
  { title: 'Questions of a model', content: AiQuestionsSectionComponent },
  { title: 'Page states', content: PageSectionComponent },
  { title: 'Icons', content: IconSectionComponent },
];
