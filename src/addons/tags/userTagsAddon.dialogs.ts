/*
 * Lets the user edit the tags and the settings of an add-on in a dialog and saves them when it
 * closes. Edits stay local in tags$, addonSettings$ and deleted, while reference holds the tags as
 * last received from the service. Tag changes that arrive meanwhile are merged into the local
 * list. The close handler compares the local with the stored state, sends the parts that differ
 * and resolves the dialog once they are saved.
 */
import { isEqual } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { isForInputMethod } from '../../binding/utils/focus';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import type { UserTag } from '../../shared/records';
import { mergeChanges } from '../../shared/utils/entries/mergeChanges';
import { isDiscarded } from '../settings/isDiscarded';
import { pickTagColor } from './tagRules';

/** A tag without an id is not saved yet. */
type EditedTag = Partial<UserTag> & Pick<UserTag, 'uuid' | 'name'>;

lazyModule('tavrin.dialogs').factory(
  'TavrinUserTagsAddonDialog',
  inject(
    [
      '$translate',
      'AddonSettingsLogic',
      'AuthenticationService',
      'TavrinConfirmService',
      'TavrinStore',
      'TavrinUiDialogService',
      'TavrinUserTagsService',
    ],
    ($translate, logic, AuthenticationService, TavrinConfirmService, TavrinStore, TavrinUiDialogService, service) =>
      ({ addon }) => {
        const TavrinUserTagsAddonSettingsController = inject(['$dialog', '$scope'], ($dialog, $scope) => {
          const storedSettings = () => AuthenticationService.getUserSettings()[addon.key];
          const addonSettings$ = ObservableValue(storedSettings() ?? {});
          const newName$ = ObservableValue<string>('');
          const savingInProgress$ = ObservableValue<boolean>(false);
          // The baseline for areTagsEdited and for merging. It must not be the array in tags$,
          // since sorting that one in place would then reorder both and hide the change.
          let reference = service.getTags();
          // dropping a tag sorts this array in place
          const tags$ = ObservableValue<EditedTag[]>([...reference]);
          // Only tags with an id come here, marked with deprecated_at, so that the update passes
          // their removal on to the store.
          const deleted: EditedTag[] = [];
          /** The name of the tag that is being renamed. */
          let formerName = '';
          const areTagsEdited = () => deleted.length > 0 || !isEqual(tags$.getValue(), reference);

          onScopeEnd(
            $scope,
            service.onTagsChanged(() => {
              // The merge needs the former reference beside the edited and the new tags, so
              // reference may move on only afterwards.
              const present = service.getTags();
              tags$.setValue([...(mergeChanges(reference, tags$.getValue(), present) as EditedTag[])]);
              reference = present;
            }),
          );

          // Replaces the tag by a copy. At first tags$ and reference share their tag objects, so
          // changing one in place would alter both and areTagsEdited would miss it.
          const changeTag = (uuid: string, change: Partial<UserTag>) =>
            tags$.setValue(tags$.getValue().map((tag) => (tag.uuid === uuid ? { ...tag, ...change } : tag)));

          function createTag() {
            const name = newName$.getValue().trim();
            if (name) tags$.setValue([...tags$.getValue(), { uuid: createUuid(), name, colorHex: pickTagColor(), deprecated_at: null }]);
            newName$.setValue('');
          }

          $dialog.setCloseHandler(async (request) => {
            const { reasonToClose, resolve, reject } = request;
            const settings = addonSettings$.getValue();
            const isEdited = areTagsEdited() || !isEqual(settings, storedSettings() ?? {});
            // Neither resolve nor reject is called here, so a click beside an edited dropdown does
            // not settle the request.
            if (reasonToClose === reasonsToCloseDialog.clickOutside && $dialog.mode === 'dropdown' && isEdited) return;
            // Has to come before createTag, so that a discarded dialog does not turn a half-typed
            // name into a tag.
            if (isDiscarded(request)) return reject();

            // keep a name that was typed without pressing Enter
            createTag();
            // Numbers follow the shown order, with deleted tags last: A and B with C deleted get
            // 1, 2 and 3. Stored orders 1 and 3 become 1 and 2, which counts as a difference below
            // and sends the update.
            const tags = [...tags$.getValue(), ...deleted].map((tag, index) => ({ ...tag, sortOrder: index + 1 }));
            const tellFailure = logic.startAttempt('ADD_ONS.ERRORS.SAVING_SETTINGS_FAILED');
            savingInProgress$.setValue(true);
            try {
              // An unchanged part yields true, which Promise.all takes as already done.
              await Promise.all([
                isEqual(settings, storedSettings()) || AuthenticationService.updateUserSettings({ [addon.key]: settings }),
                isEqual(tags, reference) || TavrinStore.dispatch(TavrinStore.userTags().update(tags)),
              ]);
              resolve();
            } catch (error) {
              // what was typed stays in the dialog; the store may already have asked about the failure
              if (!(error as { isReported?: boolean } | null)?.isReported) tellFailure();
            }
            savingInProgress$.setValue(false);
          });

          expose($scope, {
            addon,
            addonSettings$,
            tags$,
            newName$,
            savingInProgress$,
            changeTag,
            dndConfig: {
              name: 'tavrin-user-tags-dnd',
              options: { mirrorContainer: document.body, direction: 'vertical', axis: 'y' },
              on: { 'drop-model': () => tags$.setValue([...tags$.getValue()]) },
            },
            toggleMultiple: () => addonSettings$.setValue({ ...addonSettings$.getValue(), multiple: !addonSettings$.getValue().multiple }),
            startRenaming({ name }: EditedTag) {
              formerName = name;
            },
            /** Keeps the old name if the new one is empty, because the server would reject it. */
            endRenaming({ uuid }: EditedTag, input: HTMLInputElement) {
              // " Work " becomes "Work", and blanks alone bring back the name that startRenaming
              // noted. Writing to the input makes the field show the name that is kept.
              input.value = input.value.trim() || formerName;
              changeTag(uuid, { name: input.value });
            },
            onNewTagKey(event: JQuery.KeyDownEvent) {
              if (event.key !== 'Enter' || isForInputMethod(event)) return;
              event.preventDefault();
              event.stopPropagation();
              createTag();
            },
            async deleteTag(tag: EditedTag) {
              const question = {
                title: $translate.instant('USER_ADD_ONS.USER_TAGS.CONFIRM.TITLE'),
                text: $translate.instant('USER_ADD_ONS.USER_TAGS.CONFIRM.TEXT'),
              };
              if (!(await ignoreCancel(TavrinConfirmService.confirmDelete(question)))) return;
              // A tag without an id exists only in this dialog, so taking it out of tags$ is
              // enough.
              if (tag.id) deleted.push({ ...tag, deprecated_at: new Date().toISOString() });
              tags$.setValue(tags$.getValue().filter(({ uuid }) => uuid !== tag.uuid));
            },
            disable: () => logic.remove({ $scope, $dialog, addon }),
          });
        });

        return TavrinUiDialogService.createDialog({
          title: $translate.instant(addon.name),
          templateUrl: '/templates/addons/tavrin-user-tags-addon-settings',
          isForm: true,
          submitOnEnter: false,
          controller: TavrinUserTagsAddonSettingsController,
        });
      },
  ),
);
