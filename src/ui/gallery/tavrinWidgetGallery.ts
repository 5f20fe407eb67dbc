/*
 * Feeds the template of the widget gallery with sample values, most of them in observables that
 * the widgets can change. A few samples react: the query filters the fruits, toggle changes their
 * choice, a drop refreshes the two lists of steps, and chosen files or a button bring up toasts.
 * The autocomplete is attached separately after linking, because it needs an element from the
 * template.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import '/templates/debug/debug-index.html';
import '/templates/debug/tavrin-ui-list.html';
import '/templates/debug/tavrin-ui-dialog.html';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ChosenFile } from '../contracts';

/** Shows every widget in every state, for developers. Look here for examples before you build a screen. */
lazyModule('tavrin.debug').component('tavrinWidgetGallery', {
  templateUrl: '/templates/debug/widgets',
  controller: inject(
    ['$element', '$injector', '$scope', 'ToastService'],
    function (this: angular.IController, $element, $injector, $scope, ToastService) {
      // The hook is set on the controller instance, which is why the controller is a function with
      // its own this and not an arrow function.
      this.$postLink = () => {
        const element = $element.find('.tavrin-widget-gallery__suggestions');
        const people = ['Ada', 'Alan', 'Barbara'];
        const { destroy } = $injector.get('TavrinUiAutocomplete')({
          element,
          getSuggestions: ({ text }) =>
            text.endsWith('@')
              ? people.map((name) => ({
                  key: name,
                  title: name,
                  subtitle: 'Curator',
                  iconClassNames: 'tvi tvi-members-o',
                  // Replaces the whole text of the element, including the "@" and what was typed
                  // before it.
                  onSelect: () => element.text(name),
                }))
              : [],
        });
        // Ends the autocomplete with the scope, since it was created by hand and not by the
        // template.
        onScopeEnd($scope, destroy);
      };

      // Shows the three states of a tab: tab$ below starts with the second one, and the last is
      // disabled.
      const tabs = [
        { key: 'undated', title: 'Without a date' },
        { key: 'dated', title: 'Dated' },
        { key: 'all', title: 'All', isDisabled: true },
      ];
      // The full list stays here while fruits$ shows the matches, so fruits that are filtered out
      // keep their choice.
      const allFruits$ = ObservableValue(['Apple', 'Cherry', 'Plum'].map((name) => ({ name, isChosen: name === 'Cherry' })));
      const query$ = ObservableValue('');

      const planned$ = ObservableValue(['Unpack the crates', 'Hang the ship model', 'Set the lights'].map((name) => ({ name })));
      const done$ = ObservableValue([{ name: 'Paint the walls' }]);

      expose($scope, {
        title$: ObservableValue('Winter lectures: click to change'),
        planned$,
        done$,
        // the lists are in sections with their own scopes
        dragScope: $scope,
        dragConfiguration: {
          name: 'gallery',
          on: {
            'drop-model'() {
              // A step can move from one list to the other, so both are set. The copies give each
              // observable a new array even if its content was changed in place.
              for (const steps$ of [planned$, done$]) steps$.setValue([...steps$.getValue()]);
            },
          },
        },
        empty$: ObservableValue(''),
        filled$: ObservableValue('Winter lectures'),
        seats$: ObservableValue('0'),
        required$: ObservableValue(''),
        note$: ObservableValue('The model is 140 cm long\nand travels upright.'),
        isValid$: ObservableValue(true),
        showErrors$: ObservableValue(true),
        off$: ObservableValue(false),
        on$: ObservableValue(true),
        tabs$: ObservableValue(tabs),
        tab$: ObservableValue(tabs[1]),
        share$: ObservableValue(0.4),
        lower$: ObservableValue(20),
        upper$: ObservableValue(65),
        isOpen$: ObservableValue(true),
        lines$: ObservableValue([...Array(12).keys()]),
        query$,
        fruits$: computed($scope, [allFruits$, query$], (fruits, query) =>
          fruits.filter(({ name }) => name.toLowerCase().includes(query.toLowerCase())),
        ),

        resources$: ObservableValue([
          { name: 'Exhibition plan', iconClassNames: 'fa fa-ship', iconColor: '#257d90' },
          { name: 'Tour', iconColor: '#607c39' },
          { name: 'Regatta', iconClassNames: 'fa lucide-sailboat', iconColor: '#ffffff', iconBackgroundColor: '#b85075' },
        ]),
        formError$: ObservableValue('The tour ends before it begins.'),
        // A chosen file comes in two shapes: one with a fileUrl has its name in fileName, the
        // other in name. Several names are joined, as in "plan.pdf, bell.jpg".
        showFiles: (files: readonly ChosenFile[]) =>
          ToastService.create({ title: files.map((file) => ('fileUrl' in file ? file.fileName : file.name)).join(', '), timeout: 3000 }),

        // Finds the fruit by name, so names must be unique. Only its entry is replaced by a
        // changed copy: after toggling "Plum", both "Cherry" and "Plum" are chosen. An unknown
        // name changes no entry.
        toggle(fruit: { name: string }) {
          allFruits$.setValue(
            allFruits$.getValue().map((other) => (other.name === fruit.name ? { ...other, isChosen: !other.isChosen } : other)),
          );
        },
        // Shows the toasts together, so that their types and buttons can be compared. The one with
        // the spinner has no type, and none of them sets a timeout.
        showToasts() {
          ToastService.create({ title: 'Uploading 3 files', message: 'harbour-model-1911.jpg', showSpinner: true });
          ToastService.create({
            type: ToastService.SUCCESS,
            title: 'Moved to “Object loans”',
            message: 'Confirm the loan of the harbour model',
            showCustomButton: true,
            customButtonText: 'Undo',
            showOkayButton: true,
          });
          ToastService.create({
            type: ToastService.WARNING,
            title: 'You are offline',
            message: 'Your changes stay on this computer until the connection is back.',
            showDismissButton: true,
          });
          ToastService.create({ type: ToastService.ERROR, title: 'The file was not accepted', showOkayButton: true });
        },
      });
    },
  ),
});
