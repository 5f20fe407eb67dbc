import { groupBy } from 'lodash-es';
import { offerLostText } from '../../binding/offerLostText';
import { textTypes } from '../../shared/constants/texts';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { entryTextKey } from '../../shared/utils/entries/entryValue';
import { textsIn } from '../../shared/utils/texts/textsIn';
import type { ListPage } from './listPage';

/**
 * Offers texts that were typed in entries of the list before the page was closed, if somebody else has removed the entry since. There is no
 * place left that would show the draft.
 */
export async function offerTextsOfGoneEntries({ list, $injector, hasEnded }: ListPage) {
  const TavrinStore = $injector.get('TavrinStore');
  // without a connection, only the stored entries are known
  if (!TavrinStore.isOnline()) return;
  const TextDrafts = $injector.get('TextDrafts');
  const elements = await TavrinStore.elements({ listId: list.id }).load();
  const fields = elements.map((element) => entryTextKey({ uuid: '' }, element));
  const commentKey = new RegExp(`--list--${list.id}--list-entry--([\\w-]{36})-+message$`);
  const findEntry = (key: string) => {
    const field = fields.find((end) => key.endsWith(end));
    return field ? key.slice(0, -field.length) : (commentKey.exec(key)?.[1] ?? '');
  };

  for (const [uuid, keys] of Object.entries(groupBy(TextDrafts.getKeys(), findEntry))) {
    if (!uuid) continue;
    const state = await TavrinStore.entry({ listId: list.id, uuid })
      .load()
      .then(
        ({ deprecated_at }) => deprecated_at && 'archived',
        (error) => error?.code === TavrinErrorCodes.NOT_FOUND.code && 'deleted',
      );
    if (hasEnded()) return;
    // an archived entry can still be commented on
    const lost = keys.filter((key) => state === 'deleted' || (state === 'archived' && !commentKey.test(key)));
    const drafts = lost.map((key) => TextDrafts.get(key));
    const text = drafts.flatMap((draft) => textsIn({ text: draft?.text, textType: draft?.textType ?? textTypes.PLAIN })).join('\n');
    const title = $injector.get('$translate').instant('ACTION_FAILED_DIALOG.HEADING.AN_ERROR_OCCURRED');
    if (text) offerLostText($injector, title, text, { onClose: () => lost.forEach(TextDrafts.remove) });
  }
}
