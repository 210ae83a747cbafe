import { manifestFieldsSchema } from '#shared/connectors/manifest/manifest-fields';

/** Rules for single fields, as the manifest itself has them. */

const { advisories, webhookTrigger } = manifestFieldsSchema.shape;
const advisory = advisories.unwrap().element.shape;
const trigger = webhookTrigger.unwrap().shape;

interface Rule {
  safeParse(value: string): { readonly success: boolean };
}

const follows = (rule: Rule) => (value: string) => rule.safeParse(value).success;

export const isTriggerId = follows(trigger.id);
export const isHeaderName = follows(trigger.signature.shape.headerName);
/** The names that lead to a value within an answer or a delivery: "data.id". */
export const isDataPath = follows(trigger.payloadPaths.valueType);
export const isAdvisoryId = follows(advisory.id);
export const isVersion = follows(advisory.fixedVersion);
