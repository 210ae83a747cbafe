import { requestRuntime, type RuntimeHeaders } from '../providers/runtime/runtime-request';

/** Deletes the files of a model. False when the runtime refuses; it may not have the model. */
export async function deleteModel(
  tag: string,
  baseUrl: string,
  headers: RuntimeHeaders,
): Promise<boolean> {
  const response = await requestRuntime(baseUrl, '/api/delete', {
    method: 'DELETE',
    headers: { 'content-type': 'application/json', ...headers },
    body: JSON.stringify({ name: tag }),
  });
  await response.body?.cancel();
  return response.ok;
}
