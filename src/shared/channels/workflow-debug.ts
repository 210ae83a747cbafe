import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Trying out single steps of a workflow with stored data. */
export const commands = commandGroup('workflow', {
  mappingPreview: {},
  debugList: {},
  debugSave: {},
  debugClear: {},
  debugPreview: { callsPerMinute: 120 },
  debugHistory: {},
  debugCapture: { callsPerMinute: 60 },
});

export const contracts = () => ({
  mappingPreview: notYet('Debugging workflows'),
  debugList: notYet('Debugging workflows'),
  debugSave: notYet('Debugging workflows'),
  debugClear: notYet('Debugging workflows'),
  debugPreview: notYet('Debugging workflows'),
  debugHistory: notYet('Debugging workflows'),
  debugCapture: notYet('Debugging workflows'),
});
