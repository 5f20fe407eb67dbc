import { difference, isEqual, noop, pick } from 'lodash-es';
import { startAttempt } from '../../binding/failureToast';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { textTypes } from '../../shared/constants/texts';
import type { ListEntry, Uuid } from '../../shared/records';
import { path } from '../../shared/urls';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { getEntryValue, toEntryValues } from '../../shared/utils/entries/entryValue';
import { type TextPlace, textPlaceIn } from '../../shared/utils/texts/textPlace';
import type { TextDraft } from '../../ui/contracts';
import type { CellTarget, CellTexts } from '../contracts';
import { copyCell, fromClipboardText, fromTypedText, isWritten, toClipboardText, type UserFormats, type Values } from './clipboardValues';
import { makeTypedNames } from './typedNames';

type Place = Pick<CellTarget, 'listEntry' | 'listElement'>;

const part = 'unsaved';

const orNull = (value: unknown) => (value === undefined || value === '' ? null : value);

/** Reads what is typed or pasted into the cells of all grids. */
lazyModule('tavrin.controls.grid').factory(
  'CellTexts',
  inject(
    ['$injector', '$rootScope', '$translate', 'AuthenticationService', 'DateControlService', 'TavrinStore', 'TextDrafts', 'ToastService'],
    ($injector, $rootScope, $translate, AuthenticationService, DateControlService, TavrinStore, TextDrafts, ToastService): CellTexts => {
      const getFormats = (): UserFormats => ({
        getFormat: DateControlService.getFormat,
        decimalFormat: AuthenticationService.getUserSettings().decimalFormat,
      });
      const toCell = ({ listEntry, listElement }: Place) => ({
        listEntry,
        listElement,
        categoryName: getElementCategoryName(listElement, TavrinStore.getEcMap()),
      });
      const getText = (place: Place) => toClipboardText(toCell(place), getFormats());

      /* ------------------------------------------------- texts that are no value */

      const partOf = ({ uuid }: { uuid: Uuid }) => `${uuid}_${part}`;
      const placeOf = ({ listEntry, listElement }: Place) => textPlaceIn(listEntry, partOf(listElement));
      const nameOf = (place: TextPlace) => `${place.uuid}/${place.part}`;
      /** Drafts keep them for the next page. Looking up the drafts of all cells would slow down scrolling. */
      const unsaved = new Map<string, TextDraft>();
      for (const key of TextDrafts.getKeys()) {
        const draft = typeof key !== 'string' && key.part.endsWith(`_${part}`) && TextDrafts.get(key);
        if (draft) unsaved.set(nameOf(key as TextPlace), draft);
      }

      const reportChange = ({ listElement }: Place) => void $rootScope.$emit('tavrin-unsaved-cell-text-changed', listElement.uuid);
      function forget(place: Place) {
        const isKept = unsaved.size > 0 && unsaved.delete(nameOf(placeOf(place)));
        if (isKept) TextDrafts.remove(placeOf(place));
        return isKept;
      }
      const forgetUnsaved = (place: Place) => void (forget(place) && reportChange(place));

      function getUnsaved(place: Place) {
        const draft = unsaved.size > 0 ? unsaved.get(nameOf(placeOf(place))) : undefined;
        if (!draft) return undefined;
        // names stand behind the value, whoever changes it
        if (!draft.former || draft.former.text === getText(place)) return draft.text;
        // the value was changed elsewhere
        forget(place);
        return undefined;
      }

      function keep(place: Place, draft: TextDraft) {
        unsaved.set(nameOf(placeOf(place)), draft);
        TextDrafts.set(placeOf(place), draft);
        reportChange(place);
      }
      const keepUnsaved = (place: Place, text: string) =>
        names.isNamed(place) ? names.keep(place, text) : keep(place, { text, former: { text: getText(place), textType: textTypes.PLAIN } });

      const names = makeTypedNames($injector, {
        get: getUnsaved,
        set: (place, text) => (text ? keep(place, { text }) : forgetUnsaved(place)),
        findEntries: (listElement) =>
          [...unsaved.keys()].flatMap((name) => (name.endsWith(`/${partOf(listElement)}`) ? name.slice(0, name.indexOf('/')) : [])),
      });

      /** Changes the text that is no value, or not yet. Undo reverts this in its turn, and not an earlier change instead. */
      function changeUnsaved({ list, listEntry, listElement }: CellTarget, change: () => void) {
        const place = { listEntry, listElement };
        const former = getUnsaved(place);
        // names that are still being looked up will be values
        let other = names.isPending(place) ? undefined : former;
        change();
        if (getUnsaved(place) === former) return;
        function swap() {
          const present = getUnsaved(place);
          if (present === other) return false;
          forgetUnsaved(place);
          // Names are not looked up again. Those that were found would be saved by a new change, which ends the redo.
          if (other) keepUnsaved(place, other);
          other = present;
          return true;
        }
        TavrinStore.addUndo(
          { action: 'UPDATE_LIST_ENTRY', identifiers: { listId: list.id, uuid: listEntry.uuid }, keys: [partOf(listElement)] },
          { undo: swap, redo: swap },
        );
      }

      async function copyFiles({ list, listEntry, listElement }: CellTarget, fileIds: number[]) {
        const tellFailure = startAttempt($injector, { textId: 'TABLE_VIEW.FILES_NOT_COPIED' });
        const toast = ToastService.create({
          message: $translate.instant('TABLE_VIEW.COPYING_FILES', { count: fileIds.length }),
          showOkayButton: false,
          showSpinner: true,
          onClick: false,
        });
        try {
          const url = path`lists/${list.id}/entries/${listEntry.uuid}/elements/${listElement.id}/files/copy`;
          const entry = await $injector.get('TavrinRest').post<ListEntry>(url, { fileIds });
          $rootScope.$emit('tavrin-collection-listentries-changed', [entry]);
        } catch {
          tellFailure();
        } finally {
          toast.dismiss();
        }
      }

      function write(target: CellTarget, written: string | Values, former = target.listEntry, read = fromTypedText) {
        const { list, listEntry, listElement } = target;
        const { categoryName } = toCell(target);
        if (typeof written === 'string' && names.isNamed(target))
          return void (written.trim() && changeUnsaved(target, () => names.write(target, written)));
        const values = read(written, toCell(target), getFormats());
        if (!values) {
          // an input of one line would join the lines
          if (isWritten(categoryName)) changeUnsaved(target, () => keepUnsaved(target, String(written).replace(/\s*\n\s*/g, '; ')));
          return undefined;
        }
        changeUnsaved(target, () => forgetUnsaved(target));
        if (categoryName === 'Files') {
          const fileIds = difference(getEntryValue(values, listElement, 'files'), getEntryValue(listEntry, listElement, 'files') ?? []);
          return fileIds.length > 0 ? copyFiles(target, fileIds) : undefined;
        }
        const isSame = Object.entries(values).every(([key, value]) => isEqual(orNull(value), orNull(listEntry[key as keyof ListEntry])));
        if (isSame) return undefined;
        // of a title, the later one holds
        const isMerged = categoryName === 'Textfield' && !listElement.isPrimary;
        const formerValues = isMerged ? pick(former, Object.keys(values)) : undefined;
        const model = TavrinStore.entry({ listId: list.id, uuid: listEntry.uuid });
        return target.save?.(values, formerValues) ?? TavrinStore.dispatch(model.update(values), { formerValues });
      }

      /** The store reports a refused change. */
      const save = (...written: Parameters<typeof write>) => void write(...written)?.then(undefined, noop);

      return {
        getText,
        tick(target) {
          const { listEntry, listElement, categoryName } = toCell(target);
          if (categoryName === 'Checkbox')
            save(target, toEntryValues(listElement, { checked: !getEntryValue(listEntry, listElement, 'checked') }));
        },
        getUnsaved,
        keepUnsaved: (target, text) => changeUnsaved(target, () => keepUnsaved(target, text)),
        forgetUnsaved: (target) =>
          changeUnsaved(target, () => (names.isNamed(target) ? names.forgetMissing(target) : forgetUnsaved(target))),
        isPending: names.isPending,
        addName: (target, named) => void names.add(target, named).catch(console.warn),
        getMissingName: names.getMissing,
        resolveMissingName: (target, text, chosen) => changeUnsaved(target, () => void names.resolve(target, text, chosen)),
        complete: names.complete,
        write,
        isReadable: (place, text) => fromTypedText(text, toCell(place), getFormats()) !== undefined,
        copy({ clipboardData }, place) {
          copyCell(clipboardData, toCell(place), getText(place));
        },

        paste: (target, pasted) => save(target, pasted, target.listEntry, fromClipboardText),

        empty(target) {
          const isEmptied = isWritten(toCell(target).categoryName);
          if (isEmptied) save(target, '');
          return isEmptied;
        },
      };
    },
  ),
);
