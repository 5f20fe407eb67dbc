/*
 * Registers a factory for the dialog that sets up a list's iCal link: which list fields supply the
 * summary, date and description, and which hash ends the link's path. The list and its elements
 * are followed in the store, and the stored settings, the hash, the link and the preselected
 * fields are all derived from them. Field choices stay in local observables until the close
 * handler saves them together with the hash, whereas resetting the link saves at once. Disabling
 * runs through the same close handler, which recognises it by the submitted reason.
 */
import { isEmpty } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followResource, onScopeEnd } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { listAddons } from '../../shared/constants/addons';
import { apps } from '../../shared/editions';
import type { List, ListElement, ListFilter } from '../../shared/records';
import { findByResourceTag } from '../../shared/utils/entries/tasks';

/**
 * Submitted as the reason for closing, so that the close handler can tell disabling from an
 * ordinary save.
 */
const DISABLE = 'tavrin-ical-link-addon-disable';

/**
 * `key` is the property in the stored settings, while `interfaceKey` selects the tag in the
 * edition's iCal interface. `category` must equal the name of an element category, because the
 * controller looks the category up by it.
 */
const roles = [
  { key: 'summaryElementId', interfaceKey: 'summary', name: 'LIST_ADD_ONS.ICAL_LINK.SUMMARY', required: true, category: 'Textfield' },
  { key: 'dateElementId', interfaceKey: 'date', name: 'LIST_ADD_ONS.CALENDAR_SYNC.DATE_ELEMENT', required: true, category: 'Date' },
  { key: 'descriptionElementId', interfaceKey: 'description', name: 'DESCRIPTION', required: false, category: 'Textfield' },
] as const;

type Choice = Pick<ListElement, 'id' | 'name' | 'elementcategory'>;
/**
 * An empty settings object counts as no settings, so callers can test the result for truthiness to
 * learn whether the link is set up.
 */
const settingsOf = ({ settings }: List) => (isEmpty(settings?.iCalLink) ? undefined : settings?.iCalLink);

