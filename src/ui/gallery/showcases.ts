/*
 * Registers two controllers for the sample pages of lists and dialogs, and four factories for the
 * dialogs they open. The controllers keep their state in observables and expose functions that
 * create a dialog on each call. Values travel into a dialog as arguments of its factory and come
 * back through the close handler, which rejects on cancel and otherwise resolves. The test and
 * master dialogs can open further ones of their own kind, while the name dialog passes its current
 * input on to the last name dialog.
 */
import type { DebugNames } from '../../admin/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { uniqueId } from '../../binding/utils/uniqueId';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { wait } from '../../shared/utils/wait';
import type { SelectDialogParams } from '../contracts';
import '/templates/debug/tavrin-ui-dialog.html';
import '/templates/debug/tavrin-ui-list.html';

/**
 * Turns the pairs into objects such as { name: 'Apple', emoji: '🍎' }, in the order written here.
 */
const fruits = Object.entries({
  Apple: '🍎',
  Pear: '🍐',
  Banana: '🍌',
  Aubergine: '🍆',
  Lemon: '🍋',
  Peach: '🍑',
  Grape: '🍇',
  Pineapple: '🍍',
  Strawberry: '🍓',
}).map(([name, emoji]) => ({ name, emoji }));
/**
 * The ids run from 1 to 4, and the first two options are in group A: "Third" gets the id 3 and the
 * group B.
 */
const options = ['First', 'Second', 'Third', 'Fourth'].map((text, index) => ({ id: index + 1, text, groupKey: index < 2 ? 'A' : 'B' }));
type Option = (typeof options)[number];

const sampleNames: DebugNames = { firstName: 'Mara', lastName: 'Lindqvist' };
/**
 * Reads the clock on each call, so that a newly generated text can be told from the one before.
 */
const timeText = () => `Time: ${Date.now()}`;
/**
 * Looks the factory up at the time of the call. The test dialog uses this function itself, and a
 * factory that listed itself as a dependency would be circular.
 */
const makeTestDialog = ($injector: Injector) => $injector.get('DebugTestDialog')({ testValue: timeText() });

