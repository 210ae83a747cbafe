import { expect, it, vi } from 'vitest';

import { sampleStep } from '#shared/workflow/samples';

import { notificationService } from '../../notifications/notification-service';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { handler } from './notification';

it('sends nothing when one of its channels does not exist', async () => {
  const dispatch = vi.spyOn(notificationService, 'dispatch').mockResolvedValue();
  const notify = (...channels: string[]) =>
    handler.execute(sampleStep('notify', 'NOTIFICATION', { channels }), sampleContext());

  await expect(notify('toast', 'webhook')).rejects.toThrow('no notification channel "webhook"');
  expect(dispatch).not.toHaveBeenCalled();
  await notify('toast');
  expect(dispatch).toHaveBeenCalledOnce();
});
