import type { BuiltInApp } from '../built-in-app';

type TaskAppFacts = Omit<BuiltInApp, 'category' | 'previewMode' | 'previewFormat' | 'layout'>;

/** An app with which people change the tasks that a dashboard shows. It opens over the dashboard. */
export const taskApp = ({
  submitLabel,
  ...facts
}: TaskAppFacts & { readonly submitLabel: string }): BuiltInApp => ({
  ...facts,
  category: 'Projects & Tasks',
  previewMode: 'result',
  previewFormat: 'markdown',
  layout: {
    mode: 'default',
    orientation: 'horizontal',
    accentColor: null,
    submitLabel,
    sections: [],
    rules: [],
    spacing: 'comfortable',
  },
});