lazyModule('tavrin.debug')
  .controller(
    'DebugTavrinUiListController',
    inject(
      ['$scope', 'AuthenticationService', 'tavrinLazyLoad', 'ToastService'],
      ($scope, { currentUser$ }, { makeDialog }, ToastService) => {
        const query$ = ObservableValue('');
        // Refers to selectedOption$, which is declared further down. That works because the body
        // runs only when one of the getters is called, and it makes each dialog start with the
        // option selected at that time. The spread comes last, so the caller's parameters win over
        // these defaults.
        const select = (more: SelectDialogParams<Option> = {}) =>
          makeDialog(
            'tavrin.dialogs',
            'TavrinUiSelectDialog',
          )<Option>({
            options,
            key: 'id',
            displayKey: 'text',
            nullable: true,
            initialOption: selectedOption$.getValue(),
            // Disables "Second", so that the list shows a disabled option next to enabled ones.
            isOptionDisabled: ({ id }) => id === 2,
            ...more,
          });
        const selectedOption$ = ObservableValue<Option | null>(options[0]);
        const selectedFruit$ = ObservableValue<(typeof fruits)[number] | null>(null);
        const formIsSubmitted$ = ObservableValue(false);
        const slider$ = ObservableValue<number | null>(20);

        expose($scope, {
          formIsSubmitted$,
          formIsValid$: ObservableValue(false),
          required$: ObservableValue(''),
          exampleModel: { boolean: false, boolean$: ObservableValue(false) },
          currentUser$,
          query$,
          fruits$: computed($scope, [query$], (query) => fruits.filter(({ name }) => name.toLowerCase().includes(query.toLowerCase()))),
          selectedFruit$,
          isSectionOpen$: ObservableValue(true),
          slider$,
          lower$: ObservableValue(10),
          upper$: ObservableValue(90),
          selectedOption$,
          // Stores the fruit object itself and confirms the choice with a toast, for example "🍐
          // Pear".
          selectFruit(fruit: (typeof fruits)[number]) {
            selectedFruit$.setValue(fruit);
            ToastService.create({ title: `${fruit.emoji} ${fruit.name}`, timeout: 2000 });
          },
          // Resets just these four values. The option, the two bounds and the required text keep
          // what was entered.
          resetForm() {
            formIsSubmitted$.setValue(false);
            query$.setValue('');
            slider$.setValue(null);
            selectedFruit$.setValue(null);
          },
          getSimpleSelect: () => select(),
          // The same select with headings: the options are grouped by groupKey, so that the
          // headings read "Group A" and "Group B".
          getGroupedSelect: () =>
            select({
              groupBy: 'groupKey',
              getTitleForGroup: (key) => `Group ${key}`,
              getSubTitleForOption: ({ text }) => `Subtitle for ${text}`,
              getIconClassNamesForOption: () => 'tvi tvi-number',
            }),
        });
      },
    ),
  )
  .controller(
    'DebugTavrinUiDialogController',
    inject(
      ['$injector', '$scope', 'TavrinConfirmService', 'TavrinUiDialogService'],
      ($injector, $scope, TavrinConfirmService, TavrinUiDialogService) => {
        // An observable, so that getNameDialog passes the names as they are when it is called, not
        // the samples.
        const names$ = ObservableValue(sampleNames);
        const isConfirmed$ = ObservableValue(false);
        const answer$ = ObservableValue('No result, yet');
        expose($scope, {
          names$,
          isConfirmed$,
          answer$,
          getTestDialog: () => makeTestDialog($injector),
          getMasterDialog: () => $injector.get('DebugMasterDialog')(),
          getNameDialog: () => $injector.get('NameTestDialog')(names$.getValue()),
          getActionSheet: () => TavrinUiDialogService.createContextMenu({ templateUrl: '/templates/debug/action-sheet' }),
          // Waits for the answer and then overwrites that of the previous call, so isConfirmed$
          // reflects the latest one.
          confirm: async () =>
            isConfirmed$.setValue(
              await TavrinConfirmService.confirmAsBoolean({
                title: 'Perform Action',
                text: 'This action has some consequences that you should know about. Now that you know, do you want to continue and actually do that thing we are all talking about?',
                okButtonText: 'Do it',
                cancelButtonText: 'Obviously not',
              }),
            ),
          alert: () =>
            ignoreCancel(
              TavrinConfirmService.alert({
                title: 'The end is near',
                text: 'Be prepared! Zombies are coming to get you.',
                okButtonText: 'Ready',
              }),
            ),
          // The answer is stored inside the chain that ignoreCancel wraps, so if the prompt
          // rejects, answer$ keeps its earlier text.
          prompt: () =>
            ignoreCancel(
              TavrinConfirmService.prompt({
                title: 'Please tell me',
                text: 'Which ship should hang in the hall?',
                inputPlaceholder: 'Enter your answer',
                okButtonText: 'Send',
              }).then((answer) => answer$.setValue(answer)),
            ),
        });
      },
    ),
  )
  .factory(
    'DebugTestDialog',
    inject(
      ['$injector', 'TavrinUiDialogService'],
      ($injector, { createDialog }) =>
        ({ testValue }) =>
          createDialog({
            title: `Test Dialog ${uniqueId()}`,
            dialogClassNames: ['example-dialog-class'],
            windowClassNames: ['example-window-class'],
            templateUrl: '/templates/debug/test-dialog',
            controllerAs: 'exampleController',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              // The keys are 1 to 3. The selected tab below is the first object of this same
              // array, not a copy.
              const tabs = ['All', 'Only some', 'None'].map((title, index) => ({ key: index + 1, title }));
              const generated$ = ObservableValue('');
              const closeDelay$ = ObservableValue(0);
              expose($scope, {
                generated$,
                closeDelay$,
                tabs$: ObservableValue(tabs),
                tab$: ObservableValue(tabs[0]),
                generate: () => generated$.setValue(timeText()),
                getTestDialog: () => makeTestDialog($injector),
              });
              // A cancel rejects at once. Otherwise the dialog resolves after the delay set in it,
              // which shows how a close that takes time behaves. Number() is needed because an
              // input may have stored the delay as text, such as '1500'.
              $dialog.setCloseHandler(({ isCancel, resolve, reject }) =>
                isCancel ? reject() : wait(Number(closeDelay$.getValue())).then(() => resolve()),
              );
              // Handed over in the returned object and not through expose, as an example of a
              // dialog with controllerAs.
              return { testValue };
            }),
          }),
    ),
  )
  .factory(
    'DebugMasterDialog',
    inject(
      ['$injector', 'TavrinUiDialogService'],
      ($injector, { createDialog }) =>
        () =>
          createDialog({
            title: `Master ${uniqueId()}`,
            useAsMaster: true,
            templateUrl: '/templates/debug/master-dialog',
            controller: inject(['$scope'], ($scope) => {
              expose($scope, {
                getTestDialog: () => makeTestDialog($injector),
                // Starts from the fixed sample names, since this dialog holds no names of its own.
                getNameDialog: () => $injector.get('NameTestDialog')(sampleNames),
                // Each call creates another master dialog with a new number in its title. The
                // lookup by $injector avoids a factory that depends on itself.
                getMasterDialog: () => $injector.get('DebugMasterDialog')(),
              });
            }),
          }),
    ),
  )
  .factory(
    'NameTestDialog',
    inject(
      ['LastNameTestDialog', 'TavrinUiDialogService'],
      (LastNameTestDialog, { createDialog }) =>
        ({ firstName, lastName }) =>
          createDialog({
            title: 'First Name',
            isForm: true,
            templateUrl: '/templates/debug/name-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              // Copies the arguments into observables, so editing does not touch the caller's
              // object, and a cancel leaves nothing to undo.
              const [firstName$, lastName$] = [ObservableValue(firstName), ObservableValue(lastName)];
              // Read at the time of the call: both the next dialog and the result get what is
              // typed by then.
              const getNames = () => ({ firstName: firstName$.getValue(), lastName: lastName$.getValue() });
              // The last name dialog can be injected directly, as it does not refer back to this
              // one.
              expose($scope, { firstName$, lastName$, getLastNameDialog: () => LastNameTestDialog(getNames()) });
              $dialog.setCloseHandler(({ isCancel, resolve, reject }) => (isCancel ? reject() : resolve(getNames())));
            }),
          }),
    ),
  )
  .factory(
    'LastNameTestDialog',
    inject(
      ['TavrinUiDialogService'],
      ({ createDialog }) =>
        ({ firstName, lastName }) =>
          createDialog({
            title: 'Last Name',
            isForm: true,
            templateUrl: '/templates/debug/last-name-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              // The first name is only passed through, so it needs no observable. expose returns
              // the object it was given, from which lastName$ is taken for the close handler.
              const { lastName$ } = expose($scope, { firstName, lastName$: ObservableValue(lastName) });
              // Resolves with both names, in the same shape as the first dialog. With "Mara"
              // passed in and the last name changed to "Berg", the result is { firstName: 'Mara',
              // lastName: 'Berg' }.
              $dialog.setCloseHandler(({ isCancel, resolve, reject }) =>
                isCancel ? reject() : resolve({ firstName, lastName: lastName$.getValue() }),
              );
            }),
          }),
    ),
  );
