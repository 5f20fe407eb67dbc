/*
 * Turns a list of accesses into one translated line saying how many users and groups have access.
 * The list is first reduced to counts, and the counts then decide which text is used.
 */
import { countBy } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

lazyModule('tavrin.dialogs').factory(
  'AccessService',
  inject(['$translate'], ($translate) => {
    // `countBy` leaves out kinds that do not occur, so a missing count means 0.
    function getSummaryForAccessCounts({ users = 0, groups = 0 }: { users?: number; groups?: number }) {
      if (users > 0 && groups > 0) return $translate.instant('USER_AND_GROUP_COUNT', { users, groups });
      if (users > 0) return $translate.instant('USER_COUNT', { users });
      if (groups > 0) return $translate.instant('GROUP_COUNT', { groups });
      return $translate.instant('NO_ACCESSES');
    }

    return {
      getSummaryForAccessCounts,
      // accesses for everybody or by password belong to no countable person
      getSummaryForAccesses: (accesses) =>
        getSummaryForAccessCounts(countBy(accesses, ({ userId, groupId }) => (userId ? 'users' : groupId ? 'groups' : 'others'))),
    };
  }),
);
