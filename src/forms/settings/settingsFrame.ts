/*
 * Chooses and renders the settings component that fits a control's type, offers common fields such
 * as title and visibility, and supplies reusable rows for switches, choices and lists of texts.
 * The control lives in an observable handed in from outside, and the common fields write to it by
 * replacing its value with a changed copy. The rows do not change the value they show. They report
 * the user's action through a callback and display the new value when their observable delivers
 * it.
 */
import { pick } from 'lodash-es';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { finishTypingEvent } from '../../shared/constants/finishTypingEvent';
import type { TextId } from '../../shared/textIds';
import type { ControlVisibility, FormControl } from '../contracts';
import { makeComponentRenderer } from '../frame/renderComponent';

/**
 * The id is the value stored in the control, while translateId is what the dialog translates for
 * display.
 */
const visibilityOptions: { id: ControlVisibility; translateId: TextId }[] = [
  { id: 'visible', translateId: 'VISIBLE' },
  { id: 'hidden', translateId: 'HIDDEN' },
  { id: 'confirmationEmailOnly', translateId: 'ONLY_VISIBLE_IN_CONFIRMATION_MAIL' },
  { id: 'formOnly', translateId: 'ONLY_VISIBLE_IN_FORM' },
];

/**
 * In milliseconds, counted from the creation of the common settings.
 */
const titleFocusDelay = 500;

type Text$ = ReadOnlyObservableValue<string | null | undefined>;

interface RowBindings {
  label$: Text$;
  subTitle$: Text$;
  icon$: Text$;
  isDisabled$: ReadOnlyObservableValue<boolean>;
}

/**
 * The callback takes an object because AngularJS expressions receive their arguments by name, here
 * as result.
 */
interface ChoiceRowBindings extends RowBindings {
  value$: Text$;
  containerKey?: string;
  getDialog(): unknown;
  onChoice(locals: { result: unknown }): unknown;
}

/**
 * Spread into the bindings of the switch row and the choice row, so that both accept the same
 * basic attributes.
 */
const rowInstructions = { label$: '$', subTitle$: '$', icon$: '$', isDisabled$: '!$' } as const;

