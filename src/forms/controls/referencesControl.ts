import { uniqBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { labelled } from '../../binding/utils/labelled';
import type { Injector } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListElement, ListEntry, Uuid, View } from '../../shared/records';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { describedError, describeError, nameError } from '../../shared/utils/errorOf';
import type { DialogHandle } from '../../ui/contracts';
import type { ResultEntry } from '../contracts';
import { dropUnsentEntry } from '../fill/submission';
import { type ControlConnection, controlController } from '../frame/connectControl';

const coveredClass = 'tavrin-form-dialog--covered-by-another-form';

/** Follows the referenced entries. At first, these are the entries of the answer, including those that subforms have created. */
function followReferences(
  { scope, element, memory, readList, writeValues }: ControlConnection,
  $injector: Injector,
  targetList: List | null,
) {
  const uuids = readList<Uuid>('references');
  const references$ = ObservableValue(uuids.flatMap((uuid) => memory?.createdEntries.get(uuid) ?? []));
  onScopeEnd(
    scope,
    references$.onChange((entries) =>
      writeValues({
        [entryValueKey(element, 'references')]: entries.map(({ uuid }) => uuid),
        // the answer cache recognizes unsent entries by their missing id
        [entryValueKey(element, 'references_sort')]: entries.map(({ id, uuid, displayString }) => ({
          id: memory?.createdEntries.has(uuid) ? null : id,
          uuid,
          displayString,
        })),
      }),
    ),
  );

  const stored = uuids.filter((uuid) => !memory?.createdEntries.has(uuid));
  // visitors can't load an entry again that was archived after they had chosen it
  const chosen = readList<ListEntry>('references_sort');
  if (targetList && stored.length > 0) {
    $injector
      .get('TavrinStore')
      .entries({ listId: targetList.id })
      .loadViaUUID({ uuids: stored })
      .then(
        (loaded) => {
          const known = [...loaded, ...references$.getValue(), ...chosen];
          const initial = uuids.flatMap((uuid) => known.find((entry) => entry.uuid === uuid) ?? []);
          references$.setValue(uniqBy([...initial, ...references$.getValue()], 'uuid'));
        },
        // the answer keeps its uuids until the selection changes
        (error) => console.warn('The referenced entries could not be loaded.', error),
      );
  }
  return references$;
}

function summarize($injector: Injector, listEntry: ListEntry, listElements: readonly ListElement[]) {
  const ecMap = $injector.get('TavrinStore').getEcMap();
  return listElements
    .flatMap((element) => {
      const { name, isStatic } = ecMap[element.elementcategory];
      const text = !element.isPrimary && !isStatic && $injector.get('ElementsTextTemplates')[name]?.({ element, listEntry });
      return text ? labelled(element.name, text) : [];
    })
    .join(' ');
}

