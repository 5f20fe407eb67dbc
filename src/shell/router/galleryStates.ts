import type { Transition } from '@uirouter/angularjs';
import { type Injectables, inject } from '../../framework/injectables';
import type { TypedStateProvider } from '../../framework/states';
import type { Gallery } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import { makeDialogSlot } from './dialogSlot';
import { resolvePartials } from './routerService';
import { dialogPage, lazyLoad } from './screens';

const galleryModule = 'tavrin.templates';
const containerKey = 'tavrin-templates-dialog';
const closeCategory = 'tavrin-templates-category-dialog-close-on-exit';
const closeDetails = 'tavrin-templates-details-dialog-close-on-exit';

type GalleryData = Injectables['initialTemplateData'];

const findById = <Item extends { id: number }>(items: readonly Item[], id: unknown) =>
  items.find((item) => item.id === Number.parseInt(String(id), 10));

type DetailsDialog = 'TemplatesCategoryDialog' | 'TemplatesDetailsDialog';
type ParametersOf<Name extends DetailsDialog> = Parameters<Injectables[Name]>[0];

interface Details<Name extends DetailsDialog> {
  url: string;
  dialogName: Name;
  /** Returns the dialog's parameters, or nothing if the URL refers to a template or category that does not exist. */
  getParameters: (gallery: GalleryData, transition: Transition) => ParametersOf<Name> | undefined;
  closingReason: string;
  /** Shows the dialog next to the gallery instead of on top of the open dialog. */
  useAsDetails: boolean;
}

function detailsState<Name extends DetailsDialog>({ url, dialogName, getParameters, closingReason, useAsDetails }: Details<Name>) {
  const slot = makeDialogSlot();

  return {
    url,
    views: {},
    onEnter: inject(
      ['$injector', '$state', '$transition$', 'initialTemplateData', 'mainDialogDeferred'],
      ($injector, $state, $transition$, initialTemplateData, mainDialogDeferred) => {
        const parameters = getParameters(initialTemplateData, $transition$);
        if (!parameters) {
          // the gallery then opens its first category
          void $state.go('templates', {}, { location: 'replace', reload: true });
          return;
        }
        // after a reload the category opens in the same transition, and a template opens on top of it
        const isMainOpen = mainDialogDeferred.promise;
        const isReady = useAsDetails ? isMainOpen : isMainOpen.then(() => $transition$.promise.catch(() => {}));
        // the dialogs are part of the module that the gallery loads
        const makeDialog = () => ($injector.get(dialogName) as (parameters: ParametersOf<Name>) => DialogHandle | null)(parameters);
        const fetched = (isReady as Promise<unknown>).then(makeDialog);
        slot.open(fetched, useAsDetails ? { containerKey, useAsDetails } : { containerKey }).catch((reason) => {
          if (reason instanceof Error) console.error(reason);
        });
      },
    ),
    onExit: inject([], () => slot.close(closingReason)),
  };
}

const getTemplate = ({ templates, categories, currentWorkspace }: GalleryData, transition: Transition) => {
  const template = findById(templates, transition.params().templateId);
  return template && { template, categories, currentWorkspace };
};

/** Declares the states for templates of lists and workspaces. */
export function declareGalleryStates($stateProvider: TypedStateProvider) {
  $stateProvider
    .state('templates', {
      url: '/templates',
      params: { currentWorkspace: { value: null } },
      views: {
        '@': dialogPage({
          from: galleryModule,
          name: 'TemplatesDialog',
          containerKey,
          getParameters: (transition) => transition.injector().get('initialTemplateData'),
          onOpen: (transition) => transition.injector().get('mainDialogDeferred').resolve(),
        }),
      },
      resolve: {
        ...resolvePartials.notAvailableOffline,
        templatesDialogContainerKey: inject([], () => containerKey),
        mainDialogDeferred: inject(['$q'], ($q) => $q.defer<void>()),
        lazyLoad: lazyLoad(galleryModule),
        navigationParams: inject(
          ['$translate', 'NavigationBarParameterService', 'translateReady'],
          ($translate, NavigationBarParameterService) =>
            NavigationBarParameterService.setParams({ title: $translate.instant('NAVIGATION.TEMPLATES') }),
        ),
        initialTemplateData: inject(
          ['$transition$', 'TavrinRest', 'ToastService', 'authenticatedUser'],
          async ($transition$, TavrinRest, ToastService, authenticatedUser): Promise<GalleryData> => {
            const { templates, categoryDetails, templateErrors } = await TavrinRest.get<Partial<Gallery>>('templates');
            if (authenticatedUser?.isSuperAdmin) {
              for (const message of templateErrors ?? []) {
                ToastService.create({ type: 'error', title: 'Template definition error', message, showOkayButton: true });
              }
            }
            return {
              templates: templates ?? [],
              categories: categoryDetails ?? [],
              currentWorkspace: $transition$.params().currentWorkspace ?? null,
            };
          },
        ),
      },
      onEnter: inject(
        ['$state', '$state$', '$transition$', 'TavrinTitleService', 'tavrinIsOnMobilePhone', 'initialTemplateData'],
        ($state, $state$, $transition$, TavrinTitleService, tavrinIsOnMobilePhone, { categories, currentWorkspace }) => {
          TavrinTitleService.setTranslatedTitle('NAVIGATION.TEMPLATES');
          if (tavrinIsOnMobilePhone || $transition$.to().name !== $state$.name || categories.length === 0) return;
          $state.go('templates.categories', { categoryId: categories[0].id, currentWorkspace });
        },
      ),
    })
    .state(
      'templates.details',
      detailsState({
        url: '/:templateId',
        dialogName: 'TemplatesDetailsDialog',
        getParameters: getTemplate,
        closingReason: closeDetails,
        useAsDetails: true,
      }),
    )
    .state(
      'templates.categories',
      detailsState({
        url: '/categories/:categoryId',
        dialogName: 'TemplatesCategoryDialog',
        getParameters({ templates, categories }, transition) {
          const category = findById(categories, transition.params().categoryId);
          return category && { category, templates };
        },
        closingReason: closeCategory,
        useAsDetails: true,
      }),
    )
    .state(
      'templates.categories.template',
      detailsState({
        url: '/:templateId',
        dialogName: 'TemplatesDetailsDialog',
        getParameters: getTemplate,
        closingReason: closeDetails,
        useAsDetails: false,
      }),
    );
}
