/*
 * Shows each page of the form as a column with its controls, and turns the results of their
 * dialogs into changes of the page. Neither component saves the view: the control reports through
 * `onUpdate` and `onRemove`, and the column passes changes on through `modifyPage`. Whenever a
 * dialog opens for existing values, the component remembers the state from which the edit began,
 * and that state is later merged with the result and the present one. Both components also resume
 * dialogs that were left with a draft.
 */
import { isEqual, pick, pickBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { followRight } from '../../../binding/followRight';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { readValueDraft } from '../../../binding/texts/valueDraft';
import type { FormControl, FormPage, FormProgress } from '../../../forms/contracts';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { List, ListElement } from '../../../shared/records';
import { partOf, type TextPlace, textPlaceIn } from '../../../shared/utils/texts/textPlace';
import type { DragAndDropConfiguration } from '../../../ui/contracts';
import { CreateFormControlDialog, EditFormControlDialog } from './controlDialogs';
import { resumeDialog } from './dialogDraft';
import { mergeEdit } from './mergeEdit';
import { FormViewPageSettingsDialog } from './pageSettingsDialog';

/** All columns share the scope of the drag-and-drop group, so that controls can be moved between pages. */
export type ControlsDragAndDrop = DragAndDropConfiguration & { scope: angular.IScope };

interface PageBindings {
  list$: ReadOnlyObservableValue<List>;
  listElements$: ReadOnlyObservableValue<ListElement[]>;
  page$: ReadOnlyObservableValue<FormPage>;
}

interface ColumnBindings extends PageBindings {
  viewUuid: string;
  pages$: ReadOnlyObservableValue<FormPage[]>;
  progress$: ReadOnlyObservableValue<FormProgress | null>;
  coverImageSrc$: ReadOnlyObservableValue<string | null>;
  controlsDragAndDrop: ControlsDragAndDrop;
  /**
   * An `&` binding takes an object whose property names are visible to the expression in the
   * parent's template, so `changes` can't be renamed here alone.
   */
  modifyPage(locals: { changes: Partial<FormPage> }): void;
  /**
   * The column doesn't call this itself but hands it to the settings dialog.
   */
  deletePage(): PromiseLike<void>;
  createPageToTheRight(): void;
}

interface ControlBindings extends PageBindings {
  /**
   * The place of the page that holds the control; the key of the control's draft is built from it.
   */
  pagePlace: TextPlace;
  control$: ReadOnlyObservableValue<FormControl>;
  onUpdate(locals: { formerControl: FormControl; updatedControl: FormControl }): void;
  onRemove(): void;
}

lazyModule('tavrin.viewModi.form.designer')
  /** Shows one page of the form as a column. */
  .component('tavrinFormViewEditorPage', {
    templateUrl: '/lazy-modules/tavrin.viewModi.form.designer/editor-page',
    controller: inject(
      ['$attrs', '$element', '$injector', '$scope', 'FormService', 'TavrinStore', 'tavgularComponentBindings'],
      ($attrs, $element, $injector, $scope, FormService, TavrinStore, tavgularComponentBindings) => {
        // As the types show, `*` yields a plain value, `<` an observable and `&` a callback.
        const bindings = tavgularComponentBindings<ColumnBindings>($scope, $attrs, {
          viewUuid: '*',
          list$: '<',
          listElements$: '<',
          page$: '<',
          pages$: '<',
          progress$: '<',
          coverImageSrc$: '<',
          controlsDragAndDrop: '*',
          modifyPage: '&',
          deletePage: '&',
          createPageToTheRight: '&',
        });
        const { viewUuid, list$, listElements$, page$, pages$, modifyPage, deletePage } = bindings;
        // Follows the user's right on the current list; a dialog gets the value as it is when it
        // opens.
        const mayCreateElements$ = followRight($scope, TavrinStore, list$, 'createListElements');
        const change = (changes: Partial<FormPage>) => modifyPage({ changes });
        // the repeat passes on a changed page a moment later than `pages$` has it
        const getPage = () => pages$.getValue().find(({ key }) => key === page$.getValue().key) ?? page$.getValue();
        // Takes a function rather than a list, so that the update applies to the controls as they
        // are at that moment, even if the caller has waited for a merge before.
        const setControls = (update: (controls: FormControl[]) => FormControl[]) => change({ controls: update(getPage().controls) });

        /** `former` contains the values as they were when the edit began. */
        const changeAfterEdit = async (former: Partial<FormPage>, edited: Partial<FormPage>) =>
          change(await mergeEdit($injector, former, edited, pick(getPage(), Object.keys(edited))));
        // Set when the settings dialog is requested, and needed by `changeSettings` to tell what
        // the user has changed. The dialog therefore has to come first.
        let pageInSettings: FormPage;
        // a copy of a form has pages with the same keys
        const place = textPlaceIn({ uuid: viewUuid, listId: list$.getValue().id }, page$.getValue().key);
        const [settingsKey, newControlKey] = ['settings', 'newControl'].map((part) => partOf(place, part));
        // Here `place` is a piece of a class name and hides the constant above: `page__buttons`
        // finds a button within `.tavrin-form-page__buttons`.
        const findButton = (place: string) => $element[0].querySelector<HTMLElement>(`.tavrin-form-${place} button`);
        // The button is looked up only when the dialog is to be resumed, as the template is not
        // rendered yet while the controller runs.
        resumeDialog($injector, settingsKey, getPage(), () => findButton('view__page-header'));
        // A new control has no stored state yet, hence the empty object.
        resumeDialog($injector, newControlKey, {}, () => findButton('page__buttons'));

        expose($scope, {
          ...bindings,
          place,
          titleKey: partOf(place, 'title'),
          textKey: partOf(place, 'text'),
          changeAfterEdit,
          changeSettings(edited: Partial<FormPage>) {
            // Covers missing values, empty texts, `false`, 0 and empty lists.
            const isBlank = (value: unknown) => !value || (Array.isArray(value) && !value.length);
            // the dialog also returns properties that the page does not have, with blank values
            const changed = pickBy(edited, (value, key) => {
              const before = pageInSettings[key as keyof FormPage];
              // If the page has no text and the dialog returns '', both are blank and the property
              // is dropped. If the text was "Hello", the '' counts as a change, so the user can
              // still clear it.
              return !isEqual(value, before) && !(isBlank(value) && isBlank(before));
            });
            // Passes on the former values of just the changed properties, so the rest of the page
            // can't be overwritten by the dialog.
            void changeAfterEdit(pick(pageInSettings, Object.keys(changed)), changed);
          },
          number$: computed($scope, [page$, pages$], (page, pages) => pages.findIndex(({ key }) => key === page.key) + 1),
          submitButtonText$: computed($scope, [page$, pages$], (page, pages) =>
            FormService.getSubmitButtonText({ page, pages, isSubmitPage: page.isSubmitPage }),
          ),
          getPageSettingsDialog() {
            const { former, value } = readValueDraft($injector, settingsKey, getPage());
            // With a resumed draft, `former` can be older than the present page. The edit has to
            // be compared with the state on which it was based, or changes made since then would
            // look like the user's.
            pageInSettings = former;
            return FormViewPageSettingsDialog($injector, {
              listId: list$.getValue().id,
              page: former,
              draft: value,
              draftKey: settingsKey,
              pages: pages$.getValue(),
              deletePage,
            });
          },
          // The list and its fields are passed as observables and can change while the dialog is
          // open, whereas the page and the right are fixed when it opens.
          getCreateControlDialog: () =>
            CreateFormControlDialog($injector, {
              page: getPage(),
              list$,
              listElements$,
              mayCreateElements: mayCreateElements$.getValue(),
              draftKey: newControlKey,
            }),
          // Without a control nothing is changed; otherwise it goes to the end of the page.
          addControlToPage: (control: FormControl | null) => control && setControls((controls) => [...controls, control]),
          async updateControlInPage(former: FormControl, control: FormControl) {
            const present = getPage().controls.find(({ key }) => key === control.key);
            // If the control has been removed meanwhile, there is nothing to merge with.
            const merged = present ? await mergeEdit($injector, former, control, present) : control;
            // Replaces by key, so a control that is no longer on the page is not brought back.
            setControls((controls) => controls.map((other) => (other.key === control.key ? merged : other)));
          },
          // Compares keys, because the objects on the present page need not be the one that the
          // caller holds.
          removeControlFromPage: (control: FormControl) => setControls((controls) => controls.filter(({ key }) => key !== control.key)),
        });
      },
    ),
  })

  /** Shows a control as a picture without function. A button on top of it opens its settings. */
  .component('tavrinFormViewAbstractControl', {
    templateUrl: '/lazy-modules/tavrin.viewModi.form.designer/abstract-control',
    controller: inject(
      ['$attrs', '$element', '$injector', '$scope', 'FormService', 'TavrinStore', 'tavgularComponentBindings'],
      ($attrs, $element, $injector, $scope, FormService, TavrinStore, tavgularComponentBindings) => {
        const { list$, listElements$, page$, pagePlace, control$, onUpdate, onRemove } = tavgularComponentBindings<ControlBindings>(
          $scope,
          $attrs,
          {
            list$: '<',
            listElements$: '<',
            page$: '<',
            pagePlace: '*',
            control$: '<',
            onUpdate: '&',
            onRemove: '&',
          },
        );
        const mayCreateElements$ = followRight($scope, TavrinStore, list$, 'createListElements');
        // Set by `getEditDialog` and passed on with the result, so that the column can merge the
        // edit.
        let formerControl: FormControl;
        const draftKey = partOf(pagePlace, control$.getValue().key);
        resumeDialog($injector, draftKey, control$.getValue(), () => $element[0].querySelector('.tavrin-form-view-abstract-control__edit'));
        // The function is handed over without its service, so it must not rely on `this`.
        const errorMessage$ = computed($scope, [control$], FormService.getErrorMessageForControlDefinition);
        // The class belongs on the host element, which is outside the component's own template.
        // `stream` returns the function that ends the subscription together with the scope.
        onScopeEnd(
          $scope,
          errorMessage$.stream((message) => $element.toggleClass('tavrin-form-view-abstract-control--invalid', Boolean(message))),
        );

        expose($scope, {
          control$,
          errorMessage$,
          getEditDialog() {
            const stored = control$.getValue();
            const { former, value } = readValueDraft($injector, draftKey, stored);
            formerControl = former;
            // others may have changed the field of the question since the draft was written
            const hasSameField = value.elementId === stored.elementId && isEqual(value.element, former.element);
            // If the draft has left the field alone, the dialog gets the field as it is stored
            // now. If the user has chosen another field or changed its settings, the draft's
            // version is kept.
            return EditFormControlDialog($injector, {
              page: page$.getValue(),
              control: hasSameField ? { ...value, element: stored.element } : value,
              former,
              list$,
              listElements$,
              mayCreateElements: mayCreateElements$.getValue(),
              draftKey,
            });
          },
          // An empty result means that the control is to be removed, unlike in `addControlToPage`,
          // where it changes nothing.
          handleEditFormResult: (updatedControl: FormControl | null) =>
            updatedControl ? onUpdate({ formerControl, updatedControl }) : onRemove(),
        });
      },
    ),
  });
