import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { reasonsToCloseDialog as reasons } from '../../shared/constants/dialogs';
import type { GalleryCategory, GalleryTemplate } from '../../shared/records';
import type { CloseHandler } from '../../ui/contracts';
import { filterTemplates, resolveReferences } from './catalogue';

const filterDebounceMilliseconds = 100;

/** The router opens and closes the pages of the gallery. So a page closes only when its state is left. */
const followRouter =
  (goUp: () => unknown, reasonOnExit: string): CloseHandler =>
  ({ reasonToClose, resolve, reject }) => {
    if (reasonToClose === reasons.backButtonClicked) {
      goUp();
      resolve();
    } else if (reasonToClose === reasons.inlineContainerDestroyed || reasonToClose === reasonOnExit) reject();
  };

lazyModule('tavrin.templates')
  .factory(
    'TemplatesDialog',
    inject(
      ['$state', '$translate', 'AuthenticationService', 'TavrinUiDialogService', 'TavrinUrlService'],
      ($state, $translate, AuthenticationService, TavrinUiDialogService, TavrinUrlService) =>
        ({ templates, categories }) =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant('TEMPLATES.TITLE'),
            useAsMaster: true,
            dialogClassNames: ['tavrin-templates'],
            isForm: false,
            // the router closes its pages one by one, and asking in between would keep one of them open
            shouldCloseOnStateChange: () => false,
            templateUrl: '/lazy-modules/tavrin.templates/templates-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              const filterText$ = ObservableValue<string>('');
              const query$ = computed(
                $scope,
                [ObservableValue.debounce(filterText$, filterDebounceMilliseconds)],
                (text) => text?.trim() ?? '',
              );
              expose($scope, {
                filterText$,
                query$,
                categories$: ObservableValue(categories),
                filteredTemplates$: computed($scope, [query$], (query) => filterTemplates(templates, query)),
                state$: TavrinUrlService.state$,
                openCategory: ({ id }: GalleryCategory) => $state.go('templates.categories', { categoryId: id }),
                openTemplate: ({ id }: GalleryTemplate) => $state.go('templates.details', { templateId: id }),
              });
              $dialog.setCloseHandler(({ reasonToClose, reject }) => {
                if (reasonToClose === reasons.inlineContainerDestroyed) reject();
                if (reasonToClose !== reasons.submitButtonClicked) return;
                if (!AuthenticationService.isGuest()) $state.go('index');
                else location.assign(TavrinUrlService.getAbsoluteMarketingPath(TavrinUrlService.marketingPageIds.home));
              });
            }),
          }),
    ),
  )

  .factory(
    'TemplatesCategoryDialog',
    inject(
      ['$state', 'TavrinFileService', 'TavrinUiDialogService'],
      ($state, TavrinFileService, TavrinUiDialogService) =>
        ({ category, templates }) => {
          if (!category) {
            console.warn('No category passed to template category');
            return null;
          }
          return TavrinUiDialogService.createDialog({
            title: category.title,
            isForm: false,
            templateUrl: '/lazy-modules/tavrin.templates/templates-category-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              const [fileId] = category.icon;
              expose($scope, {
                imageUrl: fileId === undefined ? null : TavrinFileService.imageUrl({ fileId, listId: category.listId }),
                templates$: ObservableValue(resolveReferences(category.templateUUIDReferences, templates)),
                openTemplate: ({ id }: GalleryTemplate) => $state.go('templates.categories.template', { templateId: id }),
              });
              $dialog.setCloseHandler(followRouter(() => $state.go('^'), 'tavrin-templates-category-dialog-close-on-exit'));
            }),
          });
        },
    ),
  )

  .factory(
    'TemplatesDetailsDialog',
    inject(
      [
        '$state',
        'AuthenticationService',
        'TavrinUiDialogService',
        'TavrinUrlService',
        'TemplatesService',
        'UiVisibilityService',
        'WorkspacesAndListsLiveCache',
      ],
      ($state, AuthenticationService, TavrinUiDialogService, TavrinUrlService, TemplatesService, UiVisibilityService, liveCache) => {
        async function getPreviewUrl({ listToClone: list, workspaceToClone }: GalleryTemplate) {
          const { workspaceLists, signIn } = UiVisibilityService.getUiElements();
          // published lists are on a host where nobody is signed in
          const hide = AuthenticationService.isGuest() ? [] : [signIn];
          if (list) {
            return TavrinUrlService.getPublicListUrl({ listShortId: list.shortId, listName: list.name, hide: [workspaceLists, ...hide] });
          }
          const { lists } = await liveCache.getWorkspace({ id: workspaceToClone!.id }, { loadIfNotInCache: true });
          const published = lists.find(({ isPublic }) => isPublic);
          return published && TavrinUrlService.getPublicListUrl({ listShortId: published.shortId, listName: published.name, hide });
        }

        return ({ template, categories, currentWorkspace }) => {
          if (!template) {
            console.warn('No template passed to template details');
            return null;
          }
          return TavrinUiDialogService.createDialog({
            title: template.name,
            isForm: false,
            templateUrl: '/lazy-modules/tavrin.templates/templates-details-dialog',
            controller: inject(['$dialog', '$q', '$scope'], ($dialog, $q, $scope) => {
              const isInUse$ = ObservableValue<boolean>(false);
              expose($scope, {
                template,
                categories$: ObservableValue(resolveReferences(template.categoryUUIDReferences, categories)),
                // If the workspace of a template cannot be loaded, there is no preview.
                previewUrl$: ObservableValue.fromPromise($q.when(getPreviewUrl(template))),
                isInUse$,
                openCategory: ({ id }: GalleryCategory) => $state.go('templates.categories', { categoryId: id }),
                async useTemplate() {
                  if (AuthenticationService.isGuest()) {
                    TemplatesService.addTemplateToLocalStorage(template);
                    $state.go('register');
                  } else if (!isInUse$.getValue()) {
                    isInUse$.setValue(true);
                    await TemplatesService.useTemplate({ template, currentWorkspace, userJustLoggedInOrRegistered: false });
                    isInUse$.setValue(false);
                  }
                },
              });
              $dialog.setCloseHandler(followRouter(() => $state.go('^'), 'tavrin-templates-details-dialog-close-on-exit'));
            }),
          });
        };
      },
    ),
  );
