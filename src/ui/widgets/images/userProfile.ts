import type { ObservableValue as Observable } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose } from '../../../binding/screen';
import { getImageUrl } from '../../../binding/utils/imageUrl';
import { getUserPictureSource, getUserTintClass } from '../../../binding/utils/userPicture';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { User } from '../../../shared/records';

/** The user record that entries, comments and notifications contain. */
type ShownUser = Partial<User> & { roleId?: string };

interface Bindings {
  user$: Observable<ShownUser | undefined>;
  profileSize$?: Observable<number>;
  dragToAssign$?: Observable<boolean>;
  showUserInfo: boolean;
  showUsername: boolean;
  forceInitials: boolean;
  forceImage: boolean;
  hideTitle: boolean;
  showRole: boolean;
}

/** Shows a user's profile image or initials, and optionally the name and role. It can be dragged onto anything that accepts users. */
module('kelbro.authentication').component('tavrinUserProfile', {
  templateUrl: '/templates/binding/tavrin-user-profile',
  controller: inject(
    ['$attrs', '$element', '$injector', '$scope', 'TavrinControlsShared', 'globals', 'tavgularComponentBindings'],
    ($attrs, $element, $injector, $scope, { roles }, globals, tavgularComponentBindings) => {
      const {
        user$,
        profileSize$ = ObservableValue(20),
        dragToAssign$ = ObservableValue(true),
        ...flags
      } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        user$: '$',
        profileSize$: '?$imageWidth',
        dragToAssign$: '?$',
        showUserInfo: '!',
        showUsername: '!',
        forceInitials: '!',
        forceImage: '!',
        hideTitle: '!',
        showRole: '!',
      });
      const { showUserInfo, showUsername, forceInitials, forceImage, hideTitle, showRole } = flags;
      if (!showUserInfo && (showUsername || showRole)) console.warn('Show username and/or role has no effect without showing user info.');
      $element.addClass('tavrin-user-dnd-source-container');

      const withUsername = (name: string | undefined, { username }: ShownUser) => `${name} (${username})`;
      const getStylesForProfileSize = (size: number) => ({
        width: `${size}px`,
        height: `${size}px`,
        maxWidth: `${size}px`,
        maxHeight: `${size}px`,
      });

      const getAttributes = ({ user, dragToAssign }: { user?: ShownUser; dragToAssign: boolean }) =>
        dragToAssign && user ? { 'user-id': user.id } : {};

      async function getImageSource(user: ShownUser, size: number): Promise<string | null> {
        if (globals.isMobileApp && $injector.get('TavrinMobileFileService').isSupported()) {
          return $injector.get('TavrinMobileFileService').getUserImageSrc({ imageLink: user.imageLink });
        }
        return getUserPictureSource(user, size, (image) => getImageUrl($injector.get('TavrinUrlService'), image));
      }

      const showProfileImage$ = computed($scope, [user$], (user?: ShownUser) =>
        Boolean(!forceInitials && user?.imageLink && (user.isImagePreferred || forceImage)),
      );
      const loadingProfileImageFailed$ = ObservableValue(false);
      const profileImageSrc$ = $scope.AsyncComputedObservableValue(
        [user$, profileSize$, showProfileImage$],
        (user, size, isShown) => (user && isShown ? getImageSource(user, size) : null),
        null,
      );
      profileImageSrc$.onChange(() => loadingProfileImageFailed$.setValue(false));

      expose($scope, {
        user$,
        profileSize$,
        dragToAssign$,
        showProfileImage$,
        loadingProfileImageFailed$,
        profileImageSrc$,
        getStylesForProfileSize,

        initials$: computed($scope, [user$], (user?: ShownUser) => user?.initials || '??'),
        title$: computed($scope, [user$], (user?: ShownUser) => (hideTitle || !user ? null : withUsername(user.displayname, user))),
        userInfo$: computed($scope, [user$], (user?: ShownUser) => {
          if (!showUserInfo || !user) return null;
          const name = user.displayname || user.fullname;
          return {
            fullname: showUsername ? withUsername(name, user) : name,
            roleTranslateId: showRole ? roles[user.roleId as keyof typeof roles]?.translateId : undefined,
          };
        }),

        getAttributes,
        getAttributesOfPicture: (user: ShownUser | undefined, dragToAssign: boolean, title: string | null) => ({
          ...getAttributes({ user, dragToAssign }),
          title,
        }),

        getStylesForInitials(initials: string, size: number) {
          const fontSize = Math.round((size / [...initials].length) * 0.75);
          return { ...getStylesForProfileSize(size), fontSize: `${fontSize}px`, lineHeight: `${fontSize + (fontSize % 2)}px` };
        },
        getTintClass: getUserTintClass,
      });
    },
  ),
});
