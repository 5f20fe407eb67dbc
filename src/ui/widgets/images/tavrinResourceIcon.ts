import type { ObservableValue } from '../../../binding/contracts';
import { computed, expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { Workspace } from '../../../shared/records';
import { loadResourceImage } from './resourceImage';

/** The properties of lists, workspaces and organizations that determine their icon. */
interface WithIcon {
  id?: number | null;
  /** Only lists have this property. */
  workspaceId?: number;
  name?: string | null;
  iconClassNames?: string | null;
  iconColor?: string | null;
  iconBackgroundColor?: string | null;
  imageId?: string | null;
}

const organizationColors = { color: '#ffffff', background: '#a129ff' };

const listTints = ['ink', 'brick', 'leaf', 'violet', 'ochre', 'petrol', 'rose', 'moss'];

/** Returns a palette colour for lists without a chosen one. A list always gets the same colour. */
const getDefaultColor = ({ id, workspaceId, iconBackgroundColor }: WithIcon) =>
  id && workspaceId && !iconBackgroundColor ? `var(--palette-${listTints[Math.abs(id) % listTints.length]})` : 'inherit';

interface Bindings {
  resource$: ObservableValue<WithIcon | null | undefined>;
  bigIcon: boolean;
  hideIfUnset: boolean;
  imageSize?: number;
  resourceType: string;
}

/** Shows the icon of a list, a workspace or an organization: an image, an icon of the icon font, or the initials of the name. */
module('tavrin.ui').component('tavrinResourceIcon', {
  templateUrl: '/templates/tavrinUi/tavrin-resource-icon',
  controller: inject(
    ['$injector', '$scope', '$attrs', 'tavgularComponentBindings'],
    ($injector, $scope, $attrs, tavgularComponentBindings) => {
      const { resource$, bigIcon, hideIfUnset, imageSize, resourceType } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        resource$: '$',
        bigIcon: '!',
        hideIfUnset: '!',
        imageSize: '?*',
        resourceType: '@',
      });
      const isOfOrganization = resourceType === 'organization';
      const size = imageSize !== undefined && Number.isFinite(imageSize) ? imageSize : bigIcon ? 75 : 25;

      function getDefaultIcon(resource: WithIcon): string {
        if (isOfOrganization) return 'tvi tvi-3members-o';
        if (resourceType !== 'workspace') return '';
        return $injector.get('appConfig').get('isWorkspaceDashboard')(resource as Workspace)
          ? 'tvi tvi-dashboard'
          : 'tvi tvi-folder-closed';
      }

      expose($scope, {
        icon$: computed($scope, [resource$], (resource: WithIcon | null | undefined) => {
          if (!resource) return null;
          const { iconClassNames, iconColor, iconBackgroundColor, imageId, name } = resource;
          const isHidden = hideIfUnset && !iconClassNames && !iconColor && !iconBackgroundColor && !imageId;
          const signs = iconClassNames || getDefaultIcon(resource);
          return {
            classNames: {
              'tavrin-resource-icon__outer--big': bigIcon,
              'tavrin-resource-icon__outer--without-explicit-background': !iconBackgroundColor,
            },
            styles: {
              color: iconColor || (isOfOrganization ? organizationColors.color : getDefaultColor(resource)),
              background: iconBackgroundColor || (isOfOrganization ? organizationColors.background : ''),
              // in the dark theme, the colours of lists are lighter, and white text would not be readable on them
              filter: isOfOrganization ? 'none' : '',
              display: isHidden ? 'none' : '',
            },
            innerClassNames: signs ? `tavrin-resource-icon__inner--icon fa ${signs}` : 'tavrin-resource-icon__inner--initials',
            initials: signs ? '' : (name ?? '').trim().slice(0, 2),
          };
        }),
        imageStyles$: $scope.AsyncComputedObservableValue(
          [resource$],
          async (resource: WithIcon | null | undefined) =>
            resource?.imageId
              ? { backgroundImage: `url(${JSON.stringify(await loadResourceImage($injector, resource.imageId, size))})` }
              : null,
          null,
        ),
      });
    },
  ),
});
