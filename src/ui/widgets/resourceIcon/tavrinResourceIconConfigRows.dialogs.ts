/*
 * Shows and changes the icon, image and colours of one resource through the store. The controller
 * picks the first bound observable that has a value and creates the matching store model for its
 * id. Tiles and image styles are computed from that observable, so a change becomes visible when
 * the store updates the resource, not when the user clicks. Selections that equal the stored value
 * are not dispatched.
 */
import { noop } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { ResourceIconChoice } from '../../contracts';
import { loadResourceImage } from '../images/resourceImage';

/**
 * The names complete the translation keys of the titles. A class has to equal the stored one
 * exactly, apart from spaces around it, for its tile to be selected.
 */
const presets = [
  ['NONE', null],
  ['VACATION', 'fa fa-plane'],
  ['NATURE', 'fa fa-tree'],
  ['EDUCATION', 'fa fa-graduation-cap'],
  ['LAW', 'fa fa-gavel'],
  ['HEALTH', 'fa fa-heart'],
  ['SCIENCE', 'fa fa-flask'],
] as const;

interface Tile {
  id: string;
  title: string;
  /** Null if the resource has no icon of its own. */
  className: string | null;
  /**
   * Shown instead of an icon, and empty if the tile has a class.
   */
  text: string;
  isSelected: boolean;
}

/**
 * Null removes a value, and a field that is left out of an update is not part of the change.
 */
type IconFields = { iconClassNames?: string | null; iconColor?: string | null; iconBackgroundColor?: string | null };
type WithIcon = IconFields & { id: number; name?: string | null; imageId?: string | null };

interface Bindings {
  list$?: ReadOnlyObservableValue<WithIcon | null | undefined>;
  workspace$?: ReadOnlyObservableValue<WithIcon | null | undefined>;
  organization$?: ReadOnlyObservableValue<WithIcon | null | undefined>;
  containerKey?: string;
}

/** Rows in settings dialogs for the icon, image and colours of a list, a workspace or an organization. */
lazyModule('tavrin.dialogs').component('tavrinResourceIconConfigRows', {
  templateUrl: '/templates/tavrinUi/tavrin-resource-icon-config-rows',
  controller: inject(
    [
      '$attrs',
      '$injector',
      '$scope',
      '$translate',
      'ResourceIconSearchDialog',
      'TavrinStore',
      'TavrinUiColorSelectDialog',
      'tavgularComponentBindings',
    ],
    (
      $attrs,
      $injector,
      $scope,
      $translate,
      ResourceIconSearchDialog,
      TavrinStore,
      TavrinUiColorSelectDialog,
      tavgularComponentBindings,
    ) => {
      const { list$, workspace$, organization$, containerKey } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        list$: '?<',
        workspace$: '?<',
        organization$: '?<',
        containerKey: '?*',
      });
      // The list has to stay first, because getTiles recognizes it by its position.
      const kinds = [
        { resource$: list$, getModel: TavrinStore.list },
        { resource$: workspace$, getModel: TavrinStore.workspace },
        { resource$: organization$, getModel: TavrinStore.organization },
      ];
      // Evaluated once, so the resource has to be loaded before the rows are created.
      const kind = kinds.find(({ resource$ }) => resource$?.getValue());
      if (!kind) {
        console.error('Either list$, workspace$ or organization$ needs to be defined');
        // Nothing is exposed to the template in this case.
        return;
      }
      const resource$ = kind.resource$ as ReadOnlyObservableValue<WithIcon>;
      // Bound to the id at this time. The observable is expected to keep holding the same
      // resource.
      const model = kind.getModel({ id: resource$.getValue().id });

      // Missing, empty and blank class names all become null, which is the class of the NONE
      // preset.
      const getSelected = (resource: WithIcon): string | null => (resource.iconClassNames ?? '').trim() || null;
      const isUploading$ = ObservableValue(false);

      /** Errors are reported elsewhere, and the rows always show the stored values. */
      const change = (fields: IconFields) => void TavrinStore.dispatch(model.update(fields)).catch(noop);

      function select(className: string | null) {
        if (className !== getSelected(resource$.getValue())) change({ iconClassNames: className });
      }

      function getTiles(resource: WithIcon): Tile[] {
        const selected = getSelected(resource);
        // A list named " Plans" gets "Pl". The other kinds show a translated word.
        const initials = kind === kinds[0] ? (resource.name ?? '').trim().slice(0, 2) : $translate.instant('DEFAULT');
        // A class outside the presets, such as "fa lucide-sailboat", adds an eighth tile, so that
        // the current icon is visible and one tile is always selected.
        const all = presets.some(([, className]) => className === selected) ? presets : [...presets, ['CUSTOM', selected] as const];
        return all.map(([id, className]) => ({
          id,
          title: $translate.instant(`LIST_SETTINGS_DIALOG.ICONS.${id}`),
          className,
          text: className ? '' : initials,
          isSelected: className === selected,
        }));
      }

      // The image address is written as a JSON string, so quotes and backslashes in it are escaped
      // within the CSS url().
      expose($scope, {
        containerKey,
        isUploading$,
        resource$,
        tiles$: computed($scope, [resource$], getTiles),
        imageStyles$: $scope.AsyncComputedObservableValue(
          [resource$],
          async ({ imageId }) =>
            imageId ? { backgroundImage: `url(${JSON.stringify(await loadResourceImage($injector, imageId, 32))})` } : null,
          null,
        ),
        selectTile: ({ className }: Tile) => select(className),
        getIconSearchDialog: () => ResourceIconSearchDialog(),
        // The dialog's result may be null, which leaves the icon unchanged.
        selectFoundIcon: (icon: ResourceIconChoice | null) => icon && select(icon.className),

        uploadImage([file]: File[]) {
          // One upload runs at a time. Further files are dropped, not queued.
          if (isUploading$.getValue()) return;
          isUploading$.setValue(true);
          const finish = () => isUploading$.setValue(false);
          // Runs finish on success and on failure, so a failed upload does not block the next one.
          TavrinStore.dispatch(model.uploadImage({ file })).then(finish, finish);
        },
        clearImage() {
          if (resource$.getValue().imageId) TavrinStore.dispatch(model.deleteImage()).catch(noop);
        },

        getColorDialog: () => TavrinUiColorSelectDialog({ nullable: true, extendedPicker: true }),
        selectColor(field: 'iconColor' | 'iconBackgroundColor', color: string | null | undefined) {
          // Undefined and null both mean "no colour", so switching between them dispatches
          // nothing.
          if ((color ?? null) !== (resource$.getValue()[field] ?? null)) change({ [field]: color ?? null });
        },
      });
    },
  ),
});