lazyModule('tavrin.forms').component('tavrinFormViewReferencesInputControl', {
  templateUrl: '/lazy-modules/tavrin.forms/controls/references-input',
  controller: controlController((connection, $injector) => {
    const { scope, host, control, element, memory, transactionId, demand } = connection;
    const translate = $injector.get('$translate').instant;
    const FormService = $injector.get('FormService');
    const TavrinStore = $injector.get('TavrinStore');
    const childList = element.elementData.childList as (List & { ACCESS_DENIED?: boolean }) | undefined;
    const targetList = childList && !childList.ACCESS_DENIED ? childList : null;
    const references$ = followReferences(connection, $injector, targetList);

    function requireTargetList() {
      if (!targetList) throw describedError(translate('ERRORS.FORBIDDEN.DESCRIPTION'));
      return targetList;
    }
    const loadElements = async () => TavrinStore.elements({ listId: requireTargetList().id }).load();
    const isShown = ({ uuid }: ListElement) => !control.hiddenListElementUuids?.includes(uuid);
    const shownElements$ = ObservableValue.fromPromise(
      loadElements().then((elements) => elements.filter(isShown)),
      [],
    );

    // treat a filter or a subform that cannot be loaded as not set
    const inTargetList = (uuid: Uuid | null | undefined) => (targetList && uuid ? { listId: targetList.id, uuid } : null);
    const [filterIds, subformIds] = [inTargetList(control.filterUUID), inTargetList(control.formViewUUID)];
    const whenFilter =
      filterIds &&
      TavrinStore.listFilter(filterIds)
        .load()
        .then(
          ({ filterTree }) => filterTree,
          () => null,
        );
    const whenSubform =
      subformIds &&
      TavrinStore.listView(subformIds)
        .load()
        .catch(() => null);

    async function buildSubform(
      view: View,
      listElements: readonly ListElement[],
      entryDefaults: ResultEntry,
    ): Promise<DialogHandle<ListEntry>> {
      // the field only contains a few properties of its list, without the cover image and the workspace
      const list = await TavrinStore.list({ id: requireTargetList().id }).load();
      const settings = FormService.getFillingSettings(view);
      const pages = FormService.getPagesForView({ view, listElements, list });
      const subform = $injector.get('FormDialog')({
        ...settings,
        list,
        pages,
        transactionId,
        formViewId: view.id,
        entryDefaults,
        cancelable: true,
        hideBranding: true,
      });
      const onToggle = ({ isOpen }: { isOpen: boolean }) => void host.closest('.tavrin-form-dialog').toggleClass(coveredClass, isOpen);
      return {
        ...subform,
        open: () =>
          subform.open({ onToggle }).then((entry) => {
            memory?.createdEntries.set(entry.uuid, entry);
            memory?.addSubformCaptcha(settings.captcha);
            return entry;
          }),
      };
    }

    function reportFailure(error: unknown) {
      console.error(error);
      $injector.get('ToastService').create({
        type: 'error',
        title: nameError(error) ?? translate('ERRORS.UNKNOWN_ERROR.NAME'),
        message: describeError(error) ?? translate('ERRORS.UNKNOWN_ERROR.DESCRIPTION'),
        showOkayButton: true,
        timeout: 5000,
      });
      return null;
    }

    async function buildSelectionDialog() {
      const [filter, subform] = [await whenFilter, await whenSubform];
      const SelectReferenceDialog = $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'SelectReferenceDialog');
      return SelectReferenceDialog({
        childList: requireTargetList(),
        excludedUUIDs: references$.getValue().map(({ uuid }) => uuid),
        hiddenListElementUuids: control.hiddenListElementUuids,
        allowCreation: Boolean(subform || control.allowCreation),
        filter,
        createEntry: subform
          ? async ({ listElements, listEntryPrototype }) => (await buildSubform(subform, listElements, listEntryPrototype)).open()
          : undefined,
      });
    }

    async function buildCreationDialog() {
      const [listElements, filter, subform] = [await loadElements(), await whenFilter, await whenSubform];
      if (!subform) return null;
      const userId = $injector.get('AuthenticationService').getCurrentUserId();
      const prefilled = filter
        ? await TavrinStore.entries({ listId: requireTargetList().id }).tryToMatchFilter({ listEntry: {}, filter, userId })
        : {};
      return buildSubform(subform, listElements, prefilled as ResultEntry);
    }

    expose(scope, {
      placeholder:
        control.placeholder ||
        translate('CONTROLS.REFERENCES.ADD_REFERENCE', { entryName: $injector.get('utils').getListEntryNameForList({ list: childList }) }),
      rows$: computed(scope, [references$, shownElements$], (entries, listElements) =>
        entries.map((entry) => {
          const summary = summarize($injector, entry, listElements);
          return { uuid: entry.uuid, title: entry.displayString || summary, subTitle: entry.displayString ? summary : '' };
        }),
      ),
      canAdd$: computed(scope, [references$], ({ length }) => Boolean(control.multiple) || length === 0),
      errorMessage$: computed(scope, [references$], ({ length }) => demand(length)),
      getAddReferenceDialog: () => buildSelectionDialog().catch(reportFailure),
      getCreateReferenceDialog: () => buildCreationDialog().catch(reportFailure),
      handleSelectedReference: (entry: ListEntry) => references$.setValue(uniqBy([...references$.getValue(), entry], 'uuid')),
      async removeReference(uuid: Uuid) {
        references$.setValue(references$.getValue().filter((entry) => entry.uuid !== uuid));
        memory?.createdEntries.delete(uuid);
        if (targetList) await dropUnsentEntry($injector, { listId: targetList.id, uuid });
      },
    });
  }),
});
