/*
 * Builds the controller of a dialog that shows one list entry as a task, and registers the factory
 * that opens it. The entry and the elements of its list are held in observables; findTaskFields
 * maps the elements to task fields, and the short fields, the long fields and the check for custom
 * elements are computed from that mapping, so a changed element updates the layout. Uploads and
 * the creation of a tags field read the same mapping at the moment they run. setUpDetails has to
 * come before expose, which puts its results on the scope.
 */
import { compact } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followResource, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { activityTypes } from '../../shared/constants/activities';
import { moment } from '../../shared/dateTime';
import { apps, type Edition } from '../../shared/editions';
import type { List, ListEntry } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { isOfEdition } from '../../shared/utils/isOfEdition';
import { createDetailsDialog, type DetailsParameters, setUpDetails } from './detailsFrame';
import { findTaskFields, proposeReminderDate, type TaskFieldTags } from './taskLayout';

const { NONE, COMMENTS } = activityTypes.FILTER;
/** Elements that upload pasted files themselves. */
const ownPasteHandlers = '.cm-editor, tavrin-chat-comment-input';

/**
 * The outer call binds the parameters of one dialog; the function it returns gets its services and
 * the initial data by injection.
 */
const makeController = (parameters: DetailsParameters) =>
  inject(
    [
      '$dialog',
      '$element',
      '$injector',
      '$scope',
      'appConfig',
      'globals',
      'TavrinStore',
      'FieldControls',
      'initialListElements',
      'initialListEntry',
    ],
    ($dialog, $element, $injector, $scope, appConfig, { appType }, TavrinStore, FieldControls, initialListElements, initialListEntry) => {
      const { listId, uuid } = initialListEntry;
      const list$ = ObservableValue(parameters.list as List);
      const listElements$ = followResource($scope, TavrinStore.elements({ listId }), initialListElements, ({ elements }) => elements);
      // An observable from the caller is used as it is, so the dialog shows the caller's changes.
      // Otherwise the entry is followed in the store, starting from the initial one.
      const listEntry$ = ObservableValue.isObservable(parameters.listEntry)
        ? (parameters.listEntry as ReadOnlyObservableValue<ListEntry>)
        : followResource($scope, TavrinStore.entry({ listId, uuid }), initialListEntry);
      const { shortcuts, ...common } = setUpDetails({
        $injector,
        $scope,
        $element,
        $dialog,
        parameters,
        fieldsTemplate: '/lazy-modules/tavrin.dialogs/task-details-fields',
        list$,
        listElements$,
        listEntry$,
        activityFilters: [COMMENTS, NONE],
      });

      // Without tags for list elements the edition gets an empty object, which also turns off the
      // creation of a tags field.
      const tags: TaskFieldTags = (apps[appType] as Edition).resourceTags.listElements ?? {};
      const fields$ = computed($scope, [listElements$], (elements) => findTaskFields(elements, tags, appType));
      const showsAssignments = appConfig.getInContext('TaskDetailsDialog.showAssignmentsControl');
      const laidOutElements$ = computed($scope, [listElements$, fields$], (elements, fields) => [
        ...elements.filter(({ isPrimary }) => isPrimary),
        ...compact(Object.values(fields)),
      ]);

      $dialog.setCloseHandler(({ reasonToClose, isSubmit, resolve, reject }) => {
        // Here the handler returns without settling anything: a state change counts as a reason to
        // close only if the caller asked for it.
        if (reasonToClose === $dialog.reasonsToClose.stateChange && !parameters.closeOnStateChange) return;
        if (isSubmit) resolve();
        else reject(reasonToClose);
      });

      // Does nothing if the list has no files field, so a paste is then ignored without a message.
      async function uploadFilesForEntry(files: readonly File[]) {
        const element = fields$.getValue().files;
        if (element)
          await $injector.get('TavrinFileUploadService').uploadFilesForEntry({ listId, elementUUID: element.uuid, entryUUID: uuid, files });
      }
      onScopeEnd(
        $scope,
        $injector.get('TavrinFileService').onFilesPasted((files) => {
          // a control that is being edited has the key listener access
          const isMeant = shortcuts.hasKeyListenerAccess() || $element[0].contains(document.activeElement);
          // the upload service reports failures
          if (isMeant && !document.activeElement?.closest(ownPasteHandlers))
            uploadFilesForEntry(files).catch((error) => console.info(error));
        }),
      );

      /** Opens the new field for editing as soon as its control is drawn. */
      function editTagsWhenDrawn() {
        // Runs again on every change of the dialog's DOM until the control exists. The uuid is
        // read anew each time because the created field may not have reached fields$ yet.
        // Disconnecting before the click keeps later changes from clicking again, and $timeout
        // moves the click out of a digest that may be running.
        function edit() {
          const control = $element[0].querySelector<HTMLElement>(`[element-uuid="${fields$.getValue().tags?.uuid}"] .tavrin-control`);
          if (!control) return;
          observer.disconnect();
          void $injector.get('$timeout')(() => control.click());
        }
        const observer = new MutationObserver(edit);
        observer.observe($element[0], { childList: true, subtree: true });
        onScopeEnd($scope, () => observer.disconnect());
        // Covers a control that is already drawn, after which no further change might come. It has
        // to follow the declaration of observer, which edit uses.
        edit();
      }
      // Set while a creation is under way, so that a second click cannot create another field
      // before the first one shows up in fields$.
      let isCreatingTags = false;
      async function createTaskTagElement() {
        if (!tags.tags || fields$.getValue().tags || isCreatingTags) return;
        isCreatingTags = true;
        // The resource tag carries this app type, since findTaskFields does not accept a tags
        // field of another edition. The category is looked up by name and stays undefined if the
        // store has none called Categories.
        const create = TavrinStore.elements({ listId }).create({
          name: $injector.get('$translate').instant('TASK_TAGS'),
          elementcategory: Object.values(TavrinStore.getEcMap()).find(({ name }) => name === 'Categories')?.id,
          resourceTags: [{ appType, tag: tags.tags }],
        });
        try {
          await TavrinStore.dispatch(create);
          editTagsWhenDrawn();
        } catch {
          // the store has reported the failure
        } finally {
          // Reset after a failure as well, so the user can try again.
          isCreatingTags = false;
        }
      }

      // Later keys win, so the entries below replace equally named ones from FieldControls and the
      // shared details. A primary title is left out of the short fields, and compact drops fields
      // the list lacks as well as assignments that are switched off.
      expose($scope, {
        ...FieldControls,
        ...common,
        list$,
        listElements$,
        listEntry$,
        getIconClassNamesForListElement: $injector.get('CollectionService').getIconClassNamesForListElement,
        shortFields$: computed($scope, [fields$], (fields) =>
          compact([
            !fields.title?.isPrimary && fields.title,
            fields.stage,
            fields.dueDate,
            showsAssignments && fields.assignments,
            fields.tags,
          ]),
        ),
        longFields$: computed($scope, [fields$], ({ notes, files }) => compact([notes, files])),
        laidOutElements$,
        hasCustomElements$: computed($scope, [listElements$, laidOutElements$], (elements, laidOut) =>
          elements.some(
            (element) =>
              !TavrinStore.getEcMap()[element.elementcategory]?.isStatic && !isOfEdition(element, appType) && !laidOut.includes(element),
          ),
        ),
        collapsed$: ObservableValue(parameters.collapsed),
        isTaskTagsElementSupported: Boolean(tags.tags),
        taskTagsElement$: computed($scope, [fields$], (fields) => fields.tags),
        createTaskTagElement,
        uploadFilesForEntry,
        firstReminders$: computed($scope, [common.absoluteRemindersLogic.absoluteReminders$], (reminders) => reminders?.slice(0, 1) ?? []),
        // Reads the due date on each call, so an edit made in the open dialog counts. A due date
        // of 20 March, seen from 12 March, proposes 09:00 on the 20th; without a due date there is
        // no proposal.
        async addReminder() {
          const dueDate = getEntryValue(listEntry$.getValue(), fields$.getValue().dueDate, 'date');
          const initialDateForAbsoluteReminder = proposeReminderDate(dueDate, moment());
          const dialog = await common.absoluteRemindersLogic.CreateAbsoluteReminderDialog({ initialDateForAbsoluteReminder });
          return ignoreCancel(dialog.open());
        },
      });
    },
  );

/** Shows an entry as a task: due date, reminder, assignees, tags, one checklist, notes and files, then its other fields. */
lazyModule('tavrin.dialogs').factory(
  'TaskDetailsDialog',
  inject(
    ['$injector'],
    ($injector) => (options) =>
      createDetailsDialog($injector, options, (parameters) => ({
        dialogClassNames: ['tavrin-entry-details-dialog', 'tavrin-task-details-dialog'],
        controller: makeController(parameters),
      })),
  ),
);
