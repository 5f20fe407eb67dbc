import type { FormViewSettings } from '../../forms/contracts';
import { inject } from '../../framework/injectables';
import { TavrinControlsShared } from '../../shared/constants';
import { formCloseReasons } from '../../shared/constants/dialogs';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { ListEntry } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import { listResolves } from './listResolves';
import { lazyLoad } from './screens';

const { FORM } = TavrinControlsShared.listViewModi;
const fullscreenClass = 'tavrin-show-form-in-fullscreen';
const stateName = 'formView';

/** Parses an entry's values from the URL. Anything but a JSON object is ignored. */
function parseValues(text: string | null | undefined): Partial<ListEntry> {
  if (!text) return {};
  try {
    const values = JSON.parse(text);
    return values && typeof values === 'object' && !Array.isArray(values) ? values : {};
  } catch (error) {
    console.error('The address holds entry values that cannot be read:', error);
    return {};
  }
}

/** Returns the origin of the embedding page. Messages go to any origin only if the browser does not reveal it. */
function findEmbeddingOrigin(): string {
  const origin = location.ancestorOrigins?.[0] || (document.referrer && new URL(document.referrer).origin);
  return origin && origin !== 'null' ? origin : '*';
}

/** Closes the form or the success page of the current state. */
let leaveForm = () => {};

/** Shows a list's form on an empty page, for anyone who has the URL. */
export const formViewState = {
  url: '/f/:listShortId/:formName?v&iframesource&entryDefaults&entry',
  params: { formName: { dynamic: true, value: '' }, entryDefaults: { value: '' }, entry: { value: '' } },
  views: {},
  resolve: {
    lazyLoad: lazyLoad('tavrin.forms'),
    ...listResolves,
    initialListElements: inject(['TavrinStore', 'initialList'], (TavrinStore, initialList) =>
      TavrinStore.elements({ listId: initialList.id }).load(),
    ),
    initialListView: inject(['$transition$', 'TavrinStore', 'initialList'], async ($transition$, TavrinStore, initialList) => {
      const { v } = $transition$.params();
      const view = await TavrinStore.listViews({ listId: initialList.id }).loadPreferred({ viewType: FORM, similarViewAllId: v });
      // if there is no view with this id, the preferred one is another view
      if (view.shortId !== v || view.type !== FORM) throw TavrinErrorCodes.NOT_FOUND;
      return view;
    }),
    addFullscreenClassAsap: inject(['$transition$', '$uiRouter'], ($transition$, { globals }) => {
      document.body.classList.add(fullscreenClass);
      // if the form cannot be shown, the page does not change
      $transition$.promise.catch(() => {
        const isShown = globals.current.name === stateName || globals.transition?.to().name === stateName;
        document.body.classList.toggle(fullscreenClass, isShown);
      });
    }),
  },

  onEnter: inject(
    [
      '$injector',
      '$transition$',
      'NavigationBarParameterService',
      'ViewModel',
      'tavrinIsInsideAnIframe',
      'initialList',
      'initialListElements',
      'initialListView',
      'initialWorkspaceWithLists',
    ],
    (
      $injector,
      $transition$,
      NavigationBarParameterService,
      ViewModel,
      tavrinIsInsideAnIframe,
      list,
      elements,
      view,
      initialWorkspaceWithLists,
    ) => {
      NavigationBarParameterService.setParams({
        title: list.name,
        selectedList: list,
        workspace: initialWorkspaceWithLists,
        view: new ViewModel(view),
      });
      // available once the module for forms is loaded
      const FormService = $injector.get('FormService');
      const FormDialog = $injector.get('FormDialog');
      const FormSuccessPageDialog = $injector.get('FormSuccessPageDialog');

      const settings = view.settings as FormViewSettings;
      const { findDuplicates, elementIdsForDuplicateCheck, showProgress, showNumberingForControls, hideBranding, captcha } = settings;
      const { entryDefaults, entry } = $transition$.params();
      const pages = FormService.getPagesForView({ view, listElements: elements, list });

      function notifyEmbeddingPage(entry: ListEntry) {
        try {
          window.parent.postMessage({ type: 'tavrin-form-submit', entry, list, elements, view }, findEmbeddingOrigin());
        } catch (error) {
          console.error('The embedding page was not told about the new entry:', error);
        }
      }

      let shown: Pick<DialogHandle, 'cancel'> | undefined;
      let isLeft = false;
      leaveForm = () => {
        isLeft = true;
        shown?.cancel(formCloseReasons.pageLeft);
      };
      // switching between two forms has just removed the class
      document.body.classList.add(fullscreenClass);

      async function showForm() {
        const form = FormDialog({
          list,
          formViewId: view.id,
          pages,
          findDuplicates,
          elementIdsForDuplicateCheck,
          showProgress,
          showNumberingForControls,
          hideBranding,
          captcha,
          entryDefaults: parseValues(entryDefaults),
          entryOverwrites: parseValues(entry),
          cancelable: false,
          waitForServerResponse: true,
          // the form may have changed, and visitors get no news of it
          startAgain: () => location.reload(),
        });
        shown = form;
        const entryOfForm = await form.open();
        if (tavrinIsInsideAnIframe) notifyEmbeddingPage(entryOfForm);
        if (isLeft) return;

        const successDialog = FormSuccessPageDialog({
          successPage: FormService.buildSuccessPage(settings.successPage),
          cancelable: false,
          restartForm() {
            successDialog.cancel(formCloseReasons.restart);
            show();
          },
        });
        shown = successDialog;
        await successDialog.open();
      }

      // the promise is rejected when the dialog is closed, either by leaving the page or by starting over
      const show = () => {
        showForm().catch((reason) => {
          if (reason instanceof Error) console.error(reason);
        });
      };
      show();
    },
  ),
  onExit: inject([], () => {
    leaveForm();
    document.body.classList.remove(fullscreenClass);
  }),
};
