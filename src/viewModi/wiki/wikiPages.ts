import { v4 as createUuid } from 'uuid';
import type { ReadOnlyObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { textTypes } from '../../shared/constants/texts';
import type { FileRecord, List } from '../../shared/records';
import { type TextKey, textPlaceIn } from '../../shared/utils/texts/textPlace';
import type { ViewModel } from '../../workspaces/contracts';
import type { FilterCounts, WikiGroup, WikiText, WikiViewSettings } from './contracts';
import { countGroups } from './grouping';
import { showLinksInSteps } from './linkSteps';
import { makeWikiDocument, type WikiDocument, type WikiKeys } from './wikiDocument';

interface LandingPageBindings {
  view: ViewModel;
  keys: WikiKeys;
  settings$: Observable<WikiViewSettings>;
  list$: Observable<List>;
  groups$: Observable<WikiGroup[]>;
  canEditLandingPage$: Observable<boolean>;
  showNavigation$: Observable<boolean>;
}

const documentController = inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
  const { page } = tavgularComponentBindings<{ page: WikiDocument }>($scope, $attrs, { page: '*' });
  expose($scope, {
    page,
    editMode$: page.editMode$,
    canEdit$: page.canEdit$,
    renderedHtml$: page.renderedHtml$,
    isPlainText$: page.isPlainText$,
  });
});

lazyModule('tavrin.viewModi.wiki')
  /** Shows the text of a page, or its editor. */
  .component('tavrinWikiBody', { templateUrl: '/lazy-modules/tavrin.viewModi.wiki/wiki-body', controller: documentController })
  /** Shows the button "Edit", or "Discard" and "Save". */
  .component('tavrinWikiEditButtons', {
    templateUrl: '/lazy-modules/tavrin.viewModi.wiki/wiki-edit-buttons',
    controller: documentController,
  })

  /** Shows the view's own text while no entry is selected. */
  .component('tavrinWikiViewLandingPage', {
    templateUrl: '/lazy-modules/tavrin.viewModi.wiki/wiki-landing-page',
    controller: inject(
      ['$attrs', '$injector', '$scope', 'TavrinStore', 'tavgularComponentBindings'],
      ($attrs, $injector, $scope, TavrinStore, tavgularComponentBindings) => {
        const { view, keys, settings$, list$, groups$, canEditLandingPage$, showNavigation$ } =
          tavgularComponentBindings<LandingPageBindings>($scope, $attrs, {
            view: '*',
            keys: '*',
            settings$: '<',
            list$: '<',
            groups$: '<',
            canEditLandingPage$: '<',
            showNavigation$: '<',
          });
        const readText = ({ mainTextData }: WikiViewSettings): WikiText => ({ text: '', textType: textTypes.MARKDOWN, ...mainTextData });
        const stored$ = computed($scope, [settings$], readText);
        const page = makeWikiDocument($injector, $scope, {
          keys,
          key$: ObservableValue<TextKey>(textPlaceIn({ uuid: view.uuid, listId: list$.getValue().id }, 'startPage')),
          stored$,
          canEdit$: canEditLandingPage$,
          getTitle: () => list$.getValue().name,
          getDefaultTextType: () => stored$.getValue().textType,
          uploadFile: ({ file }) =>
            TavrinStore.dispatch<FileRecord>(TavrinStore.listFiles({ listId: list$.getValue().id }).upload({ uuid: createUuid(), file })),
          getPlace: () => ({
            load: () => readText(view.getSettings()),
            async save({ text, textType }) {
              // without the right, the text would be saved for this user only
              if (!canEditLandingPage$.getValue())
                return $injector.get('TextEditing').offerLostText(list$.getValue().name, { text, textType });
              view.extendSettings<WikiViewSettings>({ mainTextData: { text, textType } });
              return view.save();
            },
          }),
        });
        expose($scope, { page, list$, groups$, showNavigation$ });
      },
    ),
  })

  /** Shows the table of contents below a page. */
  .component('tavrinWikiViewNavigation', {
    templateUrl: '/lazy-modules/tavrin.viewModi.wiki/wiki-navigation',
    controller: inject(
      ['$attrs', '$scope', 'TavrinWikiViewModusService', 'tavgularComponentBindings'],
      ($attrs, $scope, { getLinkGroups }, tavgularComponentBindings) => {
        const { list$, groups$ } = tavgularComponentBindings<Pick<LandingPageBindings, 'list$' | 'groups$'>>($scope, $attrs, {
          list$: '<',
          groups$: '<',
        });
        const linkGroups$ = computed($scope, [list$, groups$], getLinkGroups);
        expose($scope, {
          ...showLinksInSteps($scope, linkGroups$),
          groupsFilterCounts$: computed($scope, [groups$], countGroups),
        });
      },
    ),
  })

  /** Shows the number of groups that match the filter. */
  .component('tavrinWikiFilterBadge', {
    templateUrl: '/lazy-modules/tavrin.viewModi.wiki/wiki-filter-badge',
    controller: inject(
      ['$attrs', '$scope', '$translate', 'tavgularComponentBindings'],
      ($attrs, $scope, $translate, tavgularComponentBindings) => {
        const { filterCounts$ } = tavgularComponentBindings<{ filterCounts$: Observable<FilterCounts | undefined> }>($scope, $attrs, {
          filterCounts$: '$',
        });
        const describe = ({ total, filtered }: FilterCounts) =>
          $translate.instant('FILTERS.FILTERS_POPUP.FILTERED_INFO', {
            itemCount: total,
            filteredItemCount: filtered,
            itemName: $translate.instant('WIKI_VIEW.CHAPTERS', { count: total }),
          });
        expose($scope, { displayString$: computed($scope, [filterCounts$], (counts) => (counts?.total ? describe(counts).trim() : '')) });
      },
    ),
  });
