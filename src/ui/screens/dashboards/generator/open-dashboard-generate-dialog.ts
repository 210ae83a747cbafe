/*
 * Connects the general AI dialog with what is particular to dashboards: the channels for
 * clarifying and generating, the choice of data, and the storing. One signal holds that choice;
 * the component writes it, while the obstacle and the request read it. Each draft goes through
 * writeOnce, so the dialog resolves with a dashboard that is already stored.
 */
import type { Dialog } from '@angular/cdk/dialog';
import { signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { DashboardDefinition } from '#shared/dashboards/definition';

import type { AiRequest } from '../../../kit/ai-questions/ai-request';
import { draftingWork } from '../../../kit/ai-questions/drafting-work';
import { openAiGenerateDialog } from '../../../kit/ai-questions/open-ai-dialogs';
import type { IpcClient } from '../../../services/ipc-client';
import type { DashboardRecords } from '../dashboard-records';
import type { DataChoice } from './data-choice';
import { writeOnce } from './write-once';

/**
 * Has the AI write a dashboard over data of the user's choice, and stores it. Resolves with it, or with
 * nothing when the user leaves.
 */
export async function openDashboardGenerateDialog(
  dialog: Dialog,
  ipc: IpcClient,
  records: DashboardRecords,
): Promise<DashboardDefinition | undefined> {
  // Loaded when the dialog is opened, which keeps the component out of the code that imports this
  // function.
  const { DataChoiceComponent } = await import('./data-choice');
  const choice = signal<DataChoice>({ mode: 'new-database' });
  // Made anew for each opening: a draft that could not be stored is kept for attempts in this
  // dialog and forgotten with it.
  const make = writeOnce({
    // Here, signal is the AbortSignal of the request and hides the imported function of that name.
    write: (wish: AiRequest & { readonly data: DataChoice }, signal) =>
      ipc.invoke(IPC.dashboards.aiGenerate, wish, signal),
    store: (dashboard) => records.create(dashboard.name, dashboard),
  });

  return openAiGenerateDialog<DashboardDefinition>(dialog, {
    ...draftingWork<DashboardDefinition>({
      clarify: (request, signal) => ipc.invoke(IPC.dashboards.aiClarify, request, signal),
      // The choice is read when generating starts. It is part of the wish that writeOnce compares,
      // so another source or connection leads to a new draft, even for the same prompt.
      generate: (request, signal) => make({ ...request, data: choice() }, signal),
    }),
    title: 'AI Dashboard Generator',
    promptSubtitle:
      'Describe your operational dashboard and AI will generate grounded widgets in seconds.',
    questionsSubtitle: 'A couple of questions before we build it:',
    questionsIntro: 'Your answers decide what the widgets show.',
    noun: 'dashboard',
    placeholder:
      'e.g. Build a Sales CRM Pipeline tracking monthly revenue vs profit margin on a dual-axis chart, win-rate progress dial, and active deals table with action buttons.',
    mentionKinds: [],
    examples: [
      'Sprint Task Productivity Tracker with task status distribution, failure rates, and execution time trend',
      'DevOps Infrastructure Monitor showing uptime %, response latencies, error rates, and API endpoints',
      'Executive Revenue & Margins with Dual-Axis combo chart, deals won, and pipeline distribution',
    ],
    emptyPromptError: 'Describe the dashboard that you want.',
    emptyResultError: 'The AI returned no dashboard. Describe it in other words and try again.',
    choices: {
      view: DataChoiceComponent,
      inputs: { choice },
      // An empty text means that nothing is in the way. Being a function, it sees the choice as it
      // is when asked.
      obstacle: () =>
        choice().mode === 'existing' && !choice().connectionId
          ? 'Choose the database that the dashboard shall read.'
          : '',
    },
  });
}
