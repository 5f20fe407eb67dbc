/*
 * Builds the dialog in which a form page's texts, next page and conditional logic are edited. Each
 * field has its own observable that starts from the draft; `edited$` joins them into a whole page
 * for the draft keeper, while the close handler reads them one by one to resolve the dialog. The
 * view changes rules through the exposed functions, which replace blocks and terms in
 * `conditionalLogic$` with copies, so neither `page` nor `draft` is altered. Closing checks the
 * conditions first, then ends the draft, then resolves.
 */
import { v4 as createUuid } from 'uuid';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose } from '../../../binding/screen';
import type { ConditionalLogicAction, ConditionalLogicBlock, FormPage } from '../../../forms/contracts';
import { type Injector, inject } from '../../../framework/injectables';
import type { FilterOperatorName } from '../../../shared/constants/filters';
import { filterOperators } from '../../../shared/constants/filters';
import type { FilterTerm, FilterTree } from '../../../shared/records';
import { shorten } from '../../../shared/utils/text';
import type { TextKey } from '../../../shared/utils/texts/textPlace';
import { keepDialogDraft } from './dialogDraft';
import { buildFilter, buildTerm, isComplete, isSelectable, normalizeBlocks, operatorOf, termsOf } from './rules';

/**
 * `page` is the state before the edit and serves as the baseline, while `draft` only fills the
 * fields at the start.
 */
interface PageSettingsInput {
  listId: number;
  page: FormPage;
  /** The page with what the user has typed in an earlier dialog. */
  draft: FormPage;
  /** Names the settings for their draft. */
  draftKey: TextKey;
  /**
   * Holds the edited page too, in the order in which the pages follow each other.
   */
  pages: FormPage[];
  /** Rejects if the page is not deleted. */
  deletePage(): PromiseLike<void>;
}

/**
 * Edits a copy of the page's settings and rules. A click outside saves the changes, cancelling discards them. While a condition lacks its
 * value, the dialog stays open and says so.
 */
