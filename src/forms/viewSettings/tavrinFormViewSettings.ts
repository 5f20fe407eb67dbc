/*
 * Derives what the settings of a form show from the settings of its view, and sends changes back
 * through one save function. The captcha, the elements compared for duplicates, the mail and the
 * success page are computed from the same settings observable, with defaults filled in on reading.
 * Dialogs and the text editor start from these derived values and hand their results to save,
 * directly or through two functions that merge partial changes first. Previewing the success page
 * and copying the view do not change the settings.
 */
import { sortBy, uniq } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { followRight } from '../../binding/followRight';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, loadResource, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { captchaOptions } from '../../shared/constants/publicPages';
import { textTypes } from '../../shared/constants/texts';
import type { ListElement, TextType, View } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { type ConfirmationEmailTemplate, getDefaultFormConfirmationEmailTemplate } from '../../shared/utils/html';
import { isValidEmail } from '../../shared/utils/names';
import { partOf, type TextPlace, textPlaceIn } from '../../shared/utils/texts/textPlace';
import type { DialogHandle, TextValue } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';
import type { FormSuccessPage, FormViewSettings } from '../contracts';
import { previewMailText } from './mailPreview';

interface Bindings {
  view$: ReadOnlyObservableValue<ViewModel>;
  containerKey?: string;
}

