import { v4 as createUuid } from 'uuid';
import type { ObservableValue } from '../../binding/contracts';
import { startAttempt } from '../../binding/failureToast';
import type { Injector } from '../../framework/injectables';
import { moment } from '../../shared/dateTime';
import type { List, ListElement, ListEntry } from '../../shared/records';
import { splitPastedText } from '../splitPastedText';
import type { makeEntryCreation } from './entryCreation';

interface AddLine {
  $injector: Injector;
  selectedList$: ObservableValue<List>;
  text$: ObservableValue<string>;
  createEntry: ReturnType<typeof makeEntryCreation>;
  restoreText(text: string): void;
  reportFailure(): void;
  focus(): void;
}

/** Creates several entries at once: one for each pasted line or dropped file. */
export function makeSeveralEntries({ $injector, selectedList$, text$, createEntry, restoreText, reportFailure, focus }: AddLine) {
  const $translate = $injector.get('$translate');
  const AuthenticationService = $injector.get('AuthenticationService');
  const TavrinConfirmService = $injector.get('TavrinConfirmService');
  const utils = $injector.get('utils');

  /** Returns the order in which to create several entries, so that the list shows them in their given order. */
  function getOrderOfCreation(given: readonly unknown[]): number[] {
    const indices = given.map((_one, index) => index);
    // each new entry is placed before the previous one, unless the user has chosen to add them at the end
    return AuthenticationService.getUserSettings().defaultSortOrderForNewEntries === 'highest' ? indices : indices.reverse();
  }

  async function createEntriesForLines(pieces: readonly string[]) {
    const selected = selectedList$.getValue();
    const indices = getOrderOfCreation(pieces);
    const undoStep = createUuid();
    const tellFailure = startAttempt($injector, { textId: 'ADD_ENTRY_CONTROL.PASTE_LINES_CONFIRMATION.CREATION_ERROR' });
    const saves = indices.map((index) => createEntry(pieces[index], selected, { indexInBuffer: index, undoStep }));
    text$.setValue('');
    const results = await Promise.allSettled(saves);
    const failed = indices.filter((_index, place) => results[place].status === 'rejected').sort((one, other) => one - other);
    if (failed.length === 0) return;
    text$.setValue(failed.map((index) => pieces[index]).join('\n'));
    tellFailure();
  }

  const describeAmount = (amount: number) =>
    $translate.instant('ADD_ENTRY_CONTROL.CREATE_ENTRIES', {
      amount,
      entryName: utils.getListEntryNameForList({ list: selectedList$.getValue(), amount }),
    });

  /** Asks whether to create an entry for each pasted line. The text is pasted into the input first. */
  async function splitPasted({ clipboardData }: ClipboardEvent) {
    const pasted = clipboardData?.getData('text/plain').replaceAll('\r\n', '\n');
    if (!pasted || clipboardData!.files.length > 0 || text$.getValue().trim() !== pasted.trim()) return;
    const pieces = splitPastedText(pasted, $injector.get('MultilineTextService'));
    if (pieces.length < 2) return;

    // lines of a list that have no marker belong to the piece above them
    const lineCount = pasted.split('\n').filter((line) => line.trim()).length;
    const ask = (id: string) => $translate.instant(`ADD_ENTRY_CONTROL.PASTE_LINES_CONFIRMATION.${id}`, { lineCount });
    const isToBeSplit = await TavrinConfirmService.confirmAsBoolean({
      title: ask('TITLE'),
      text: ask('QUESTION'),
      okButtonText: describeAmount(pieces.length),
      okButtonClass: 'tavrin-button-primary',
      cancelButtonText: ask('CONTINUE_EDITING'),
    });
    if (isToBeSplit) void createEntriesForLines(pieces);
    focus();
  }

  async function getFilesElement(selected: List): Promise<ListElement> {
    const elementcategories = Object.values($injector.get('TavrinStore').getEcMap());
    return $injector.get('ListElementGenerator').getOrCreateFileElementForList({ list: selected, elementcategories });
  }
  const upload = ({ listId, uuid: entryUUID }: ListEntry, { uuid: elementUUID }: ListElement, files: readonly File[]) =>
    $injector.get('TavrinFileUploadService').uploadFilesForEntry({ listId, elementUUID, entryUUID, files, addToUndoStack: false });

  async function createEntriesForFiles(files: readonly File[]): Promise<ListEntry[]> {
    if (files.length === 0) return [];
    const selected = selectedList$.getValue();
    const typed = text$.getValue();
    const { dateFormat, timeFormat } = AuthenticationService.getUserSettings();
    const defaultText = $translate.instant('ADD_ENTRY_CONTROL.FILE_DROP_CONFIRMATION.DEFAULT_TEXT', {
      day: moment().format(dateFormat),
      time: moment().format(timeFormat),
    });
    const isOneEach =
      files.length === 1 ||
      (await TavrinConfirmService.confirmAsBoolean({
        title: $translate.instant('ADD_ENTRY_CONTROL.FILE_DROP_CONFIRMATION.TITLE', { fileCount: files.length }),
        text: $translate.instant('ADD_ENTRY_CONTROL.FILE_DROP_CONFIRMATION.QUESTION'),
        okButtonText: describeAmount(files.length),
        okButtonClass: 'tavrin-button-primary',
        cancelButtonText: describeAmount(1),
      }));

    text$.setValue('');
    try {
      if (!isOneEach) {
        const entry = await createEntry(typed || defaultText, selected, { typed });
        await upload(entry, await getFilesElement(selected), files);
        return [entry];
      }
      try {
        const element = await getFilesElement(selected);
        const undoStep = createUuid();
        return await Promise.all(
          getOrderOfCreation(files).map(async (indexInBuffer) => {
            const file = files[indexInBuffer];
            const entry = await createEntry(typed || file.name || defaultText, selected, { indexInBuffer, typed: '', undoStep });
            upload(entry, element, [file]).catch(reportFailure);
            return entry;
          }),
        );
      } catch (error) {
        // report it once for all files
        restoreText(typed);
        throw error;
      }
    } catch (error) {
      console.error('Entry could not be created', error);
      reportFailure();
      throw error;
    }
  }

  return { splitPasted, createEntriesForFiles };
}
