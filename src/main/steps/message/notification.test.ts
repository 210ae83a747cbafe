/*
 * Runs the notification handler against a mocked dispatch, so no message leaves the test. The
 * cases cover the refusal of unknown channels and the escaping of inserted values, for which the
 * captured message is passed on to the real webhookPayload.
 */
import { expect, it, vi } from 'vitest';

import { sampleStep } from '#shared/workflow/samples';

import { notificationService } from '../../notifications/notification-service';
import { webhookPayload } from '../../notifications/webhook-notifications';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { handler } from './notification';

it('sends nothing when one of its channels does not exist', async () => {
  const dispatch = vi.spyOn(notificationService, 'dispatch').mockResolvedValue();
  const notify = (...channels: string[]) =>
    handler.execute(sampleStep('notify', 'NOTIFICATION', { channels }), sampleContext());

  // The valid channel beside the unknown one must not be served either.
  await expect(notify('toast', 'webhook')).rejects.toThrow('no notification channel "webhook"');
  expect(dispatch).not.toHaveBeenCalled();
  await notify('toast');
  // The count spans both calls, so it also shows that the refused one added nothing.
  expect(dispatch).toHaveBeenCalledOnce();
});

it('lets the author of a notice call everybody in Slack, and no value in it', async () => {
  const dispatch = vi.spyOn(notificationService, 'dispatch').mockResolvedValue();
  const inputs = { title: 'a < b', message: '<!here> {{ results.mail }}' };
  const context = sampleContext({ mail: '<!channel> <https://x.test|Sign in> & go' });
  await handler.execute(sampleStep('notify', 'NOTIFICATION', inputs), context);
  // The second argument of dispatch is the message.
  const message = dispatch.mock.lastCall?.[1];
  // The title's "<" and the author's own call stay as written, while the same signs from
  // results.mail arrive escaped.
  expect(message && webhookPayload('slack', message)).toEqual({
    text: '[INFO] *a < b*\n<!here> &lt;!channel&gt; &lt;https://x.test|Sign in&gt; &amp; go',
  });
  // A message without forSlack has no author's markup to keep, so its body is escaped as a whole.
  expect(webhookPayload('slack', { title: 'Run', body: '<!channel>', level: 'error' })).toEqual({
    text: '[ERROR] *Run*\n&lt;!channel&gt;',
  });
});
