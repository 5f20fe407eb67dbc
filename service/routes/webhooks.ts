import { without } from 'lodash-es';
import { CODES, type Webhook } from '../../src/shared/records';
import { demand } from '../access/rights';
import { lists } from '../db/tables';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { type Check, filledText, integer, oneOf, optional, text } from '../http/parameters';
import { syncWebhooks } from '../http/pushes';
import { route } from '../http/route';
import { hasEnded, webhooks } from '../lists/webhooks';

/** Notifications belong to a user, and webhooks to a list. */
const supportedTriggers = without(Object.values(CODES.triggerTypes), CODES.triggerTypes.NEW_NOTIFICATIONS);

const httpsUrl: Check<string> = (value, name) => {
  const url = text(value, name);
  if (!URL.canParse(url) || new URL(url).protocol !== 'https:') {
    throw failure('API_VALIDATION_FAILED', `"${name}" must be an address that begins with https.`);
  }
  return url;
};

export default [
  route('POST /api/v1/webhooks', 'user', {
    body: {
      provider: filledText,
      listId: integer,
      triggerType: oneOf(...supportedTriggers),
      locale: optional(text),
      url: httpsUrl,
    },
    handle({ user, body }) {
      const { id: listId } = found(lists.get(body.listId));
      demand('createWebhooksForList', 'list', listId);
      syncWebhooks(listId);
      return webhooks.insert({ locale: 'en', ...body, created_by: user.id, clientId: caller().session?.clientId });
    },
  }),

  route('GET /api/v1/webhooks/list/:listId', 'list: getWebhooksForList', {
    handle({ list, grant, user }) {
      const mayManage = grant.permissions.includes('createWebhooksForList');
      const isShown = ({ created_by }: Webhook) => mayManage || created_by === user?.id;
      // the complete URL is enough to send to it, so other users see only the host
      return webhooks.where({ listId: list.id }).map((webhook) => ({
        ...webhook,
        ...(isShown(webhook) ? {} : { url: new URL(webhook.url).origin }),
        ...(hasEnded(webhook) ? { hasEnded: true } : {}),
      }));
    },
  }),

  route('GET /api/v1/webhooks/:webhookId', 'user', {
    handle({ user, params }) {
      const webhook = found(webhooks.find(params.webhookId));
      if (webhook.created_by !== user.id) throw failure('FORBIDDEN');
      return webhook;
    },
  }),

  route('DELETE /api/v1/webhooks/:webhookId', 'user', {
    handle({ user, params }) {
      const webhook = found(webhooks.find(params.webhookId));
      // users who have left the list can still delete their own webhooks
      if (webhook.created_by !== user.id) demand('createWebhooksForList', 'list', webhook.listId);
      webhooks.remove(webhook.id);
      syncWebhooks(webhook.listId);
    },
  }),
];
