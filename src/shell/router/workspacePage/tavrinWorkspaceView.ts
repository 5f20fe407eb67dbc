import { ObservableValue } from '../../../binding/observableValue';
import '/templates/workspaces/tavrin-workspace-state.html';
import '/templates/workspaces/tavrin-workspace-view.html';
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { View, Workspace } from '../../../shared/records';
import { getControllerNameForUserViewType, getTemplateUrlForUserViewType } from '../routerService';
import { getScreenTemplate } from '../screens';

interface Bindings {
  workspace$: ReadOnlyObservableValue<Workspace>;
}

/** Renders the view of the workspace that is named in the URL, or else the first one, in the same way as a user view. */
module('tavrin.workspaces').component('tavrinWorkspaceView', {
  templateUrl: '/templates/workspaces/tavrin-workspace-view',
  controller: inject(
    ['$attrs', '$element', '$injector', '$scope', '$state', 'TavrinStore', 'tavgularComponentBindings'],
    ($attrs, $element, $injector, $scope, $state, TavrinStore, tavgularComponentBindings) => {
      const { workspace$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { workspace$: '$' });
      const views = TavrinStore.workspaceViews({ workspaceId: workspace$.getValue().id });
      const status$ = ObservableValue<'loading' | 'empty' | 'shown' | 'failed'>('loading');
      let shown: { uuid: string; scope: angular.IScope } | null = null;
      let latestRequest = 0;

      async function prepareScreen(view: View) {
        const templateUrl = getTemplateUrlForUserViewType(view.type);
        const controllerName = getControllerNameForUserViewType(view.type);
        if (!templateUrl || !controllerName) throw new Error(`A workspace cannot show a view of type ${view.type}.`);
        const [initialElementcategories, initialWorkspacesWithLists] = await Promise.all([
          TavrinStore.elementcategories().load(),
          $injector.get('WorkspacesAndListsLiveCache').getWorkspacesWithLists(),
          $injector.get('tavrinLazyLoad').load($injector.get('TavrinLazyModules').viewModuleNames[view.type] ?? []),
        ]);
        return {
          template: await getScreenTemplate($injector, templateUrl),
          controller: controllerName,
          locals: { initialElementcategories, initialWorkspacesWithLists, initialView: new ($injector.get('ViewModel'))(view) },
        };
      }

      function draw(screen: Awaited<ReturnType<typeof prepareScreen>> | null) {
        shown?.scope.$destroy();
        shown = screen && { uuid: screen.locals.initialView.uuid, scope: $scope.$new(true) };
        const host = $element.children('.tavrin-workspace-page__view').empty();
        $injector.get('NavigationBarParameterService').updateParams({ view: screen?.locals.initialView ?? null });
        if (!screen || !shown) return;
        const link = $injector.get('$compile')(host.html(screen.template).contents());
        $injector.get('$controller')(screen.controller as string, { ...screen.locals, $scope: shown.scope, $element: host });
        link(shown.scope);
      }

      async function reload() {
        const request = ++latestRequest;
        try {
          const all = await views.load();
          const view = all.find(({ shortId, uuid }) => [shortId, uuid].includes($state.params.v)) ?? all[0];
          if (view && view.uuid === shown?.uuid) return;
          const screen = view ? await prepareScreen(view) : null;
          if (request !== latestRequest) return;
          draw(screen);
          status$.setValue(view ? 'shown' : 'empty');
        } catch (error) {
          console.error('The views of the workspace could not be loaded.', error);
          if (request === latestRequest && !shown) status$.setValue('failed');
        }
      }

      // adding or removing views elsewhere may change which one is shown
      onScopeEnd($scope, views.subscribe(reload), () => {
        latestRequest++;
      });
      void reload();
      expose($scope, { workspace$, status$, reload });
    },
  ),
});
