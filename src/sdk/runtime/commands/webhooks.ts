import { TavrinErrorCodes } from '../../../shared/errorCodes';
import { validateParameters } from '../../../shared/utils/validateParameters';
import type { Commands, CommandTools } from '../../types';

const number = { type: 'number' } as const;
const string = { type: 'string' } as const;

function needNumber(id: unknown, description: string) {
  if (!Number.isFinite(id)) throw { ...TavrinErrorCodes.MISSING_PARAMETERS, description };
}

/** Webhooks: URLs that are called when something happens in a list. */
export default ({ tavrinFetch }: CommandTools): Commands => ({
  createThirdPartyWebhook: (params) =>
    tavrinFetch.post(
      '/webhooks',
      validateParameters(params, {
        provider: string,
        locale: { type: 'string', default: 'en' },
        triggerType: number,
        listId: number,
        url: string,
      }),
    ),
  async deleteThirdPartyWebhook(id: number) {
    needNumber(id, 'Invalid webhookId.');
    return tavrinFetch.delete(`webhooks/${id}`);
  },
  async getThirdPartyWebhook(id: number) {
    needNumber(id, 'Invalid webhookId.');
    return tavrinFetch.get(`/webhooks/${id}`);
  },
  async getWebhooksForList(listId: number) {
    needNumber(listId, 'Invalid listId');
    return tavrinFetch.get(`/webhooks/list/${listId}`);
  },
});
