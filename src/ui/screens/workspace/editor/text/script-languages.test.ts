/*
 * Checks that only script files of a task get a language, that updates carry the task, path and
 * content, and that a failing service gives an empty answer.
 */
import { TestBed } from '@angular/core/testing';

import { installFakeBridge } from '../../../../services/window-bridge.fixture';
import { scriptLanguages } from './script-languages';

it('asks the main process about scripts of a task alone, and survives when it can not tell', async () => {
  const bridge = installFakeBridge();
  const languageOf = TestBed.runInInjectionContext(scriptLanguages);
  expect(languageOf('TK1', 'README.md')).toBeUndefined();
  expect(languageOf('', 'src/Main.TS')).toBeUndefined();

  const language = languageOf('TK1', 'src/Main.TS');
  await language?.update('a();');
  expect(bridge.payloadsOf('lang:update')).toEqual([
    { id: 'TK1', path: 'src/Main.TS', content: 'a();' },
  ]);
  bridge.answer('lang:definition', () => {
    // The throw stands for a stopped service; definition must still resolve, to an empty list.
    throw new Error('The service has stopped.');
  });
  expect(await language?.definition(1)).toEqual([]);
  bridge.remove();
});
