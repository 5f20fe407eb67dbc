import { webhookProviders } from '../../shared/constants/integrations';
import type { Webhook } from '../../shared/records';

export const unknownProviderId = 'unknown-provider';

export interface WebhookGroup {
  id: string;
  name: string;
  iconClassNames: string;
  webhooks: Webhook[];
}

/** Groups webhooks by provider, in the order of their first webhook. Those of unknown providers form the last group. */
export function groupWebhooks(webhooks: readonly Webhook[], nameOfUnknown: string): WebhookGroup[] {
  const unknown: WebhookGroup = { id: unknownProviderId, name: nameOfUnknown, iconClassNames: 'tvi tvi-link', webhooks: [] };
  const known = new Map<string, WebhookGroup>();
  for (const webhook of webhooks) {
    const provider = Object.hasOwn(webhookProviders, webhook.provider) ? webhookProviders[webhook.provider] : undefined;
    if (provider && !known.has(provider.id)) known.set(provider.id, { ...provider, webhooks: [] });
    (provider ? known.get(provider.id)! : unknown).webhooks.push(webhook);
  }
  return [...known.values(), unknown].filter((group) => group.webhooks.length > 0);
}
