import { isEqual, snakeCase, uniqBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import type { ObservableValue as Cell } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { emailFields } from '../../shared/constants/addons';
import { apps } from '../../shared/editions';
import { CODES, type List, type ListElement, type User } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { buildListEmailAddress } from '../../shared/utils/entries/tasks';
import { isDiscarded } from '../settings/isDiscarded';
import { type ElementIds, type EmailField, getPossibleElementsForEmailField, UNASSIGNED, withDefaultElements } from './emailMapping';

const MAX_EXAMPLES = 10;
/** Whoever knows it can add entries. It is short, because the part of an address before the @ has at most 64 characters. */
const makeHash = () => createUuid().replaceAll('-', '').slice(0, 20);
const positionTitle = (position: string) => `LIST_ADD_ONS.EMAIL_TO_LIST.POSITIONS.${position.toUpperCase()}` as TextId;
const fieldTitle = (field: EmailField) => `LIST_ADD_ONS.EMAIL_TO_LIST.FIELDS.${snakeCase(field).toUpperCase()}` as TextId;

lazyModule('tavrin.dialogs').factory(
  'TavrinEmailsAddonDialog',
  inject(
    [
      '$translate',
      'AddonSettingsLogic',
      'AuthenticationService',
      'CollectionService',
      'globals',
      'SharedAppLogic',
      'TavrinConfirmService',
      'TavrinStore',
      'TavrinUiDialogService',
      'TavrinUiSelectDialog',
      'ToastService',
      'UserModelService',
    ],
    (
      $translate,
      logic,
      AuthenticationService,
      { getIconClassNamesForListElement },
      { appType, environment },
      SharedAppLogic,
      TavrinConfirmService,
      TavrinStore,
      TavrinUiDialogService,
      TavrinUiSelectDialog,
      ToastService,
      UserModelService,
    ) => {
      const categoryOf = (element: ListElement) => getElementCategoryName(element, TavrinStore.getEcMap());
      const addressOf = (list: List, hash: string, assignee: User | null) =>
        buildListEmailAddress({
          creator: AuthenticationService.currentUser?.username ?? '',
          assignee: assignee?.username,
          listId: list.id,
          hash,
          env: environment,
        });

      async function loadUsers({ id, workspaceId, visibility }: List): Promise<User[]> {
        const isOpenToWorkspace = visibility !== CODES.listVisibilityTypes.LIST_MEMBERS;
        const users = await Promise.all([
          TavrinStore.listUsers({ listId: id }).load(),
          isOpenToWorkspace
            ? TavrinStore.workspaceUsers({ workspaceId })
                .load()
                .catch(() => [])
            : [],
        ]);
        // people who are only invited have no user name yet
        return uniqBy(users.flat(), 'id').filter(({ username }) => username);
      }

      function AssignAddressesDialog(list: List, hash: string, members: readonly User[]) {
        const entryWords = SharedAppLogic.getEntryInterpolateParamsForList(list);
        const TavrinEmailsAddonExamplesController = inject(['$dialog', '$scope'], ($dialog, $scope) => {
          const sendingInProgress$ = ObservableValue<boolean>(false);
          expose($scope, {
            entryWords,
            sendingInProgress$,
            examples: members
              .slice(0, MAX_EXAMPLES)
              .map((member) => ({ assignee: member.displayname, email: addressOf(list, hash, member) })),
            async emailExamplesToUser() {
              if (sendingInProgress$.getValue()) return;
              const tellFailure = logic.startAttempt('LIST_ADD_ONS.EMAIL_TO_LIST.ASSIGNMENT_EXAMPLES.SENDING_EMAIL_FAILED');
              sendingInProgress$.setValue(true);
              try {
                await UserModelService.emailMeThisListAddress(list.id, hash);
                ToastService.create({
                  type: 'success',
                  message: $translate.instant('LIST_ADD_ONS.EMAIL_TO_LIST.ASSIGNMENT_EXAMPLES.EMAIL_HAS_BEEN_SENT'),
                  timeout: 2500,
                });
                $dialog.cancel();
              } catch {
                tellFailure();
              }
              sendingInProgress$.setValue(false);
            },
          });
        });
        return TavrinUiDialogService.createDialog({
          title: $translate.instant('LIST_ADD_ONS.EMAIL_TO_LIST.ASSIGNMENT_EXAMPLES.HEADING', entryWords),
          templateUrl: '/templates/addons/tavrin-emails-addon-examples',
          isForm: false,
          controller: TavrinEmailsAddonExamplesController,
        });
      }

      /** Edits the mapping. The settings page saves it. */
      const MappingsDialog = (elements: readonly ListElement[], elementIds$: Cell<ElementIds>) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('LIST_ADD_ONS.EMAIL_TO_LIST.ELEMENT_MAPPING_HEADING'),
          templateUrl: '/templates/addons/tavrin-emails-addon-mappings',
          isForm: false,
          controller: inject(['$scope'], ($scope) => {
            const getSelectedElement = (field: EmailField) => elements.find(({ id }) => id === elementIds$.getValue()[field]) ?? null;
            expose($scope, {
              mappings$: computed($scope, [elementIds$], () =>
                Object.values(emailFields).map((field) => {
                  const element = getSelectedElement(field);
                  return {
                    field,
                    title: fieldTitle(field),
                    element,
                    icon: `fa-fw ${element ? getIconClassNamesForListElement(element) : ''}`,
                  };
                }),
              ),
              getElementDialog: (field: EmailField) =>
                TavrinUiSelectDialog({
                  titleTranslateId: fieldTitle(field),
                  options: getPossibleElementsForEmailField(field, elementIds$.getValue(), elements, categoryOf),
                  key: 'id',
                  displayKey: 'name',
                  initialOption: getSelectedElement(field),
                  nullable: true,
                  nullOptionTitle: $translate.instant('LIST_ADD_ONS.EMAIL_TO_LIST.UNASSIGNED'),
                  getIconClassNamesForOption: getIconClassNamesForListElement,
                }),
              selectListElement: (field: EmailField, element: ListElement | null) =>
                elementIds$.setValue({ ...elementIds$.getValue(), [field]: element?.id ?? UNASSIGNED }),
            });
          }),
        });

      return ({ list, addon }) => {
        const TavrinEmailsAddonSettingsController = inject(['$dialog', '$scope'], ($dialog, $scope) => {
          let stored = list.settings?.emails;
          const hash$ = ObservableValue(stored?.hash ?? makeHash());
          const position$ = ObservableValue(stored?.position ?? 'top');
          const elementIds$ = ObservableValue<ElementIds>({});
          const assignee$ = ObservableValue<User | null>(null);
          const initialized$ = ObservableValue<boolean>(false);
          const hasFailed$ = ObservableValue<boolean>(false);
          const savingInProgress$ = ObservableValue<boolean>(false);
          let listElements: ListElement[] = [];
          let users: User[] = [];

          Promise.all([TavrinStore.elements({ listId: list.id }).load(), loadUsers(list)]).then(
            (loaded) => {
              [listElements, users] = loaded;
              elementIds$.setValue(withDefaultElements(stored?.elementIds ?? {}, listElements, categoryOf, appType));
              initialized$.setValue(true);
            },
            (error) => {
              console.error('TavrinEmailsAddonSettingsController: Error when loading listElements', error);
              hasFailed$.setValue(true);
            },
          );

          $dialog.setCloseHandler(async (request) => {
            const { resolve, reject } = request;
            if (!initialized$.getValue() || isDiscarded(request)) return reject();
            const settings = { hash: hash$.getValue(), position: position$.getValue(), elementIds: elementIds$.getValue() };
            if (!isEqual(settings, stored)) {
              const tellFailure = logic.startAttempt('ADD_ONS.ERRORS.SAVING_SETTINGS_FAILED');
              savingInProgress$.setValue(true);
              await logic.saveListSettings(list, addon, settings).catch(tellFailure);
              savingInProgress$.setValue(false);
            }
            resolve();
          });

          expose($scope, {
            addon,
            position$,
            assignee$,
            initialized$,
            hasFailed$,
            savingInProgress$,
            positionTitle,
            entryWords: SharedAppLogic.getEntryInterpolateParamsForList(list),
            userNeedsToAdjustElementMapping: !apps[appType].interfaces?.emailToList,
            email$: computed($scope, [hash$, assignee$], (hash, assignee) => addressOf(list, hash, assignee)),
            async generateNewEmail() {
              const isConfirmed = await TavrinConfirmService.confirmAsBoolean({
                title: $translate.instant('LIST_ADD_ONS.EMAIL_TO_LIST.GENERATE_NEW_EMAIL'),
                text: $translate.instant('LIST_ADD_ONS.EMAIL_TO_LIST.GENERATE_NEW_EMAIL_CONFIRMATION'),
              });
              if (!isConfirmed || !stored) return;
              const tellFailure = logic.startAttempt('ADD_ONS.ERRORS.SAVING_SETTINGS_FAILED');
              const renewed = { ...stored, hash: makeHash() };
              try {
                // other changes are saved with the page
                await logic.saveListSettings(list, addon, renewed);
                stored = renewed;
                hash$.setValue(renewed.hash);
              } catch (error) {
                tellFailure(error);
              }
            },
            getAssigneeDialog: () =>
              TavrinUiSelectDialog({
                titleTranslateId: 'LIST_ADD_ONS.EMAIL_TO_LIST.FIELDS.ASSIGN_TO',
                options: users,
                key: 'id',
                displayKey: 'fullname',
                initialOption: assignee$.getValue(),
                nullable: true,
                nullOptionTitle: $translate.instant('LIST_ADD_ONS.EMAIL_TO_LIST.UNASSIGNED'),
              }),
            getPositionDialog: () =>
              TavrinUiSelectDialog({
                titleTranslateId: 'LIST_ADD_ONS.EMAIL_TO_LIST.POSITION',
                options: ['top', 'bottom'],
                getKeyForOption: (position) => position,
                getTitleForOption: (position) => $translate.instant(positionTitle(position)),
                initialOption: position$.getValue(),
              }),
            MappingsDialog: () => MappingsDialog(listElements, elementIds$),
            AssignAddressesDialog: () => AssignAddressesDialog(list, hash$.getValue(), users),
            disable: () => logic.remove({ $scope, $dialog, addon, list }),
          });
        });

        return TavrinUiDialogService.createDialog({
          title: $translate.instant(addon.name),
          templateUrl: '/templates/addons/tavrin-emails-addon-settings',
          controller: TavrinEmailsAddonSettingsController,
        });
      };
    },
  ),
);
