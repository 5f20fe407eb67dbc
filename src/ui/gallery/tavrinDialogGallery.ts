/*
 * Exposes functions that each open one sample: pages, a wizard, a dockable panel, a master dialog
 * with details, dialogs of lazy modules, a menu and alerts. Most of the pages come from getPage,
 * which calls itself for the next page and passes its options on. The only state the samples share
 * is name$, which the prompt reads and writes.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

/** Examples of dialogs in every mode, with pages, menus and alerts. */
lazyModule('tavrin.debug').component('tavrinDialogGallery', {
  templateUrl: '/templates/debug/dialogs',
  controller: inject(
    ['$scope', 'ResourceIconSearchDialog', 'TavrinConfirmService', 'TavrinUiActionSheet', 'TavrinUiDialogService', 'tavrinLazyLoad'],
    ($scope, ResourceIconSearchDialog, TavrinConfirmService, TavrinUiActionSheet, TavrinUiDialogService, { makeDialog }) => {
      const sections = [
        { title: 'Settings', icon: 'tvi tvi-settings' },
        { title: 'Members', icon: 'tvi tvi-3members-o', count: 6 },
        { title: 'Fields', icon: 'tvi tvi-enumeration', count: 8 },
        { title: 'Activities', icon: 'tvi tvi-activities' },
      ];
      const name$ = ObservableValue('Winter lectures');
      // Serves both as the action of menu entries and as the handler for rejections, where the
      // sample has nothing to do.
      const nothing = () => {};

      /** Creates a page that opens the next one in its own container. */
      const getPage = (number: number, options = {}): ReturnType<typeof TavrinUiDialogService.createDialog> =>
        TavrinUiDialogService.createDialog({
          title: `Page ${number}`,
          templateUrl: '/templates/debug/dialog-page',
          controller: inject(['$scope'], (scope) => {
            expose(scope, { lines: [...Array(number * 3).keys()], getNextPage: () => getPage(number + 1, options) });
          }),
          ...options,
        });

      // The dialogs are created inside these functions, so nothing opens until the template calls
      // one.
      expose($scope, {
        name$,
        getPage,
        getWizard: () => getPage(1, { isWizard: true }),
        // The title given here replaces "Page 2", because options are spread after the defaults.
        // Pages opened from the panel keep that title and the dock settings.
        getPanel: () => getPage(2, { title: 'Filters', isForm: false, dockableAs: 'galleryPanel', preferredDockMode: 'innerLeft' }),
        // Page 3 with the title of the section, so it has 9 lines. The number decides only how
        // long the content is.
        getDetails: (title: string) => getPage(3, { title }),
        getSettings: () =>
          TavrinUiDialogService.createDialog({
            title: 'Exhibition plan',
            isForm: false,
            useAsMaster: true,
            templateUrl: '/templates/debug/dialog-master',
            controller: inject(['$scope'], (scope) => {
              // The sections carry no content of their own: their titles are passed to getDetails
              // to tell the detail pages apart.
              expose(scope, { sections$: ObservableValue(sections), getDetails: (title: string) => getPage(3, { title }) });
            }),
          }),
        getIconSearch: () => ResourceIconSearchDialog(),
        getEmojis: makeDialog('tavrin.dialogs', 'TavrinUiEmojiDialog'),
        // Wrapped in a function to supply sample arguments, whereas getEmojis above exposes the
        // opener itself and leaves the arguments to the template.
        getLinkForm: () => makeDialog('tavrin.dialogs', 'RichTextAddLinkDialog')({ selectedText: 'the floor plan' }),
        getDrawing: () => makeDialog('tavrin.dialogs', 'TavrinUiDrawDialog')({}),
        // Each row has three cells, and columnAlignments has one entry for each column, with the
        // amounts on the right.
        getTableEditor: () =>
          makeDialog(
            'tavrin.dialogs.tableEditor',
            'TavrinUiTableEditorDialog',
          )({
            headerRow: true,
            rows: [
              ['Room', 'Object', 'Insured for'],
              ['1', 'Harbour model, 1911', '€ 12,000'],
              ['2', 'Fog bell', '€ 800'],
            ],
            columnAlignments: ['left', 'left', 'right'],
          }),
        getMenu: () =>
          TavrinUiActionSheet([
            { title: 'Add a task', iconClassNames: 'tvi tvi-add', onClick: nothing },
            { title: 'Copy link', iconClassNames: 'tvi tvi-link', subTitle: 'For members only', onClick: nothing },
            { title: 'Archive', iconClassNames: 'tvi tvi-archive', destructive: true, onClick: nothing },
          ]),
        // Nothing is archived here. The catch keeps a dismissed question from becoming an
        // unhandled rejection, as in the samples below.
        ask: () =>
          TavrinConfirmService.confirmDelete({
            title: 'Archive “Wall texts”?',
            text: 'Its 23 texts go with it. You can bring the list back from the archive.',
            okButtonText: 'Archive',
          }).catch(nothing),
        askLong: () =>
          TavrinConfirmService.confirm({
            title: 'Save your changes?',
            okButtonText: 'Save and close',
            cancelButtonText: 'Discard them',
          }).catch(nothing),
        tell: () => TavrinConfirmService.alert({ title: 'The list is empty', text: 'There is nothing to print.' }).catch(nothing),
        // Starts with the current name. The second argument of then takes the rejection of the
        // prompt, in which case name$ stays as it is.
        askName: () =>
          TavrinConfirmService.prompt({ title: 'Name of the view', inputPlaceholder: 'Name', inputValue: name$.getValue() }).then(
            (name) => name$.setValue(name),
            nothing,
          ),
        // The promise is created on the call, so the 3 seconds begin when the spinner is requested
        // and not when the gallery is drawn.
        waitFor: () =>
          TavrinConfirmService.cancelableSpinner({
            title: 'Preparing 340 pages',
            promise: new Promise((resolve) => setTimeout(resolve, 3000)),
          }).catch(nothing),
      });
    },
  ),
});
