const isOn = (name: string): boolean => process.env[name] === '1';

const smoke = isOn('ORVANE_SMOKE_TEST');
const endToEnd = isOn('ORVANE_E2E_TEST');

/** How a scripted launch differs from one by a person. */
export const automation = {
  /** Opens the main window, reports that it works, and quits. */
  smoke,
  endToEnd,
  /** Several scripted launches may run side by side. */
  sharesMachine: smoke || endToEnd,
  skipsQuitPrompt: smoke || (endToEnd && !isOn('ORVANE_E2E_QUIT_PROMPT')),
  /** Where a smoke launch leaves its report. */
  smokeReadyFile: process.env['ORVANE_SMOKE_READY_FILE'],
} as const;
