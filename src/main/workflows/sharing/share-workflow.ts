/*
 * Exchanges workflows between profiles as encrypted text. An export loads the workflow, wraps it
 * with a kind and schema number, seals it and checks the length. An import goes the other way:
 * JSON, envelope, decryption, kind, definition, and only then storage. Both leave an audit entry
 * once they have succeeded, and importing relies on the private key of the pair whose public half
 * was given to the sender.
 */
import { z } from 'zod';

import { LONGEST_SHARED_TEXT } from '#shared/channels/workflow-sharing';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import { isRecord, parseJson } from '#shared/workflow/json-value';
import { workflowSchema } from '#shared/workflow/workflow-schema';

import { recordAudit } from '../../audit/audit';
import { decryptP2PPayload, encryptP2PPayload } from '../../core/peer-envelope';
import { createWorkflow } from '../edit-workflow';
import { requireWorkflow } from '../../records/read-workflow';
import { getOrCreateP2PIdentity } from './sharing-identity';

const KIND = 'orvane.workflow';
const SCHEMA = 1;

/** Base64 has several spellings of some bytes, of which only one was sent. */
const base64 = z.string().refine((text) => Buffer.from(text, 'base64').toString('base64') === text);

/**
 * Strict, so an extra or renamed field is refused instead of being silently dropped.
 */
const envelopeSchema = z.strictObject({
  version: z.literal(1),
  ephemeralPublicKey: base64,
  iv: base64,
  authTag: base64,
  ciphertext: base64,
});

/**
 * Asking for the key is enough to create and store the pair when there is none yet.
 */
export const p2pPublicKey = (): string => getOrCreateP2PIdentity().publicKey;

/** The workflow as a text that only the holder of the key can open. */
export function exportEncryptedWorkflow(id: string, recipientPublicKey: string): string {
  const workflow = requireWorkflow(id);
  const sealed = seal({ kind: KIND, schema: SCHEMA, workflow }, recipientPublicKey);
  // Measured after sealing, because encryption and Base64 make the text longer than the workflow
  // it holds.
  if (sealed.length > LONGEST_SHARED_TEXT) {
    throw new Error('This workflow is too large to be shared as a text. Export it as a file.');
  }
  const { name } = workflow;
  recordAudit({ action: 'Workflow Encrypted Exported', newValue: { id, name } });
  return sealed;
}

function seal(payload: unknown, recipientPublicKey: string): string {
  try {
    return JSON.stringify(encryptP2PPayload(payload, recipientPublicKey));
  } catch (cause) {
    // Whatever goes wrong while sealing is reported as a bad key; the cause keeps the real error.
    throw new Error('That public key is not a valid Orvane sharing key.', { cause });
  }
}

/** Stores the workflow of a sealed text as a new one, whatever this profile has already. */
export function importEncryptedWorkflow(encryptedPayload: string): WorkflowDefinition {
  const envelope = parseJson(encryptedPayload);
  // Only text that does not parse stops here. The text "null" is valid JSON and is refused by the
  // envelope schema instead.
  if (envelope === undefined) throw new Error('Encrypted workflow payload is not valid JSON.');
  const payload = open(envelope, getOrCreateP2PIdentity().privateKey);
  // Kind and schema lie inside the encrypted part, so they can be compared only after opening.
  if (!isRecord(payload) || payload.kind !== KIND || payload.schema !== SCHEMA) {
    throw new Error('Encrypted payload is not a supported Orvane workflow.');
  }
  const shared = workflowSchema.parse(payload.workflow);
  // The sender's id is not kept, but the version is: "Sample" at 2.3.4 arrives as "Sample
  // (shared)" at 2.3.4.
  const workflow = createWorkflow({ ...shared, id: '', name: `${shared.name} (shared)` });
  const { id, name } = workflow;
  recordAudit({ action: 'Workflow Encrypted Imported', newValue: { id, name } });
  return workflow;
}

function open(envelope: unknown, privateKey: string): unknown {
  try {
    // The envelope is parsed inside the try, so a malformed envelope and a wrong key give the same
    // message.
    return decryptP2PPayload(envelopeSchema.parse(envelope), privateKey);
  } catch (cause) {
    throw new Error(
      'Could not decrypt this payload — it was not encrypted for your public key, or has been tampered with.',
      { cause },
    );
  }
}