lazyModule('tavrin.forms.settings')
  /** Shows the settings of the control's type. They are recreated for another type or field. */
  .component('tavrinFormViewSettingsControl', {
    controller: inject(
      ['$attrs', '$compile', '$element', '$scope', 'FormService', 'tavgularComponentBindings'],
      ($attrs, $compile, $element, $scope, FormService, tavgularComponentBindings) => {
        const { control$ } = tavgularComponentBindings<{ control$: Observable<FormControl> }>($scope, $attrs, { control$: '=' });
        const render = makeComponentRenderer($compile, $scope, $element);
        // Editing a title leaves this text as it is, while another type or element changes it. A
        // control without an element simply ends in "undefined", which still tells it apart from
        // one with an element.
        const identity$ = computed($scope, [control$], ({ type, element }) => `${type} ${element?.uuid}`);
        // wait until all observers have handled the change, because settings may change the control when they start
        const renderSoon = () =>
          $scope.$evalAsync(() => render(FormService.getSettingsComponentForControlType(control$.getValue().type), { control: control$ }));
        // The callback reads the type when it runs and not when the change arrives, so after two
        // quick changes the component fits the latest type.
        onScopeEnd($scope, identity$.stream(renderSoon));
      },
    ),
  })

  .component('tavrinFormViewCommonControlSettings', {
    templateUrl: '/lazy-modules/tavrin.forms.settings/common',
    controller: inject(
      ['$attrs', '$element', '$scope', 'tavgularComponentBindings', 'tavrinIsOnMobile', 'tavrinLazyLoad'],
      ($attrs, $element, $scope, tavgularComponentBindings, tavrinIsOnMobile, { makeDialog }) => {
        const { control$, settings } = tavgularComponentBindings<{ control$: Observable<FormControl>; settings: string[] }>(
          $scope,
          $attrs,
          { control$: '=', settings: '*' },
        );
        // Read once for the initial values. Later changes made to control$ elsewhere do not flow
        // back into the observables below.
        const control = control$.getValue();
        const title$ = ObservableValue(control.title ?? '');
        const description$ = ObservableValue(control.description ?? '');
        const placeholder$ = ObservableValue(control.placeholder ?? '');
        const required$ = ObservableValue(Boolean(control.required));
        const multiple$ = ObservableValue(Boolean(control.multiple));
        const readOnly$ = ObservableValue(Boolean(control.readOnly));
        // A control without a stored visibility counts as visible.
        const visibility$ = ObservableValue<ControlVisibility>(control.visibility ?? 'visible');
        const all = {
          title: title$,
          description: description$,
          placeholder: placeholder$,
          required: required$,
          multiple: multiple$,
          readOnly: readOnly$,
          visibility: visibility$,
        };
        // Spreads the current control and not the one read above, so properties changed elsewhere
        // in the meantime survive. The listed settings are written together: with title and
        // required in settings, a new title also writes required, but placeholder stays untouched.
        onScopeEnd(
          $scope,
          ObservableValue.onChange(all, (values) => control$.setValue({ ...control$.getValue(), ...pick(values, settings) })),
        );

        // keep the focus if the user has already moved to another input or a dropdown
        const focusTimer = setTimeout(() => {
          // The active element contains this component if the body or an enclosing element, such
          // as a dialog window, has the focus. A focused input elsewhere does not contain it, so
          // the focus stays there.
          const isIdle = document.activeElement?.contains($element[0]);
          if (isIdle && !tavrinIsOnMobile && settings.includes('title')) $element.find('input').first().trigger('focus').trigger('select');
        }, titleFocusDelay);
        // Without this, settings closed within the delay would still run the focus code on a
        // removed element.
        onScopeEnd($scope, () => clearTimeout(focusTimer));

        // The dialog takes an option object as its initial choice, so the stored id is mapped back
        // to its entry.
        const visibilityOption$ = computed($scope, [visibility$], (visibility) => visibilityOptions.find(({ id }) => id === visibility));
        expose($scope, {
          settings,
          title$,
          description$,
          placeholder$,
          required$,
          multiple$,
          readOnly$,
          visibility$,
          visibilityOption$,
          getVisibilityDialog: () =>
            makeDialog(
              'tavrin.dialogs',
              'TavrinUiSelectDialog',
            )({
              titleTranslateId: 'VISIBILITY',
              options: visibilityOptions,
              key: 'id',
              displayKey: 'translateId',
              translateOptions: true,
              initialOption: visibilityOption$.getValue(),
            }),
        });
      },
    ),
  })

  /** A row with a switch that reacts to clicks anywhere on the row. */
  .component('tavrinFormSwitchRow', {
    templateUrl: '/lazy-modules/tavrin.forms.settings/switch-row',
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      const { isOn$, onToggle, ...row } = tavgularComponentBindings<
        RowBindings & { isOn$: ReadOnlyObservableValue<boolean>; onToggle(locals: { value: boolean }): unknown }
      >($scope, $attrs, { ...rowInstructions, isOn$: '!$', onToggle: '&' });
      // A disabled row stops at the first operand and never calls onToggle. Otherwise the callback
      // gets the opposite of the present state, for example false while the switch is on, and the
      // switch moves once isOn$ changes.
      expose($scope, { ...row, isOn$, toggle: () => row.isDisabled$.getValue() || onToggle({ value: !isOn$.getValue() }) });
    }),
  })

  /** A row that shows a value and opens a dropdown to change it. */
  .component('tavrinFormChoiceRow', {
    templateUrl: '/lazy-modules/tavrin.forms.settings/choice-row',
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      const { onChoice, ...row } = tavgularComponentBindings<ChoiceRowBindings>($scope, $attrs, {
        ...rowInstructions,
        value$: '$',
        containerKey: '?*',
        getDialog: '&dialog',
        onChoice: '&',
      });
      // onChoice is kept off the scope. The template calls choose with the plain result, which is
      // wrapped here.
      expose($scope, { ...row, choose: (result: unknown) => onChoice({ result }) });
    }),
  })

  /** A list of texts, such as email addresses, with an input below to add one. */
  .component('tavrinFormTextListSection', {
    templateUrl: '/lazy-modules/tavrin.forms.settings/text-list-section',
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      const { titleId, placeholderId, texts$, isValid, onChange } = tavgularComponentBindings<{
        titleId: TextId;
        placeholderId: string;
        texts$: ReadOnlyObservableValue<readonly string[]>;
        isValid(locals: { text: string }): boolean;
        onChange(locals: { texts: string[] }): unknown;
      }>($scope, $attrs, { titleId: '@', placeholderId: '@', texts$: '$', isValid: '&', onChange: '&' });
      const newText$ = ObservableValue('');
      // Invalid text stays in the input so that the user can correct it. A valid duplicate clears
      // the input but reports no change. With the list [red], entering " red " just empties the
      // input, while "blue" reports [red, blue]. The comparison is case-sensitive.
      function add() {
        const text = newText$.getValue().trim();
        if (!isValid({ text })) return;
        newText$.setValue('');
        if (!texts$.getValue().includes(text)) onChange({ texts: [...texts$.getValue(), text] });
      }
      // Finishing the typing has the same effect as calling add from the template.
      $scope.$on(finishTypingEvent, add);
      expose($scope, {
        titleId,
        placeholderId,
        texts$,
        newText$,
        // Trims like add does, so the template judges the text that would really be added.
        isValid: (text: string) => isValid({ text: text.trim() }),
        // Reports a new array without the text and leaves the current one unmodified. Entries that
        // occur twice are both removed.
        remove: (text: string) => onChange({ texts: texts$.getValue().filter((other) => other !== text) }),
        add,
      });
    }),
  });