/** Edits the settings of a form. Every change is saved immediately. */
lazyModule('tavrin.forms.viewSettings').component('tavrinFormViewSettings', {
  templateUrl: '/templates/viewModi/tavrin-form-view-settings',
  controller: inject(
    [
      '$attrs',
      '$injector',
      '$scope',
      '$translate',
      'FormService',
      'operatorSettings',
      'tavgularComponentBindings',
      'tavrinLazyLoad',
      'TavrinStore',
      'TextfieldControlService',
      'utils',
    ],
    (
      $attrs,
      $injector,
      $scope,
      { instant: translate },
      FormService,
      operatorSettings,
      tavgularComponentBindings,
      { makeDialog },
      TavrinStore,
      TextfieldControlService,
      utils,
    ) => {
      const { view$, containerKey } = tavgularComponentBindings<Bindings>($scope, $attrs, { view$: '<', containerKey: '?*' });
      // Read once, so the component relies on view$ staying within one list. The elements below
      // are loaded for this id.
      const listId = Number(view$.getValue().listId);
      const { allListsById$ } = $injector.get('WorkspacesAndListsLiveCache');
      const settings$ = computed($scope, [view$], (view): FormViewSettings => view.getSettings());

      // The changes have to be in the view's settings before the view is saved. The result of the
      // save is passed back to callers such as the text editor.
      function save(changes: FormViewSettings) {
        view$.getValue().extendSettings<FormViewSettings>(changes);
        return view$.getValue().save({ isPermitted: true });
      }

      /* ------------------------------------------------------------ duplicates and captcha */

      const elements = TavrinStore.elements({ listId });
      // Empty until the elements have loaded. Static elements are not offered for the comparison.
      const candidates$ = computed($scope, [loadResource($scope, elements, () => elements.load()).value$], (all) =>
        (all ?? []).filter(({ elementcategory }) => !TavrinStore.getEcMap()[elementcategory].isStatic),
      );
      // Without stored ids this is empty. Ids that no longer belong to a candidate are skipped.
      const comparedElements$ = computed($scope, [candidates$, settings$], (candidates, settings) =>
        candidates.filter(({ id }) => settings.elementIdsForDuplicateCheck?.includes(id)),
      );

      const allCaptchas = sortBy(Object.values(captchaOptions), 'sortOrder');
      type CaptchaOption = (typeof allCaptchas)[number];
      // An option carries either a text id to translate or a fixed display string.
      const getTitleForCaptchaOption = (option: CaptchaOption) =>
        'translateId' in option ? translate(option.translateId) : option.displayString;
      // A form without a stored captcha gets the tavrin option. An unknown key yields undefined,
      // and captchaTitle$ is then undefined as well.
      const selectedCaptcha$ = computed($scope, [settings$], ({ captcha }) =>
        allCaptchas.find(({ key }) => key === (captcha ?? captchaOptions.tavrin.key)),
      );

      /* ------------------------------------------------------------ mail and success page */

      const confirmationEmails$ = computed($scope, [settings$], ({ confirmationEmail }) =>
        uniq([confirmationEmail ?? []].flat().filter(Boolean)),
      );
      // Stored properties override the defaults one by one. If just the title has been stored, the
      // text still comes from the default template.
      const mail$ = computed($scope, [settings$], (settings) => ({
        ...getDefaultFormConfirmationEmailTemplate(translate),
        ...settings.confirmationEmailTemplate,
      }));
      const successPage$ = computed($scope, [settings$], ({ successPage }) => FormService.buildSuccessPage(successPage));
      // Merges into the template with its defaults, so the first change stores the default values
      // of the other properties too.
      const updateMail = (changes: Partial<ConfirmationEmailTemplate>) =>
        save({ confirmationEmailTemplate: { ...mail$.getValue(), ...changes } });
      // Merges into the stored page and not into successPage$, so that what buildSuccessPage fills
      // in is not saved along with a change.
      const updateSuccessPage = (changes: Partial<FormSuccessPage>) =>
        save({ successPage: { ...settings$.getValue().successPage, ...changes } });

      // until the parser has loaded, the preview shows the source text
      TextfieldControlService.loadMarkdown().catch(() => {});
      // The readiness of the parser is listed as a source, although its value is not used, so that
      // the preview is computed again once Markdown can be converted.
      const mailPreview$ = computed($scope, [mail$, successPage$, TextfieldControlService.isMarkdownReady$], (mail, successPage) => {
        const context = {
          successPage,
          questionTitles: new Set(settings$.getValue().pages?.flatMap(({ controls }) => controls.map(({ title }) => title))),
          markdownToHtml: (markdown: string) => TextfieldControlService.convertRichText(markdown, textTypes.MARKDOWN, textTypes.HTML),
          sanitize: utils.sanitizeHTML,
          translate,
        };
        // The title is treated as plain text whatever the type of the mail text is, so markup
        // typed into it appears literally.
        return { title: previewMailText(mail.title, textTypes.PLAIN, context), text: previewMailText(mail.text, mail.textType, context) };
      });

      // Identifies the two texts by view, list and part. The keys are narrowed further to title or
      // text where they are used.
      const [mailKey, successPageKey] = ['confirmationMail', 'successPage'].map((part) =>
        textPlaceIn({ uuid: view$.getValue().uuid, listId }, part),
      );
      // Serves both the mail and the success page: text$ supplies the stored text and update
      // receives the edited one. A text stored without a type is opened as Markdown.
      async function editText(
        titleId: TextId,
        place: TextPlace,
        text$: ReadOnlyObservableValue<{ text: string; textType?: TextType }>,
        update: (changes: TextValue) => unknown,
        allowSwitchingTextType: boolean,
      ) {
        const defaultTextType = textTypes.MARKDOWN;
        const editor = await makeDialog(
          'tavrin.dialogs',
          'RichTextEditorDialog',
        )({
          title: translate(titleId),
          defaultTextType,
          allowSwitchingTextType,
          // This scope comes from the dialog and not from the component, so the editing session
          // and its computed value are bound to the dialog.
          startEdit: (scope, show) =>
            $injector.get('TextEditing').start(scope, {
              key: partOf(place, 'text'),
              stored$: computed(scope, [text$], ({ text, textType = defaultTextType }) => ({ text, textType })),
              show,
              save: update,
            }),
        });
        await ignoreCancel(editor.open());
      }

      // Holds the preview dialog while it is open and null otherwise, which lets the end of the
      // scope below cancel an open one.
      const preview$ = ObservableValue<DialogHandle | null>(null);
      onScopeEnd($scope, () => preview$.getValue()?.cancel(), FormService.setupFullscreenPreviewDialog(preview$));

      async function openSuccessPagePreviewDialog() {
        // The windows are collected before the preview opens, so its own window is not among the
        // hidden ones. Unlike display, visibility keeps their layout.
        const windows = jQuery('.tavrin-ui-dialog-window').css('visibility', 'hidden');
        const dialog = $injector.get('FormSuccessPageDialog')({
          successPage: successPage$.getValue(),
          isPreview: true,
          // A preview has no form to start again.
          restartForm: () => {},
        });
        preview$.setValue(dialog);
        // The cleanup also runs if the dialog's promise is rejected, so the windows reappear in
        // either case. The empty value removes the inline style.
        await dialog.open().finally(() => {
          preview$.setValue(null);
          windows.css('visibility', '');
        });
      }

      async function copyView() {
        const { name, uuid } = view$.getValue();
        const defaultName = translate('DEFAULT_NAME_FOR_CLONED_RESOURCE', { name });
        const entered = await $injector.get('TavrinConfirmService').prompt({
          title: translate('DUPLICATE_VIEW_PROMPT_TITLE'),
          text: translate('DUPLICATE_VIEW_PROMPT_TEXT'),
          inputPlaceholder: defaultName,
          okButtonText: translate('LIST_ENTRIES.DUPLICATE'),
        });
        // Blank input falls back to the default name, which the prompt shows as its placeholder.
        // Entering " Survey " names the copy "Survey", while two spaces give the default name.
        const copy = await TavrinStore.dispatch<View>(TavrinStore.listView({ listId, uuid }).copy({ name: entered.trim() || defaultName }));
        const listShortId = allListsById$.getValue()[listId]?.shortId;
        // Needs the short id of the new view, so it has to wait for the copy to be returned.
        await $injector.get('TavrinUrlService').goToViewState({ listShortId, viewShortId: copy.shortId });
      }

      // Follows the cache, because the workspace id is undefined until the list is in it. The
      // right to copy the view is determined for this place.
      const place$ = computed($scope, [allListsById$], (listsById) => ({ listId, workspaceId: listsById[listId]?.workspaceId }));
      expose($scope, {
        containerKey,
        mayCopyView$: followRight($scope, TavrinStore, place$, 'createListViews'),
        settings$,
        save,
        comparedNames$: computed($scope, [comparedElements$], (compared) => compared.map(({ name }) => name).join(', ')),
        getElementsForDuplicationCheckSelectionDialog: () =>
          makeDialog(
            'tavrin.dialogs',
            'TavrinUiMultiSelectDialog',
          )({
            title: translate('QUOTAS.ELEMENTS'),
            options: candidates$.getValue(),
            initialOptions: comparedElements$.getValue(),
            key: 'id',
            displayKey: 'name',
            allowEmptySelection: true,
            showHeader: true,
            getIconClassNamesForOption: (element) => $injector.get('CollectionService').getIconClassNamesForListElement(element),
          }),
        handleResultOfElementsForDuplicationCheckSelectionDialog(chosen: ListElement[]) {
          // Choosing none and choosing all are both stored as null. With five candidates, 0 or 5
          // chosen elements give null and 2 give an array of two ids. After null is stored, the
          // dialog opens with nothing selected.
          const meansAll = chosen.length === 0 || chosen.length === candidates$.getValue().length;
          return save({ elementIdsForDuplicateCheck: meansAll ? null : chosen.map(({ id }) => id) });
        },
        captchaTitle$: computed($scope, [selectedCaptcha$], (option) => option && getTitleForCaptchaOption(option)),
        // The recaptcha option is offered if the operator has external captchas enabled. A form
        // that already uses it still shows its title, since selectedCaptcha$ searches the
        // unfiltered options.
        getCaptchaDialog: () =>
          makeDialog(
            'tavrin.dialogs',
            'TavrinUiSelectDialog',
          )({
            titleTranslateId: 'FORMS.SETTINGS.CAPTCHA',
            options: allCaptchas.filter((option) => option !== captchaOptions.recaptcha || operatorSettings.hasExternalCaptcha),
            initialOption: selectedCaptcha$.getValue(),
            key: 'key',
            getTitleForOption: getTitleForCaptchaOption,
            getSubTitleForOption: ({ subTitleTranslateId }) => translate(subTitleTranslateId),
          }),

        confirmationEmails$,
        isValidEmail,
        mail$,
        mailPreview$,
        updateMail,
        mailTitleKey: partOf(mailKey, 'title'),
        // The mail text may switch between text types in the editor.
        editConfirmationEmailTemplateText: () => editText('CONFIRMATION_MAIL', mailKey, mail$, updateMail, true),

        successPage$,
        updateSuccessPage,
        successTitleKey: partOf(successPageKey, 'title'),
        // Unlike for the mail, the editor does not offer another text type here.
        editSuccessPageText: () => editText('SUCCESS_PAGE', successPageKey, successPage$, updateSuccessPage, false),
        openSuccessPagePreviewDialog,
        copyView: () => ignoreCancel(copyView()),
      });
    },
  ),
});
