import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { paginate } from '../../binding/paginate';
import { expose } from '../../binding/screen';
import type { editName } from '../../binding/texts/recordText';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { OrganizationGroup, OrganizationUser } from '../../shared/records';
import type { TextId } from '../../shared/textIds';

type Holder = OrganizationUser | OrganizationGroup;

interface HolderBindings {
  areUsers: boolean;
  /** The translation id of the title. */
  titleId: TextId;
  addTextId: TextId;
  rows: ReturnType<typeof paginate<Holder>>;
  mayRemove$: ReadOnlyObservableValue<boolean>;
  remove(locals: { row: Holder }): void;
  mayAdd$: ReadOnlyObservableValue<boolean>;
  getChoice(): unknown;
  onChosen(locals: { result: unknown }): void;
  /** Only owners can transfer what they own. */
  mayTransfer$: ReadOnlyObservableValue<boolean>;
  getOwnerChoice(): unknown;
  transferOwnership(locals: { user: OrganizationUser }): void;
}

lazyModule('tavrin.organization.settings')
  /** Explains the purpose of a page at its top. */
  .component('tavrinOrganizationExplanation', {
    templateUrl: '/lazy-modules/tavrin.organization.settings/explanation',
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      const { textId } = tavgularComponentBindings<{ textId: TextId }>($scope, $attrs, { textId: '@' });
      expose($scope, { textId });
    }),
  })

  /** A text that is saved when the input loses the focus. */
  .component('tavrinOrganizationTextRow', {
    templateUrl: '/lazy-modules/tavrin.organization.settings/text-row',
    controller: inject(
      ['$attrs', '$scope', '$translate', 'tavgularComponentBindings'],
      ($attrs, $scope, $translate, tavgularComponentBindings) => {
        const { labelId, field } = tavgularComponentBindings<{ labelId: TextId; field: ReturnType<typeof editName> }>($scope, $attrs, {
          labelId: '@',
          field: '*',
        });
        expose($scope, { label: $translate.instant(labelId), field });
      },
    ),
  })

  /** Shows more of the rows that come from `paginate`. */
  .component('tavrinOrganizationMoreRow', {
    templateUrl: '/lazy-modules/tavrin.organization.settings/more-row',
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      const { rows } = tavgularComponentBindings<{ rows: ReturnType<typeof paginate> }>($scope, $attrs, { rows: '*' });
      expose($scope, { rows });
    }),
  })

  /** Shows the users or groups that belong to something or have access to it. They can be removed, and others added. */
  .component('tavrinOrganizationHoldersSection', {
    templateUrl: '/lazy-modules/tavrin.organization.settings/holders-section',
    controller: inject(
      ['$attrs', '$scope', 'TavrinOrganizationService', 'tavgularComponentBindings'],
      ($attrs, $scope, organizations, tavgularComponentBindings) => {
        const bound = tavgularComponentBindings<HolderBindings>($scope, $attrs, {
          areUsers: '!',
          titleId: '*',
          addTextId: '*',
          rows: '*',
          mayRemove$: '!$',
          remove: '&',
          mayAdd$: '!$',
          getChoice: '&',
          onChosen: '&',
          mayTransfer$: '!$',
          getOwnerChoice: '&',
          transferOwnership: '&',
        });
        const { areUsers, titleId, addTextId, rows, mayRemove$, mayAdd$, mayTransfer$, getChoice, getOwnerChoice } = bound;
        expose($scope, {
          areUsers,
          titleId,
          addTextId,
          rows,
          mayRemove$,
          mayAdd$,
          mayTransfer$,
          getName: (holder: Holder) => ('fullname' in holder ? holder.fullname : organizations.getGroupName(holder)),
          getChoice,
          onChosen: (result: unknown) => bound.onChosen({ result }),
          remove: (row: Holder) => bound.remove({ row }),
          getOwnerChoice,
          transferOwnership: (user: OrganizationUser) => bound.transferOwnership({ user }),
        });
      },
    ),
  });
