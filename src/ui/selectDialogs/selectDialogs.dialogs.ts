/*
 * Registers two factories that turn a params object into a dialog, one resolving with a single
 * option or null, the other with a list of options. Each controller reads the options into
 * options$, holds the current choice in selected$ and lets showOptions prepare the rows and supply
 * getKey. Clicks in the template arrive at select, which updates selected$. Nothing reaches the
 * caller until the dialog closes: the close handler then reads selected$ and either resolves with
 * it or rejects.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { MultiSelectDialogParams, SelectDialogParams } from '../contracts';
import { isSameOption, readList, readOnce, showOptions } from './choices';

type Row<Option> = { option: Option; isDisabled: boolean };

lazyModule('tavrin.dialogs')
  .factory(
    'TavrinUiSelectDialog',
    inject(
      ['$injector', '$translate', 'TavrinUiDialogService'],
      ($injector, $translate, TavrinUiDialogService) =>
        <Option>(params: SelectDialogParams<Option>) =>
          TavrinUiDialogService.createDialog<Option | null>({
            title: params.titleTranslateId ? $translate.instant(params.titleTranslateId) : (params.title ?? ''),
            templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-ui-select-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              const { nullable = false, createOption } = params;
              // An explicit submitOnSelect wins, even when it is false. Without one, a click on a
              // row closes the dialog in the modes dropdown and overlay, while other modes wait
              // for a separate submit.
              const submitOnSelect = params.submitOnSelect ?? ['dropdown', 'overlay'].includes($dialog.mode);
              const options$ = readList('TavrinUiSelectDialog', params.options);
              const initialOption = readOnce(params.initialOption, 'The initialOption should not be an observable');
              const selected$ = ObservableValue<Option | null>(initialOption ?? null);
              const { getKey } = showOptions({ params, options$, scope: $scope, dialog: $dialog, $injector });

              expose($scope, {
                nullable,
                nullOptionTitle: params.nullOptionTitle || $translate.instant('NO_SELECTION'),
                selectedKey$: computed($scope, [selected$], (option) => (option ? getKey(option) : null)),
                isNothingSelected$: computed($scope, [selected$], (option) => option === null),
                submitOnSelect,
                // The null option stands for "no selection" and is accepted only if the dialog is
                // nullable. A disabled row is ignored before any other check, so it neither
                // changes the selection nor submits.
                select({ option, isDisabled }: Row<Option | null>) {
                  if (isDisabled) return;
                  if (option === null && !nullable) throw new Error('Invalid selection');
                  const options = options$.getValue();
                  // Options are compared by key, so an equal copy of a listed option counts as
                  // known. Null has no key and must be tested first.
                  const isKnown = option === null || options.some((known) => getKey(known) === getKey(option));
                  // An option missing from the list is replaced: with keys 1, 2 and 3 listed,
                  // choosing key 9 selects null in a nullable dialog and the option with key 1
                  // otherwise.
                  selected$.setValue(isKnown ? option : nullable ? null : options[0]);
                  if (submitOnSelect) $dialog.submit();
                },
                create() {
                  // This requires params.createOption. If its promise rejects, the empty handler
                  // leaves the dialog open with its selection unchanged.
                  createOption!().then(
                    (option) => {
                      // The new option is not in options$, so select would replace it with null or
                      // the first option. It is therefore stored directly, and the dialog submits
                      // whatever submitOnSelect says.
                      selected$.setValue(option);
                      $dialog.submit();
                    },
                    () => {},
                  );
                },
              });

              $dialog.setCloseHandler(({ isSubmit, resolve, reject }) => {
                const selected = selected$.getValue();
                // Submitting without a selection resolves with null only if the dialog is
                // nullable. Closing in any other way rejects, even if an option is selected.
                if (isSubmit && (selected || nullable)) resolve(selected);
                else reject();
              });
            }),
          }),
    ),
  )
  .factory(
    'TavrinUiMultiSelectDialog',
    inject(
      ['$injector', '$translate', 'TavrinUiDialogService'],
      ($injector, $translate, TavrinUiDialogService) =>
        <Option>(params: MultiSelectDialogParams<Option>) =>
          TavrinUiDialogService.createDialog<Option[]>({
            title: params.titleTranslateId ? $translate.instant(params.titleTranslateId) : (params.title ?? ''),
            isForm: true,
            ...(params.showHeader === undefined ? {} : { showHeader: params.showHeader || $injector.get('tavrinIsOnMobilePhone') }),
            templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-ui-multi-select-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              const { allowEmptySelection = false, createOption } = params;
              // The list is read once into an observable of the dialog's own, because create
              // appends to it. The caller's list stays as it was.
              const options$ = ObservableValue<readonly Option[]>(readList('TavrinUiMultiSelectDialog', params.options).getValue());
              const initialOptions = readOnce(params.initialOptions, 'The initialOptions should not be an observable');
              const selected$ = ObservableValue<readonly Option[]>(initialOptions ?? []);
              const { getKey } = showOptions({
                params: { ...params, noOptionsMessage: undefined },
                options$,
                scope: $scope,
                dialog: $dialog,
                $injector,
              });
              const isSelected = (option: Option) => selected$.getValue().some((other) => isSameOption(option, other));

              // Toggles an option. Removing the last one is refused unless allowEmptySelection is
              // set: with only A selected, a click on A changes nothing, while with A and B
              // selected it leaves B.
              function select({ option, isDisabled }: Row<Option>) {
                if (isDisabled) return;
                if (!option) throw new Error('Invalid selection');
                const options = options$.getValue();
                // The entry from the list is stored rather than the object passed in. A key that
                // is not listed falls back to the first option.
                const chosen = options.find((known) => getKey(known) === getKey(option)) ?? options[0];
                const selected = selected$.getValue();
                // Both branches set a new array instead of changing the current one, and a newly
                // chosen option goes to the end, so the result keeps the order of the clicks.
                if (!isSelected(chosen)) selected$.setValue([...selected, chosen]);
                else if (selected.length > 1 || allowEmptySelection)
                  selected$.setValue(selected.filter((other) => !isSameOption(chosen, other)));
              }

              expose($scope, {
                selected$,
                // The second argument is ignored: the answer comes from the current value of
                // selected$.
                isSelected: (option: Option, _selected: unknown) => isSelected(option),
                select,
                create() {
                  createOption!().then(
                    (option) => {
                      // The option must be in the list before select runs, which would otherwise
                      // not find its key and choose the first option instead. Unlike in the single
                      // dialog, creating does not submit.
                      options$.setValue([...options$.getValue(), option]);
                      select({ option, isDisabled: false });
                    },
                    () => {},
                  );
                },
              });

              // a click outside of the dialog submits the selection
              $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve, reject }) => {
                const selected = selected$.getValue();
                const isDone = isSubmit || reasonToClose === $dialog.reasonsToClose.clickOutside;
                // An empty selection rejects even on submit, unless allowEmptySelection is set.
                if (isDone && (selected.length > 0 || allowEmptySelection)) resolve(selected);
                else reject();
              });
            }),
          }),
    ),
  );
