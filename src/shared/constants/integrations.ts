import { CODES } from '../records';

/** Limits, triggers, actions and expressions of automation rules. */
export const automation = CODES.automation;

/** The events that trigger a webhook. Their texts are "TRIGGER_TYPES." and "TRIGGER_TYPE_DESCRIPTIONS." with the key. */
export const triggerTypes = CODES.triggerTypes;

const providers = {
  msteams: { id: 'msteams', name: 'Microsoft Teams', iconClassNames: 'tvi tvi-3members-o' },
  zapier: { id: 'zapier', name: 'Zapier', iconClassNames: 'tvi tvi-automations-o' },
};

/** Keyed by `provider` of a webhook; `id` groups them on screen. */
export const webhookProviders: Readonly<Record<string, { id: string; name: string; iconClassNames: string }>> & typeof providers =
  providers;

/** Where a linked file lives. */
export const thirdPartyFileProviders = CODES.fileProviders;
