/*
 * Connects the user's Trello account, loads the boards and starts their import. The token is kept
 * with the user's connectors on the server: `getTrelloBoards` tests it with a direct request to
 * Trello, opens the pop-up for a new one if the test fails, and then asks the application's server
 * for the boards. `importTrello` reads the token again, sends the chosen boards with fresh uuids,
 * and hands these uuids to the progress toast.
 */
import { v4 as createUuid } from 'uuid';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { TrelloImportData } from '../../shared/records';
import { errorOf } from '../../shared/utils/errorOf';
import type { TrelloService } from '../contracts';
import { getFromOutside, popupSize, requireToken } from './outsideRequests';
import { importSettings } from './settings';

const { trelloRoot, trelloKey } = importSettings;
/**
 * The key comes last in the spread, so it wins over a `key` in the query.
 */
const trelloUrl = (endpoint: string, query: Record<string, string>) =>
  `${trelloRoot}/1/${endpoint}?${new URLSearchParams({ ...query, key: trelloKey })}`;

/** The server may return the organization in the format of Trello. */
type Organization = { id: string; name: string; displayName?: string };
/**
 * An empty display name falls back to the name as well, because of `||`.
 */
const toOrganization = ({ id, name, displayName }: Organization) => ({ id, name: displayName || name });

lazyModule('tavrin.dialogs').factory(
  'TrelloService',
  inject(
    [
      '$q',
      '$translate',
      'AuthenticationService',
      'globals',
      'ImportLogic',
      'ListModelService',
      'showSpinnerForListImport',
      'TavrinRest',
      'utils',
    ],
    (
      $q,
      $translate,
      AuthenticationService,
      globals,
      logic,
      ListModelService,
      showSpinnerForListImport,
      TavrinRest,
      utils,
    ): TrelloService => {
      // Asks for the user on each call instead of keeping the token, since `openTrelloPopup` may
      // just have stored another one.
      const getToken = async () => (await AuthenticationService.requestCurrentUser())?.tokens?.trello_token;

      async function checkTrelloToken() {
        try {
          // A missing token throws in `requireToken` before any request is sent, and so ends in
          // the same `false` as a token that Trello refuses.
          await $q.when(getFromOutside(trelloUrl('members/me', { token: requireToken(await getToken()) })));
          return true;
        } catch {
          // request a new token, whatever the reason
          return false;
        }
      }

      async function openTrelloPopup() {
        const url = trelloUrl('authorize', {
          scope: 'read',
          name: 'Tavrin',
          expiration: '30days',
          response_type: 'token',
          callback_method: 'postMessage',
          return_url: `${globals.serverUrl}/trello`,
        });
        const token = await utils.openPostMessagePopup({ ...popupSize, url, popupName: 'Trello', origin: new URL(trelloRoot).origin });
        // Must finish before the caller goes on, because `getTrelloBoards` reads the token back
        // from the user and not from this function.
        await AuthenticationService.changeConnectors({ trello_token: requireToken(token, 'No token sent from Trello!') });
      }

      return {
        checkTrelloToken,
        openTrelloPopup,

        async getTrelloBoards() {
          logic.clearError();
          try {
            if (!(await checkTrelloToken())) await openTrelloPopup();
            const data: TrelloImportData = await TavrinRest.get('imports/trello/data', { trelloToken: await getToken() });
            // Joins each board with the lists that were imported from it before. A board without
            // such lists gets an empty array, so that the dialog can map over it.
            return data.boards.map(({ id, name, idOrganization, organization }) => ({
              id,
              name,
              idOrganization: idOrganization ?? null,
              organization: organization ? toOrganization(organization) : null,
              existingLists: data.existingListsByBoardId[id] ?? [],
            }));
          } catch (error) {
            logic.showConnectionError(error, $translate.instant('TRELLO_IMPORT.CONNECTING_FAILED'));
            // Resolves instead of rejecting. The dialog takes `undefined` as a failure, which
            // differs from an empty array for a user without boards.
            return undefined;
          }
        },

        async importTrello(workspaceAllId, boards) {
          // The uuids are made here, before the request, so that the toast can recognise the new
          // lists when they are announced.
          const trelloBoards = boards.map(({ id, name, idOrganization }) => ({ id, name, idOrganization, uuid: createUuid() }));
          try {
            await ListModelService.importTrello(workspaceAllId, { trelloToken: await getToken(), trelloBoards });
          } catch (error) {
            logic.showError(error);
            // Rethrown after it is shown, so the submit does not count as a success and the toast
            // below is not created.
            throw errorOf(error);
          }
          showSpinnerForListImport({ title: 'Trello', uuidsToWaitFor: trelloBoards.map(({ uuid }) => uuid) });
        },
      };
    },
  ),
);