export function FormViewPageSettingsDialog($injector: Injector, { listId, page, draft, draftKey, pages, deletePage }: PageSettingsInput) {
  const translate = $injector.get('$translate').instant;
  const titleOf = ({ title }: { title?: string }) => title || translate('UNTITLED');
  const otherPages = pages.filter(({ key }) => key !== page.key);
  // Undefined on the last page, after which the success page comes. The edited page must be among
  // `pages`: for an unknown key, findIndex gives -1 and this would be the first page.
  const followingPage: FormPage | undefined = pages[pages.findIndex(({ key }) => key === page.key) + 1];
  const allControls = pages.flatMap(({ controls }) => controls);
  // Covers the questions of all pages, because a condition may test an answer from any of them.
  // Controls without an element are dropped.
  const elements = allControls.flatMap(({ element }) => element ?? []);
  // The page's own controls are searched first, so a new condition starts with a question of this
  // page if one can be tested, and otherwise with the first one in the form.
  const firstSelectable = [...page.controls, ...allControls].find(isSelectable);

  // Returns the text that explains why no rules can be added, or null if they can. `pages` does
  // not change while the dialog is open, so the answer is determined once.
  function findReasonAgainstRules() {
    if (pages.length < 2) return translate('MULTIPLE_PAGES_REQUIRED_FOR_CONDITIONAL_LOGIC');
    return firstSelectable ? null : translate('AT_LEAST_ONE_CONTROL_REQUIRED_FOR_CONDITIONAL_LOGIC');
  }

  // A rule can still name a page that has been deleted, which then shows as not found.
  function titleOfPage(pageKey: string) {
    const found = pages.find(({ key }) => key === pageKey);
    return found ? titleOf(found) : translate('ERRORS.NOT_FOUND.NAME');
  }

  return $injector.get('TavrinUiDialogService').createDialog<Partial<FormPage>>({
    listId,
    title: translate('PAGE_SETTINGS'),
    isForm: true,
    keepsTexts: true,
    templateUrl: '/lazy-modules/tavrin.viewModi.form.designer/page-settings-dialog',
    controller: inject(
      ['$dialog', '$element', '$scope', 'conditionalLogicInterface', 'FormService', 'tavrinLazyLoad'],
      ($dialog, $element, $scope, { actions }, FormService, { makeDialog }) => {
        const SelectDialog = makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');
        // Fields that the page lacks start blank, so the result can hold '' or false where the
        // page had nothing. mergeEdit skips such blanks where others have added a value.
        const title$ = ObservableValue(draft.title ?? '');
        const text$ = ObservableValue(draft.text ?? '');
        const submitButtonText$ = ObservableValue(draft.submitButtonText ?? '');
        const isSubmitPage$ = ObservableValue(Boolean(draft.isSubmitPage));
        const nextPageKey$ = ObservableValue(draft.nextPageKey ?? null);
        const conditionalLogic$ = ObservableValue(draft.conditionalLogic ?? []);
        const reasonAgainstRules = findReasonAgainstRules();
        // Stays false until a save fails for lack of a value, so that a condition just added is
        // not marked as a problem before the user could fill it in.
        const asksForValues$ = ObservableValue(false);
        const edited$ = computed(
          $scope,
          [title$, text$, submitButtonText$, isSubmitPage$, nextPageKey$, conditionalLogic$],
          (title, text, submitButtonText, isSubmitPage, nextPageKey, conditionalLogic): FormPage => ({
            ...page,
            title,
            text,
            submitButtonText,
            isSubmitPage,
            nextPageKey,
            conditionalLogic,
          }),
        );
        // The former value is `page` and not `draft`, since text restored from a draft has not
        // been saved yet.
        const kept = keepDialogDraft({
          $injector,
          scope: $scope,
          element: $element,
          getName: () => titleOf(page),
          key: draftKey,
          former: page,
          value$: edited$,
        });

        // Returning without resolving leaves the request unanswered, which is how an incomplete
        // condition keeps the dialog open.
        $dialog.setCloseHandler(async (request) => {
          const isSaved = request.isSubmit || request.reasonToClose === $dialog.reasonsToClose.clickOutside;
          // For a request that does not save, `kept.cancel` decides: a falsy result ends the
          // handling here, a truthy one continues with the same steps as a submit.
          if (!isSaved && !(await kept.cancel(request))) return;
          // One incomplete term in any block is enough to stop. A block without terms has nothing
          // to check and passes.
          if (conditionalLogic$.getValue().some(({ filter }) => termsOf(filter).some((term) => !isComplete(term, elements)))) {
            asksForValues$.setValue(true);
            return;
          }
          // The draft ends only after the check above, so a refused save does not lose it.
          kept.end();
          request.resolve({
            title: title$.getValue(),
            text: text$.getValue(),
            submitButtonText: submitButtonText$.getValue(),
            isSubmitPage: isSubmitPage$.getValue(),
            nextPageKey: nextPageKey$.getValue(),
            conditionalLogic: normalizeBlocks(conditionalLogic$.getValue(), elements),
          });
        });

        // Leaves out the edited page, so that a page cannot lead to itself. If `pageKey` is null
        // or names a deleted page, no page is preselected.
        const getPageDialog = (pageKey: string | null | undefined, nullable: boolean) =>
          SelectDialog({
            titleTranslateId: 'GO_TO_PAGE',
            options: otherPages,
            key: 'key',
            getTitleForOption: titleOf,
            getSubTitleForOption: ({ text }) => shorten(text, 50),
            initialOption: otherPages.find(({ key }) => key === pageKey),
            nullable,
            nullOptionTitle: translate('DEFAULT'),
          });

        // Replaces only the block with this key and keeps the others as they are. `change` returns
        // just the properties that differ, and an empty object leaves the content as it was.
        const changeBlock = (blockKey: string, change: (block: ConditionalLogicBlock) => Partial<ConditionalLogicBlock>) =>
          conditionalLogic$.setValue(
            conditionalLogic$.getValue().map((block) => (block.key === blockKey ? { ...block, ...change(block) } : block)),
          );
        // Unpacks the terms and packs them again under the same operator: appending c to { OR: {
        // TERMS: [a, b] } } gives { OR: { TERMS: [a, b, c] } }.
        const changeTerms = (blockKey: string, change: (terms: FilterTerm[]) => FilterTerm[]) =>
          changeBlock(blockKey, ({ filter }) => ({ filter: buildFilter(operatorOf(filter), change(termsOf(filter))) }));
        // Gives a list of one term or none, so that callers can spread it without checking for a
        // selectable control.
        const buildFirstTerms = () => (firstSelectable ? [buildTerm(firstSelectable.element)] : []);
        const findAction = ({ type }: ConditionalLogicAction) => actions.find((action) => action.type === type);
        // Looks only among the controls of this page, so a target that has been deleted or lies on
        // another page counts as not chosen.
        const findTargetControl = ({ targetControlKey }: ConditionalLogicAction) =>
          page.controls.find(({ key }) => key === targetControlKey);

        // `defaultButtonText$` blanks the page's own button text before asking the service, which
        // would otherwise see the custom text. In `nextPageTitle$`, a null key stands for the
        // following page, or for the success page after the last one, and is marked as the
        // default.
        expose($scope, {
          pages,
          title$,
          text$,
          submitButtonText$,
          isSubmitPage$,
          nextPageKey$,
          conditionalLogic$,
          reasonAgainstRules,
          asksForValues$,
          defaultButtonText$: computed($scope, [isSubmitPage$], (isSubmitPage) =>
            FormService.getSubmitButtonText({ page: { ...page, submitButtonText: null }, pages, isSubmitPage }),
          ),
          nextPageTitle$: computed($scope, [nextPageKey$], (key) =>
            key ? titleOfPage(key) : `${followingPage ? titleOf(followingPage) : translate('SUCCESS_PAGE')} (${translate('DEFAULT')})`,
          ),
          getPageDialog,

          // Past this guard a selectable control exists, so the new block starts with exactly one
          // term. Its target is still null, for which getTargetPageTitle shows a prompt.
          addConditionalLogic() {
            if (reasonAgainstRules) return;
            const block: ConditionalLogicBlock = {
              key: createUuid(),
              filter: buildFilter('AND', buildFirstTerms()),
              action: { type: 'pageTransition', targetPageKey: null },
            };
            conditionalLogic$.setValue([...conditionalLogic$.getValue(), block]);
          },
          removeConditionalLogic: (blockKey: string) =>
            conditionalLogic$.setValue(conditionalLogic$.getValue().filter(({ key }) => key !== blockKey)),

          // A filter without OR counts as AND, so one with no terms also gets a title.
          getOperatorTitle: (filter: FilterTree) => translate(`FILTERS.MATCH.${operatorOf(filter)}`),
          getOperatorDialog: ({ filter }: ConditionalLogicBlock) =>
            SelectDialog({
              titleTranslateId: 'FORMS.RULES.CONDITIONS',
              options: Object.values(filterOperators),
              key: 'serverName',
              getTitleForOption: ({ serverName }) => translate(`FILTERS.MATCH.${serverName}`),
              initialOption: filterOperators[operatorOf(filter)],
            }),
          // Moves the terms unchanged to the other operator: { AND: { TERMS: [a, b] } } becomes {
          // OR: { TERMS: [a, b] } }.
          setFilterOperator: (blockKey: string, operator: FilterOperatorName) =>
            changeBlock(blockKey, ({ filter }) => ({ filter: buildFilter(operator, termsOf(filter)) })),

          // terms have no key, so all are redrawn when one is added or removed
          getTermRows: (filter: FilterTree) => termsOf(filter).map((term, index, { length }) => ({ term, key: `${index}/${length}` })),
          addFilterTerm: (blockKey: string) => changeTerms(blockKey, (terms) => [...terms, ...buildFirstTerms()]),
          // `with` returns a copy and throws a RangeError for an index outside the list, so the
          // index must come from the rows now shown.
          setFilterTerm: (blockKey: string, index: number, term: FilterTerm) => changeTerms(blockKey, (terms) => terms.with(index, term)),
          // Removing the last term leaves the block in place with an empty list.
          removeFilterTerm: (blockKey: string, index: number) => changeTerms(blockKey, (terms) => terms.toSpliced(index, 1)),

          getActionTitle: (action: ConditionalLogicAction) => translate(findAction(action)?.translateId ?? 'BUTTONS.SELECT'),
          getActionDialog: ({ action }: ConditionalLogicBlock) =>
            SelectDialog({
              titleTranslateId: 'FORMS.RULES.THEN',
              options: actions,
              key: 'type',
              displayKey: 'translateId',
              translateOptions: true,
              initialOption: findAction(action),
            }),
          // Selecting the present type again changes nothing, so the chosen target is kept.
          // Another type starts with its own properties and drops the old target.
          setAction: (blockKey: string, { type, properties }: (typeof actions)[number]) =>
            changeBlock(blockKey, ({ action }) => (action.type === type ? {} : { action: { type, ...properties } })),
          // Merges into the action, so the type remains when only a target key is passed.
          setTarget: (blockKey: string, target: Partial<ConditionalLogicAction>) =>
            changeBlock(blockKey, ({ action }) => ({ action: { ...action, ...target } })),
          getTargetPageTitle: ({ targetPageKey }: ConditionalLogicAction) =>
            targetPageKey ? titleOfPage(targetPageKey) : translate('FORMS.RULES.SELECT_PAGE'),
          getTargetControlTitle(action: ConditionalLogicAction) {
            const control = findTargetControl(action);
            return control ? titleOf(control) : translate('SELECT_CONTROL');
          },
          // Offers every control of the page, unlike the choice for a condition, because a target
          // need not have an answer that can be tested.
          getTargetControlDialog: ({ action }: ConditionalLogicBlock) =>
            SelectDialog({
              titleTranslateId: 'SELECT_CONTROL',
              options: page.controls,
              key: 'key',
              getTitleForOption: titleOf,
              initialOption: findTargetControl(action),
            }),

          deletePageDisabled: pages.length <= 1,
          // the designer has asked for confirmation, or has explained why the page cannot be deleted
          deletePage: () =>
            deletePage().then(
              () => $dialog.cancel('page was deleted'),
              () => {},
            ),
        });
      },
    ),
  });
}
