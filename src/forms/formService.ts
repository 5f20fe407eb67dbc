/*
 * Registers the conditional logic constant and the service that other form code asks about
 * controls, pages and texts. Control definitions live in two maps, one for inputs and one for
 * outputs, which all users of the injector's single service instance share. The built-in types are
 * registered before the service is returned. Pages stored in a view pass through the control
 * builders, which add the defaults of the type and the matching list element, so a type must be
 * registered before pages that use it are built.
 */
import { cloneDeep, isNil, pick, sortBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import { getAllFilterTerms } from '../shared/utils/filters/filterTrees';
import { buildFilterForDuplicateCheck, buildFormProgress } from './answers';
import type { ConditionalLogicInterface, FormControlDefinition, FormService } from './contracts';
import { getBuiltInControlTypes } from './controlTypes';
import { setupFullscreenPreviewDialog } from './fullscreenPreview';

const conditionalLogicInterface: ConditionalLogicInterface = {
  actionTypes: { pageTransition: 'pageTransition', submitForm: 'submitForm', showControl: 'showControl', hideControl: 'hideControl' },
  actions: [
    { type: 'pageTransition', translateId: 'GO_TO_PAGE', properties: { targetPageKey: null } },
    { type: 'submitForm', translateId: 'SUBMIT_FORM', properties: {} },
    { type: 'showControl', translateId: 'SHOW_CONTROL', properties: { targetControlKey: null } },
    { type: 'hideControl', translateId: 'HIDE_CONTROL', properties: { targetControlKey: null } },
  ],
};

/**
 * The type breaks ties between equal sort orders, so the result does not depend on the order of
 * registration. Definitions without a sort order come last.
 */
const sorted = (definitions: Iterable<FormControlDefinition>) => sortBy([...definitions], ['sortOrder', 'type']);
const booleanOr = (value: unknown, fallback: boolean) => (typeof value === 'boolean' ? value : fallback);

lazyModule('tavrin.forms')
  .constant('conditionalLogicInterface', conditionalLogicInterface)
  .factory(
    'FormService',
    inject(
      ['$translate', 'AuthenticationService', 'globals', 'TavrinFileService', 'TavrinUiSrcPool'],
      ($translate, AuthenticationService, globals, TavrinFileService, TavrinUiSrcPool) => {
        // Registering a type again replaces its former definition. If a type is in both maps,
        // getControlDefinition returns the input.
        const inputs = new Map<string, FormControlDefinition>();
        const outputs = new Map<string, FormControlDefinition>();

        // Methods call each other through this constant and not through "this", so they also work
        // when they are destructured or passed as callbacks.
        const service: FormService = {
          registerInputControl: (definition) => void inputs.set(definition.type, definition),
          registerOutputControl: (definition) => void outputs.set(definition.type, definition),
          getControlDefinitions: () => sorted([...inputs.values(), ...outputs.values()]),
          getInputControlDefinitions: () => sorted(inputs.values()),
          getOutputControlDefinitions: () => sorted(outputs.values()),
          getControlDefinition: (type) => inputs.get(type) ?? outputs.get(type),
          getComponentForControlType: (type) => service.getControlDefinition(type)?.component ?? 'tavrinFormViewUnknownControl',
          getSettingsComponentForControlType: (type) => service.getControlDefinition(type)?.settingsComponent ?? null,
          isInputControlType: (type) => inputs.has(type),
          isOutputControlType: (type) => outputs.has(type),

          // The key is set after the spread because a page with an undefined key would otherwise
          // overwrite the new one. Other defaults give way to whatever the page contains, even to
          // null.
          buildPage: (page) => ({
            title: $translate.instant('NEW_PAGE'),
            text: '',
            submitButtonText: null,
            controls: [],
            ...page,
            key: page?.key ?? createUuid(),
          }),

          // An empty title or text gets the default too, hence "||". The booleans need booleanOr
          // instead, because a stored false for "centered" must not turn into true.
          buildSuccessPage: (stored) => ({
            ...stored,
            title: stored?.title || $translate.instant('THANK_YOU'),
            text: stored?.text || $translate.instant('FORM_SUBMIT_SUCCESS'),
            offerToRestartForm: booleanOr(stored?.offerToRestartForm, false),
            centered: booleanOr(stored?.centered, true),
          }),

          // The defaults are cloned so that editing one control cannot change the definition and
          // with it later controls. Key and type come last, so defaults cannot override them.
          buildControlPrototype(type) {
            const definition = service.getControlDefinition(type);
            if (!definition) throw new Error(`Unknown control type: ${type}`);
            return { title: $translate.instant(definition.translateId), ...cloneDeep(definition.defaults), key: createUuid(), type };
          },

          // Stricter than completeControl, which accepts an input without an elementId. The
          // properties of the control win over the prototype, including its key.
          buildControl(control) {
            if (!control?.type) throw new Error('FormService.buildControl: type is required');
            if (inputs.has(control.type) && isNil(control.elementId)) throw new Error('ElementId is required for input controls');
            return { ...service.buildControlPrototype(control.type), ...control };
          },

          // A field that is not in the list gives null as element, which
          // getErrorMessageForControlDefinition reports as not found. Without an elementId, the
          // element property is left as it was.
          completeControl: (control, listElements) => ({
            ...service.buildControlPrototype(control.type),
            ...control,
            ...(!isNil(control.elementId) && { element: listElements.find(({ id }) => id === control.elementId) ?? null }),
          }),

          getPagesForView({
            view: {
              settings: { pages },
            },
            list,
            listElements,
          }) {
            if (pages?.length) {
              return pages.map((page) => ({
                ...page,
                controls: (page.controls ?? []).map((control) => service.completeControl(control, listElements)),
              }));
            }
            const element = listElements.find(({ isPrimary }) => isPrimary);
            const control = service.buildControl({
              type: 'textInput',
              elementId: element?.id,
              element,
              required: true,
              placeholder: $translate.instant('FORMS.ENTER_A_TEXT'),
              title: $translate.instant('NEW_LIST_TEMPLATE.ELEMENTS.TITLE'),
            });
            // The page key is derived from the list, so repeated calls return the same one, while
            // the control in it gets a new key each time.
            return [service.buildPage({ key: `default-page--${list.id}`, title: list.name, text: null, controls: [control] })];
          },

          // An absent setting stays absent here, so a destructuring default still applies to it
          // later. A stored null is copied and would suppress such a default.
          getFillingSettings: ({ settings }) =>
            pick(settings, [
              'findDuplicates',
              'elementIdsForDuplicateCheck',
              'showProgress',
              'showNumberingForControls',
              'hideBranding',
              'captcha',
            ]),

          isLastPage: ({ page, pages }) => page.key === pages.at(-1)?.key,

          // A page in the middle that submits also gets the submit text. For example, the first of
          // three pages says "next" unless it submits or has its own text.
          getSubmitButtonText: ({ page, pages, isSubmitPage: submits }) =>
            page.submitButtonText || $translate.instant(submits || service.isLastPage({ page, pages }) ? 'BUTTONS.SUBMIT' : 'BUTTONS.NEXT'),

          // The order matters: the element can only be examined once it is known to exist. Only an
          // explicit false forbids several values, so a field without that flag gives no message.
          // Output controls have no field and therefore no problem.
          getErrorMessageForControlDefinition({ type, elementId, element, multiple }) {
            if (!inputs.has(type)) return null;
            if (isNil(elementId)) return $translate.instant('FORMS.NO_FIELD_MATCHING');
            if (!element) return $translate.instant('ELEMENT_NOT_FOUND');
            return multiple && element.elementData?.multiple === false ? $translate.instant('FORMS.NO_MULTI_SELECTION') : null;
          },

          // The numbers run on across pages and skip outputs: an input, a text output and an input
          // on the next page give "1. " and "2. " for the two inputs.
          buildTitlePrefixByControlKey({ pages, showNumberingForControls }) {
            const numbered = showNumberingForControls
              ? pages.flatMap(({ controls }) => controls).filter(({ type }) => inputs.has(type))
              : [];
            return Object.fromEntries(numbered.map(({ key }, index) => [key, `${index + 1}. `]));
          },

          buildFormProgress,
          buildFilterForDuplicateCheck: (parameters) =>
            buildFilterForDuplicateCheck(parameters, AuthenticationService.currentUser$.getValue()?.timezone),

          // Only explicit links count. A page that leads to this one merely by standing before it
          // is not returned.
          getOtherPagesThatReferencePage: ({ page: { key }, pages }) =>
            pages.filter(
              (other) =>
                other.key !== key &&
                (other.nextPageKey === key ||
                  other.conditionalLogic?.some(({ action }) => action.type === 'pageTransition' && action.targetPageKey === key)),
            ),

          // This looks at conditions, not at actions, so being shown or hidden by a block does not
          // count as use.
          isControlUsedInConditionalLogic: ({ page, control }) =>
            (page.conditionalLogic ?? []).some(({ filter }) =>
              getAllFilterTerms(filter).some(({ elementId }) => elementId === control.elementId),
            ),

          // Resolves to null without an image or after a failure. The await inside the try is
          // needed, since returning the bare promise would let its rejection bypass the catch.
          async loadCoverImage({ coverImageId }, size) {
            if (!coverImageId) return null;
            try {
              return await TavrinUiSrcPool.load({
                src: TavrinFileService.imageUrl({ fileId: coverImageId, ...size }),
                priority: 1,
                cacheResult: true,
              });
            } catch (error) {
              // the form also works without its image
              console.warn('The cover image of a form could not be loaded.', error);
              return null;
            }
          },

          setupFullscreenPreviewDialog: (dialog$) => setupFullscreenPreviewDialog(dialog$, $translate.instant('BACK_TO_FORM_EDITOR')),
        };

        for (const definition of getBuiltInControlTypes(globals.appType)) {
          if (definition.elementcategory) service.registerInputControl(definition);
          else service.registerOutputControl(definition);
        }
        return service;
      },
    ),
  );
