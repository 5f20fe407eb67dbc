import { isEmpty } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import type { Injector } from '../../framework/injectables';
import { enrichmentTypes } from '../../shared/constants/activities';
import type { ListEntry } from '../../shared/records';
import type { ChatInput, PendingEnrichment } from '../contracts';

const { FILE, LINK, LIST_ENTRY } = enrichmentTypes;

/** Adds and removes attachments in a comment input. */
export function makePendingEnrichments($injector: Injector, { enrichments$ }: ChatInput) {
  const store = $injector.get('TavrinStore');
  const chat = $injector.get('SharedChatService');
  const add = (added: PendingEnrichment[]) => enrichments$.setValue([...enrichments$.getValue(), ...added]);
  /** Does nothing if the attachment was removed or sent in the meantime. */
  const replace = (uuid: string, replacement: PendingEnrichment) =>
    enrichments$.setValue(enrichments$.getValue().map((pending) => (pending.uuid === uuid ? replacement : pending)));
  const toEntryLink = (listEntry: ListEntry): PendingEnrichment => ({
    uuid: createUuid(),
    type: LIST_ENTRY,
    listId: listEntry.listId,
    listEntryUUID: listEntry.uuid,
    listEntry,
  });

  async function lookUp(link: PendingEnrichment, url: string) {
    const target = chat.parseEntryUrl(url);
    if (!target) {
      const { metadata } = await store.getLinkMetadata({ url });
      if (!isEmpty(metadata)) replace(link.uuid, { ...link, data: { url, metadata } });
      return;
    }
    const list = await $injector.get('WorkspacesAndListsLiveCache').getList({ shortId: target.listShortId }, { loadIfNotInCache: true });
    const entry = list && (await store.entries({ listId: list.id }).loadEntryUsingAllId({ listEntryAllId: target.entryAllId }));
    if (entry) replace(link.uuid, toEntryLink(entry));
  }

  return {
    selectFiles: (files: readonly File[]) => add(files.map((file) => ({ uuid: createUuid(), type: FILE, file }))),
    addEntryEnrichment: (entry: ListEntry) => add([toEntryLink(entry)]),
    removeCommentEnrichment: ({ uuid }: PendingEnrichment) =>
      enrichments$.setValue(enrichments$.getValue().filter((pending) => pending.uuid !== uuid)),

    addLinksOfText(text: string) {
      for (const link of chat.parseLinkEnrichmentsFromText(text)) {
        const { url } = link.data;
        if (enrichments$.getValue().some(({ type, data }) => type === LINK && data?.url === url)) continue;
        add([link]);
        // the link also works without a preview
        lookUp(link, url).catch(() => {});
      }
    },
  };
}