lazyModule('tavrin.dialogs').factory(
  'TavrinICalLinkAddonDialog',
  inject(
    [
      '$translate',
      'AddonSettingsLogic',
      'CollectionService',
      'globals',
      'TavrinAddonService',
      'TavrinConfirmService',
      'TavrinStore',
      'TavrinUiDialogService',
      'TavrinUiSelectDialog',
      'TavrinUrlService',
    ],
    (
      $translate,
      logic,
      CollectionService,
      { appType },
      TavrinAddonService,
      TavrinConfirmService,
      TavrinStore,
      TavrinUiDialogService,
      TavrinUiSelectDialog,
      TavrinUrlService,
    ) =>
      ({ list }: { list: List }) => {
        const listId = list.id;
        const addon = TavrinAddonService.getListAddon(list, listAddons.ICAL_LINK.id);
        // If the edition defines iCal tags, fields are preselected by tag and the stored ids are
        // not consulted; otherwise the user adjusts the mapping.
        const editionTags = apps[appType].interfaces?.iCal;
        // Both the dialog and `local` receive this object, so the key must match the
        // `initialElements` that the controller injects.
        const resolve = { initialElements: () => TavrinStore.elements({ listId }).load() };

        return TavrinUiDialogService.createDialog({
          title: $translate.instant(addon.name),
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-ical-link-addon',
          resolve,
          controller: inject(['$dialog', '$scope', local(resolve, 'initialElements')], ($dialog, $scope, initialElements) => {
            const list$ = followResource($scope, TavrinStore.list({ id: listId }), list);
            const elements$ = followResource($scope, TavrinStore.elements({ listId }), initialElements, ({ elements }) => elements);
            const stored$ = computed($scope, [list$], settingsOf);
            // A stored hash is reused, which keeps the link stable; without one a UUID is
            // generated here. The close handler saves the value held at that moment, so the link
            // then on display is the one that gets stored.
            const hash$ = computed($scope, [list$], (current) => settingsOf(current)?.hash ?? createUuid());
            const icalLink$ = computed($scope, [hash$], (hash) =>
              TavrinUrlService.getAbsolutePath(`api/v1/lists/${list.uuid}/ical/${hash}`),
            );
            const filters$ = ObservableValue<ListFilter[]>([]);
            const selectedFilter$ = ObservableValue<ListFilter | null>(null);
            const resettingLink$ = ObservableValue<boolean>(false);
            const savingInProgress$ = ObservableValue<boolean>(false);
            // A failure is only logged: `filters$` stays empty and the link can still be used
            // without a filter.
            TavrinStore.listFilters({ listId })
              .load()
              .then((filters) => filters$.setValue(filters), console.warn);

            const elementMappings = roles.map((role) => {
              // The category has to exist, since its id is read below for filtering, for the
              // placeholder and for the icon.
              const category = Object.values(TavrinStore.getEcMap()).find(({ name }) => name === role.category)!;
              const mappingElements$ = computed($scope, [elements$], (elements) =>
                elements.filter(({ elementcategory }) => elementcategory === category.id),
              );
              // Null means that nothing is selected; the close handler then leaves the role out of
              // the settings.
              const selectedElement$ = ObservableValue<Choice | null>(null);

              // Finds the initial field of this role among elements already narrowed to its
              // category. In an edition without tags and a list without settings, the summary gets
              // the first text field, the date gets the first date field and the description stays
              // empty.
              function preselect(current: List, elements: ListElement[]): Choice | undefined {
                if (editionTags) {
                  // Only the summary has a fallback when no field is tagged, namely the primary
                  // element, provided that it belongs to the role's category.
                  const tagged = findByResourceTag(elements, { appType, tag: editionTags[role.interfaceKey] });
                  return tagged ?? (role.key === 'summaryElementId' ? elements.find(({ isPrimary }) => isPrimary) : undefined);
                }
                const stored = settingsOf(current);
                // Defaults apply only before the first save. Once settings exist, a role without
                // an id stays empty, even a required one.
                if (!stored) return role.required ? elements[0] : undefined;
                const id = stored[role.key];
                if (!id) return undefined;
                // keep the id of a deleted field, because it can be restored
                return (
                  elements.find((element) => element.id === id) ?? {
                    id,
                    name: $translate.instant('LIST_ADD_ONS.ICAL_LINK.UNKNOWN_ELEMENT'),
                    elementcategory: category.id,
                  }
                );
              }
              // The stream passes its values in the order of the array, which has to match the
              // parameters of `preselect`. The selection is set anew on each emission, with
              // undefined turned into null.
              onScopeEnd(
                $scope,
                ObservableValue.stream([list$, mappingElements$], (...values) => selectedElement$.setValue(preselect(...values) ?? null)),
              );
              return {
                ...role,
                name: $translate.instant(role.name),
                mappingElements$,
                selectedElement$,
                iconClassNames: CollectionService.getIconClassNamesForElementcategory(category),
              };
            });

            // The `resolve` parameter hides the outer object of the same name. A path that calls
            // neither `resolve` nor `reject` leaves the request to close unsettled.
            $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
              if (isCancel) return reject();
              // Without stored settings there is nothing to disable.
              if (reasonToClose === DISABLE && !stored$.getValue()) return;
              // Roles without a selection vanish here: with summary 5, date 7 and no description,
              // the saved ids are `summaryElementId: 5` and `dateElementId: 7`.
              const elementIds = elementMappings.flatMap(({ key, selectedElement$ }) => {
                const element = selectedElement$.getValue();
                return element ? [[key, element.id]] : [];
              });
              const tellFailure = logic.startAttempt('ADD_ONS.ERRORS.SAVING_SETTINGS_FAILED');
              savingInProgress$.setValue(true);
              try {
                // The hash is sent along with the ids, so changing the mapping of an existing link
                // does not change its address.
                if (reasonToClose === DISABLE) await TavrinAddonService.disableListAddon(list$.getValue(), addon);
                else await logic.saveListSettings(list, addon, { ...Object.fromEntries(elementIds), hash: hash$.getValue() });
                resolve();
              } catch (error) {
                tellFailure(error);
              }
              // Reached after success and failure alike, because the catch block handles the
              // error; after a failure the user can submit again.
              savingInProgress$.setValue(false);
            });

            // For `elementMappings$`, the selected elements arrive in the order of
            // `elementMappings`, so the index pairs each one with its mapping. The selected filter
            // only extends the displayed link by a query parameter and is not saved with the
            // settings.
            expose($scope, {
              addon,
              elementMappings$: computed(
                $scope,
                elementMappings.map(({ selectedElement$ }) => selectedElement$),
                (...elements) => elementMappings.map((mapping, index) => ({ ...mapping, element: elements[index] })),
              ),
              filters$,
              selectedFilter$,
              icalLink$,
              resettingLink$,
              savingInProgress$,
              userNeedsToAdjustElementMapping: !editionTags,
              isEnabled$: computed($scope, [stored$], Boolean),
              icalLinkWithFilter$: computed($scope, [icalLink$, selectedFilter$], (link, filter) =>
                filter ? `${link}?filter=${encodeURIComponent(filter.uuid)}` : link,
              ),
              SelectFilterDialog: () =>
                TavrinUiSelectDialog({
                  titleTranslateId: 'FILTERS.FILTERS_POPUP.TITLE',
                  options: filters$,
                  key: 'uuid',
                  displayKey: 'name',
                  initialOption: selectedFilter$.getValue(),
                  nullable: true,
                }),
              // Only optional roles can be cleared, so a required role keeps a field once it has
              // one.
              MappingSelectDialog: (mapping: (typeof elementMappings)[number]) =>
                TavrinUiSelectDialog<Choice>({
                  title: mapping.name,
                  options: mapping.mappingElements$,
                  key: 'id',
                  displayKey: 'name',
                  initialOption: mapping.selectedElement$.getValue(),
                  nullable: !mapping.required,
                  getIconClassNamesForOption: CollectionService.getIconClassNamesForListElement,
                  // A field can serve one role only: if the summary uses field 5, that field is
                  // disabled for the description but not in the summary's own dialog. The first
                  // check keeps the empty option selectable.
                  isOptionDisabled: (option) =>
                    Boolean(option) &&
                    elementMappings.some((other) => other.key !== mapping.key && other.selectedElement$.getValue()?.id === option.id),
                }),
              // Replaces the hash without closing the dialog. `hash$` is not set here; it follows
              // when the saved settings arrive through `list$`.
              async resetLink() {
                if (!stored$.getValue() || resettingLink$.getValue()) return;
                const isConfirmed = await TavrinConfirmService.confirmAsBoolean({
                  title: $translate.instant('LIST_ADD_ONS.ICAL_LINK.RESET_LINK'),
                  text: $translate.instant('LIST_ADD_ONS.ICAL_LINK.RESET_LINK_CONFIRM_MESSAGE'),
                  okButtonText: $translate.instant('BUTTONS.RESET'),
                });
                // The settings may have disappeared while the confirmation was open; saving then
                // would write a hash without any field ids.
                if (!isConfirmed || !stored$.getValue()) return;
                const tellFailure = logic.startAttempt('ADD_ONS.ERRORS.SAVING_SETTINGS_FAILED');
                resettingLink$.setValue(true);
                // The spread keeps the field ids, and the handled rejection lets the next line
                // clear the flag.
                await logic.saveListSettings(list, addon, { ...stored$.getValue(), hash: createUuid() }).catch(tellFailure);
                resettingLink$.setValue(false);
              },
              // Only asks and submits; the close handler does the actual disabling.
              async disableAddon() {
                if (await logic.confirmRemoval(addon)) $dialog.submit(DISABLE);
              },
            });
          }),
        });
      },
  ),
);
