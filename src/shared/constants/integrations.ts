import { CODES } from '../records';

/** Limits, triggers, actions and expressions of automation rules. */
export const automation = CODES.automation;

/** The events that trigger a webhook. The ids of their texts start with "TRIGGER_TYPES." and "TRIGGER_TYPE_DESCRIPTIONS.". */
export const triggerTypes = CODES.triggerTypes;

const providers = {
  msteams: { id: 'msteams', name: 'Microsoft Teams', iconClassNames: 'tvi tvi-3members-o' },
  zapier: { id: 'zapier', name: 'Zapier', iconClassNames: 'tvi tvi-automations-o' },
};

/** Keyed by the `provider` of a webhook. The page groups webhooks by `id`. */
export const webhookProviders: Readonly<Record<string, { id: string; name: string; iconClassNames: string }>> & typeof providers =
  providers;

/** The services that linked files are stored in. */
export const thirdPartyFileProviders = CODES.fileProviders;
