/*
 * Drives the form designer: it derives what the template shows from the view, its pages and its
 * list, and offers the handlers that change them. Each handler that edits the form ends in `save`,
 * which puts the changes into the view's settings and stores the view. Pages are passed on as a
 * complete list, so a handler has to start from the present value of `pages$`, above all after
 * waiting for a dialog. Opening the designer can also start the welcome for new users.
 */
import { pick } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose } from '../../../binding/screen';
import type { FormControl, FormPage, FormSuccessPage, FormViewSettings } from '../../../forms/contracts';
import { type Injector, inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { textTypes } from '../../../shared/constants/texts';
import type { List, ListElement } from '../../../shared/records';
import { partOf, textPlaceIn } from '../../../shared/utils/texts/textPlace';
import type { DragAndDropConfiguration, ModelDrop } from '../../../ui/contracts';
import type { ViewModel } from '../../../workspaces/contracts';
import type { ControlsDragAndDrop } from './editorPage';
import { getCanvasMargin } from './layout';
import { mergeEdit } from './mergeEdit';
import { renameOptionsInRules } from './rules';

interface Bindings {
  list$: ReadOnlyObservableValue<List>;
  listElements$: ReadOnlyObservableValue<ListElement[]>;
  view$: ReadOnlyObservableValue<ViewModel>;
  /**
   * The controls in these pages can carry their `element`, which `setPages` takes out before
   * saving.
   */
  pages$: ReadOnlyObservableValue<FormPage[]>;
}

async function welcomeNewUser($injector: Injector, list: List) {
  const AuthenticationService = $injector.get('AuthenticationService');
  // Only an explicit `false` starts the welcome, so users without this setting don't see it.
  if (AuthenticationService.getUserSettings().inAppOnboardingCompleted !== false) return;
  // Ignore a failure: the welcome is shown only once, and nothing depends on it.
  await $injector
    .get('tavrinLazyLoad')
    .load('tavrin.forms.onboarding', ['FormsOnboardingFlow'])
    .then(({ FormsOnboardingFlow }) => FormsOnboardingFlow({ list }))
    .catch(() => {});
  // Runs after the flow has ended or failed. It stays off the undo stack because it is no edit of
  // the form that the user would want to take back.
  await AuthenticationService.updateUserSettings({ inAppOnboardingCompleted: true }, { addToUndoStack: false }).catch(() => {});
}

/** Shows all pages of a form side by side. Every change saves the view at once. */
lazyModule('tavrin.viewModi.form.designer').component('tavrinFormViewDesigner', {
  templateUrl: '/lazy-modules/tavrin.viewModi.form.designer/designer',
  controller: inject(
    [
      '$attrs',
      '$element',
      '$injector',
      '$scope',
      '$timeout',
      '$translate',
      'FormService',
      'tavgularComponentBindings',
      'TavrinConfirmService',
      'tavrinIsOnMobilePhone',
      'tavrinLazyLoad',
      'utils',
    ],
    (
      $attrs,
      $element,
      $injector,
      $scope,
      $timeout,
      { instant: translate },
      FormService,
      tavgularComponentBindings,
      TavrinConfirmService,
      tavrinIsOnMobilePhone,
      { makeDialog },
      utils,
    ) => {
      const { list$, listElements$, view$, pages$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        list$: '<',
        listElements$: '<',
        view$: '<',
        pages$: '<',
      });
      const settings$ = computed($scope, [view$], (view): FormViewSettings => view.getSettings());
      const successPage$ = computed($scope, [settings$], ({ successPage }) => FormService.buildSuccessPage(successPage));
      const coverImageId$ = computed($scope, [list$], ({ coverImageId }) => coverImageId);
      // Starts at 0 and is exposed to the template; the right padding of the canvas is computed
      // anew when it changes.
      const scrollContainerWidth$ = ObservableValue(0);
      // Not awaited, so the designer is set up while the welcome is still loading.
      void welcomeNewUser($injector, list$.getValue());

      // Returns before the view is stored, so callers can't tell whether saving succeeded.
      function save(changes: FormViewSettings) {
        view$.getValue().extendSettings<FormViewSettings>(changes);
        // the dialog for failed actions reports a failure
        view$
          .getValue()
          .save({ isPermitted: true })
          .catch(() => {});
      }

      // Replaces the whole list of pages. The `element` of a control is the record of its field,
      // to which `elementId` already refers, and a stored copy would go stale when the field
      // changes.
      const setPages = (pages: readonly FormPage[]) =>
        save({ pages: pages.map((page) => ({ ...page, controls: page.controls.map(({ element: _, ...control }) => control) })) });
      function modifyPage(key: string, changes: Partial<FormPage>) {
        const former = pages$.getValue();
        const pages = former.map((page) => (page.key === key ? { ...page, ...changes } : page));
        // Compares the pages before and after the change, so that rules on every page, not only
        // the changed one, follow renamed options.
        setPages(renameOptionsInRules(former, pages));
      }

      /** Rules choose pages by their titles, so each new one has the number of its page, or the next that is free. */
      function findUnusedTitle(title: string) {
        const titles = pages$.getValue().map((page) => page.title);
        // With three pages the search starts at 4; if a page already has that title, the new one
        // gets 5.
        let number = titles.length + 1;
        while (titles.includes(`${title} ${number}`)) number++;
        return `${title} ${number}`;
      }

      function createPage(insertAfter: FormPage) {
        const index = pages$.getValue().findIndex(({ key }) => key === insertAfter.key);
        // Without this check, an index of -1 would put the new page at the front.
        if (index === -1) return;
        const page = FormService.buildPage({ title: findUnusedTitle(translate('NEW_PAGE')) });
        setPages(pages$.getValue().toSpliced(index + 1, 0, page));
        // The column of the new page exists only after the template has been rendered again, so
        // the search for it has to wait. The final `false` spares another digest, as scrolling
        // changes no data.
        $timeout(
          () => {
            const element = $element.find(`.tavrin-form-view__page[page-key="${page.key}"]`);
            utils.scrollIntoView({
              element,
              container: element.closest('.tavrin-form-view__scroll-container'),
              axis: 'x',
              animationDuration: 300,
            });
          },
          0,
          false,
        );
      }

      /** Rejects if the page is not deleted. */
      async function deletePage(page: FormPage) {
        const pages = pages$.getValue();
        if (pages.length <= 1) throw new Error('Cannot delete the last page.');
        // Deleting a page that rules elsewhere refer to would leave them without a target, so the
        // user is told the titles of the pages concerned.
        const referring = FormService.getOtherPagesThatReferencePage({ page, pages });
        if (referring.length > 0) {
          const titles = referring.map(({ title }) => title || translate('UNTITLED')).join(', ');
          await TavrinConfirmService.alert({
            title: translate('PAGE_CANNOT_BE_DELETED'),
            text: translate('PAGE_IS_USED_IN_CONDITIONAL_LOGIC', { pages: titles }),
          });
          // The alert alone would let the promise resolve, and the caller would take the page for
          // deleted.
          throw new Error('Page is referenced by other pages.');
        }
        // An empty page goes without a question. Otherwise the deletion is reached only if the
        // confirmation resolves; a rejection is passed on to the caller.
        if (page.controls.length > 0) {
          await TavrinConfirmService.confirmDelete({
            title: translate('CONFIRM_DELETE_FORM_VIEW_PAGE_TITLE'),
            text: translate('CONFIRM_DELETE_FORM_VIEW_PAGE_DESCRIPTION'),
          });
        }
        // Reads the pages again, because they may have changed while the dialog was open, and the
        // list from the start would undo that.
        setPages(pages$.getValue().filter(({ key }) => key !== page.key));
      }

      // Pages move within a single list, so `target` is already the complete list in its new
      // order.
      const pagesDragAndDrop: DragAndDropConfiguration = {
        name: 'tavrin-form-view-pages-dnd',
        options: { direction: 'horizontal', axis: 'x', mirrorContainer: document.body, animationDuration: 200 },
        on: { 'drop-model': (_event, _item, _target, _source, { target }: ModelDrop<FormPage>) => setPages(target) },
      };

      function onControlDropped(targetList: JQLite, sourceList: JQLite, { source, target }: ModelDrop<FormControl>) {
        // The drop event names only the two DOM lists, so the pages are found by the `page-key`
        // attribute around them.
        const [sourceKey, targetKey] = [sourceList, targetList].map((list) => list.closest('[page-key]').attr('page-key'));
        if (!sourceKey || !targetKey) return;
        // If a control moves within one page, both keys are the same and the later entry,
        // `target`, wins.
        const moved = new Map([
          [sourceKey, source],
          [targetKey, target],
        ]);
        // Both pages are saved in one step, so the control is never stored on both or on neither.
        // A page that has lost its last control gets its empty list, since `??` falls back only
        // for pages that are not in the map.
        setPages(pages$.getValue().map((page) => ({ ...page, controls: moved.get(page.key) ?? page.controls })));
      }

      // The scope is created once, here, so it outlasts any single column and ends with the
      // designer. A control dropped outside the columns returns to its place.
      const controlsDragAndDrop: ControlsDragAndDrop = {
        name: 'tavrin-form-view-controls-dnd',
        inProgressClass: 'tavrin-form-view--control-drag-and-drop-in-progress',
        options: { direction: 'vertical', mirrorContainer: document.body, animationDuration: 200, revertOnSpill: true },
        on: { 'drop-model': (_event, _item, targetList, sourceList, drop) => onControlDropped(targetList, sourceList, drop) },
        scope: $scope.$new(),
      };

      // Read once, so the keys of the texts stay the same for as long as the designer is open.
      const { uuid: viewUuid } = view$.getValue();
      const successPageKey = textPlaceIn({ uuid: viewUuid, listId: list$.getValue().id }, 'successPage');
      // Hands `mergeEdit` three states of the same properties: before the edit, after it, and as
      // they are now. Only the edited properties are compared and saved.
      const editSuccessPage = async (former: Partial<FormSuccessPage>, edited: Partial<FormSuccessPage>) =>
        updateSuccessPage(await mergeEdit($injector, former, edited, pick(successPage$.getValue(), Object.keys(edited))));
      // Spreads the changes over the present success page, so callers can pass just some of its
      // properties. Unlike `editSuccessPage`, it overwrites them without merging.
      const updateSuccessPage = (changes: Partial<FormSuccessPage>) => save({ successPage: { ...successPage$.getValue(), ...changes } });

      // The page list from `pages$` takes precedence over the one in the settings when title
      // prefixes are built. The progress is computed for an empty entry, since nobody fills in the
      // form here.
      expose($scope, {
        list$,
        listElements$,
        pages$,
        successPage$,
        scrollContainerWidth$,
        pagesDragAndDrop,
        controlsDragAndDrop,
        controlContext$: computed($scope, [pages$, settings$], (pages, settings) => ({
          titlePrefixByControlKey: FormService.buildTitlePrefixByControlKey({ ...settings, pages }),
        })),
        progress$: computed($scope, [pages$, settings$], (pages, { showProgress }) =>
          FormService.buildFormProgress({ pages, showProgress, resultEntry: {} }),
        ),
        coverImageSrc$: $scope.AsyncComputedObservableValue([coverImageId$], () => FormService.loadCoverImage(list$.getValue()), null),
        canvasStyles$: computed($scope, [scrollContainerWidth$, pages$], (width, { length }) => ({
          paddingRight: `${tavrinIsOnMobilePhone ? 0 : getCanvasMargin(width, length)}px`,
        })),
        modifyPage,
        createPage,
        deletePage,
        updateSuccessPage,
        editSuccessPage,
        viewUuid,
        successTitleKey: partOf(successPageKey, 'title'),
        getSuccessTextDialog: () =>
          makeDialog(
            'tavrin.dialogs',
            'RichTextEditorDialog',
          )({
            title: translate('SUCCESS_PAGE'),
            defaultTextType: textTypes.MARKDOWN,
            allowSwitchingTextType: false,
            // The stored text is an observable in the scope of the dialog, so it follows changes
            // while the dialog is open and ends with it.
            startEdit: (scope, show) =>
              $injector.get('TextEditing').start(scope, {
                key: partOf(successPageKey, 'text'),
                stored$: computed(scope, [successPage$], ({ text }) => ({ text, textType: textTypes.MARKDOWN })),
                show,
                // The type is saved along with the text, as the dialog is fixed to Markdown and
                // the text has to be read as such later.
                save: ({ text }) => updateSuccessPage({ text, textType: textTypes.MARKDOWN }),
              }),
          }),
      });
    },
  ),
});
