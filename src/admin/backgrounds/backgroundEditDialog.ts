/*
 * Builds the dialog that creates, changes or deletes an admin background. The form lives in
 * observables that start from the given background, and `edited$` combines them into the record to
 * send, or null while a required image is missing. All requests for saving and deleting start in
 * the close handler, which uploads new files before it writes the record. When a request fails,
 * the handler reports it and neither resolves nor rejects the dialog.
 */
import type { ObservableValue as Observable } from '../../binding/contracts';
import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { backgroundThemes, backgroundTypes } from '../../shared/constants/backgrounds';
import { apps } from '../../shared/editions';
import type { AppType, Background } from '../../shared/records';
import { path } from '../../shared/urls';
import type { SelectDialogParams } from '../../ui/contracts';

const { ADMIN_COLOR, ADMIN_IMAGE, ADMIN_TEXTURE, ADMIN_THEMES } = backgroundTypes;
/**
 * `remove` submits the dialog with this reason, by which the close handler tells a confirmed
 * deletion from an ordinary submit.
 */
const deleteReason = 'admin-delete-background';
const themeBackgrounds = [
  { id: backgroundThemes.TRON, name: 'Tron' },
  { id: backgroundThemes.MATRIX, name: 'Neo' },
  { id: backgroundThemes.IRON_MAN, name: 'Tony' },
];

/** A file selected in this dialog, or an image that was uploaded before. */
type Image = File | { shortId: string } | null;

const requiresImage = (type: string) => type === ADMIN_IMAGE || type === ADMIN_TEXTURE;

/**
 * The tags differ by app, so they are read from the app's own configuration. The app must have a
 * `backgrounds` interface, or the destructuring throws; `editions$` lists only apps that have one.
 */
function tagOptionsOf(appType: AppType) {
  const { visible, lightDefault, darkDefault } = apps[appType].interfaces.backgrounds;
  return [
    { tag: visible, name: 'Visible' },
    { tag: lightDefault, name: 'Light Default' },
    { tag: darkDefault, name: 'Dark Default' },
  ];
}

/**
 * The background is bound here, so each opened dialog gets a controller with its own starting
 * values. A background without an `id` is a new one.
 */
const makeController = (background: Partial<Background>) =>
  inject(
    [
      '$dialog',
      '$scope',
      'BackgroundsService',
      'SharedAppLogic',
      'TavrinConfirmService',
      'TavrinFileService',
      'TavrinFileUploadService',
      'tavrinLazyLoad',
      'TavrinRestInternal',
      '$injector',
    ],
    (
      $dialog,
      $scope,
      BackgroundsService,
      SharedAppLogic,
      TavrinConfirmService,
      TavrinFileService,
      TavrinFileUploadService,
      { makeDialog },
      TavrinRestInternal,
      $injector,
    ) => {
      const { BACKGROUND_TYPES, BACKGROUND_STYLES } = BackgroundsService;
      const { theme, id } = background;
      // Falls back to the first option, so a select has a value even for a new background or one
      // with an unknown id. A plain theme such as dark, for example, leaves the first entry of
      // `themeBackgrounds` selected.
      const findOrFirst = <Option extends { id: string }>(options: readonly Option[], wanted: unknown) =>
        options.find((option) => option.id === wanted) ?? options[0];
      const imageOf = (shortId?: string | null) => ObservableValue<Image>(shortId ? { shortId } : null);

      const type$ = ObservableValue(findOrFirst(BACKGROUND_TYPES, background.type));
      // The one stored theme is split into two switches here and joined again in `edited$`. Dark
      // transparent, for example, gives true and true, and `edited$` then takes index 1 of the
      // dark pair, "darkTransparent".
      const dark$ = ObservableValue(theme === backgroundThemes.DARK || theme === backgroundThemes.DARK_TRANSPARENT);
      const transparent$ = ObservableValue(theme === backgroundThemes.LIGHT_TRANSPARENT || theme === backgroundThemes.DARK_TRANSPARENT);
      const themeBackground$ = ObservableValue(findOrFirst(themeBackgrounds, theme));
      const colorHex$ = ObservableValue(background.colorHex ?? '');
      const image$ = imageOf(background.fileId);
      const previewImage$ = imageOf(background.previewFileShortId);
      const style$ = ObservableValue(findOrFirst(BACKGROUND_STYLES, background.style));
      const resourceTags$ = ObservableValue(background.resourceTags ?? []);

      const edited$ = computed(
        $scope,
        [type$, dark$, transparent$, themeBackground$, colorHex$, image$, style$, resourceTags$],
        (type, dark, transparent, themeBackground, colorHex, image, style, resourceTags) => {
          // Null marks the form as invalid: `isInvalid$` becomes true and a submit sends nothing.
          if (requiresImage(type.id) && !image) return null;
          const plainThemes = dark ? (['dark', 'darkTransparent'] as const) : (['light', 'lightTransparent'] as const);
          // A blank colour is sent as null, and a style only together with an image. The ids of
          // the files are missing here because a new file gets its id only when `save` uploads it.
          return {
            type: type.id,
            theme: type.id === ADMIN_THEMES ? themeBackground.id : plainThemes[Number(transparent)],
            colorHex: colorHex.trim() || null,
            ...(image && { style: style.id }),
            resourceTags: resourceTags.map(({ tag, appType }) => ({ tag, appType })),
          } as Background;
        },
      );

      // Each selected file gets an object URL that keeps the file in memory until it is revoked,
      // so the URLs are collected and released together when the dialog's scope ends.
      const objectUrls: string[] = [];
      onScopeEnd($scope, () => objectUrls.forEach(URL.revokeObjectURL));
      function urlOf(image: Image) {
        // An image uploaded before is shown by its id and needs no object URL; null stays null.
        if (!(image instanceof File)) return image && TavrinFileService.imageUrl({ fileId: image.shortId });
        objectUrls.push(URL.createObjectURL(image));
        return objectUrls.at(-1);
      }
      const imageRow = (value$: Observable<Image>) => ({
        url$: computed($scope, [value$], urlOf),
        // An empty file list leaves the current image in place.
        choose: ([file]: FileList) => file && value$.setValue(file),
        remove: () => value$.setValue(null),
      });
      const select = <Option>(params: SelectDialogParams<Option>) => makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog')(params);
      const translated = { key: 'id', displayKey: 'translateId', translateOptions: true };
      const tagsOf = (appType: AppType) => resourceTags$.getValue().filter((resourceTag) => resourceTag.appType === appType);

      expose($scope, {
        isNew: id === undefined,
        type$,
        dark$,
        transparent$,
        themeBackground$,
        colorHex$,
        style$,
        image: imageRow(image$),
        previewImage: imageRow(previewImage$),
        isTheme$: computed($scope, [type$], (type) => type.id === ADMIN_THEMES),
        imageHeading$: computed($scope, [type$], (type) =>
          type.id === ADMIN_COLOR ? null : `Background Image (${requiresImage(type.id) ? 'Required' : 'Optional'})`,
        ),
        isInvalid$: computed($scope, [edited$], (edited) => !edited),
        editions$: computed($scope, [resourceTags$], () =>
          Object.values(apps)
            .filter(({ interfaces }) => interfaces.backgrounds?.visible)
            .map(({ type }) => {
              // A stored tag that the app's configuration does not contain stays visible under its
              // raw value instead of vanishing from the list.
              const nameOf = ({ tag }: { tag: string }) =>
                tagOptionsOf(type).find((option) => option.tag === tag)?.name ?? `Unknown Tag (${tag})`;
              return {
                type,
                name: SharedAppLogic.getAppShortName(type),
                icon: SharedAppLogic.getAppIconClassNames(type),
                tags: tagsOf(type).map(nameOf).join(', ') || 'None',
              };
            }),
        ),
        getTypeDialog: () => select({ ...translated, options: BACKGROUND_TYPES, initialOption: type$.getValue() }),
        getStyleDialog: () => select({ ...translated, options: BACKGROUND_STYLES, initialOption: style$.getValue() }),
        getThemeDialog: () =>
          select({ key: 'id', displayKey: 'name', options: themeBackgrounds, initialOption: themeBackground$.getValue() }),
        getTagDialog(appType: AppType) {
          const options = tagOptionsOf(appType);
          // The select shows one tag, so for an app with several only the first is preselected.
          const initialOption = options.find(({ tag }) => tag === tagsOf(appType)[0]?.tag);
          return select({ key: 'tag', displayKey: 'name', nullable: true, options, initialOption });
        },
        // Leaves the app with one tag, or with none for null, and keeps the tags of other apps. If
        // an app has Visible and Dark Default, choosing Light Default replaces both.
        setTag(appType: AppType, option: { tag: string } | null) {
          // Choosing a tag that the app already has changes nothing, even if it has several. Null
          // matches no tag here, so it goes on to the removal.
          if (tagsOf(appType).some(({ tag }) => tag === option?.tag)) return;
          const others = resourceTags$.getValue().filter((resourceTag) => resourceTag.appType !== appType);
          resourceTags$.setValue(option ? [...others, { appType, tag: option.tag }] : others);
        },
        // Call this only while `isInvalid$` is false, because `edited$` holds null otherwise.
        preview: () => BackgroundsService.previewAdminBackground(edited$.getValue()!),
        // Sends no request itself: after the confirmation it submits the dialog, so the close
        // handler deletes the background and reports a failure.
        async remove() {
          const question = { title: 'Delete Background', text: "Are you sure you want to delete this background? This can't be undone!" };
          if (await TavrinConfirmService.confirmAsBoolean({ ...question, okButtonText: 'Delete', okButtonClass: 'tavrin-button-danger' }))
            $dialog.submit(deleteReason);
        },
      });

      // Resolves with the id to store. Only a newly selected file is uploaded; an earlier image
      // gives its known id, and no image gives null.
      async function upload(image: Image): Promise<string | null> {
        const uploaded =
          image instanceof File ? await TavrinFileUploadService.uploadUserFile({ file: image, waitForServerResponse: true }) : image;
        return uploaded?.shortId ?? null;
      }

      // Both uploads run at the same time and must succeed before the record is written, so a
      // failed upload leaves the stored background unchanged. Null ids are sent too, which is how
      // a removed image reaches the server.
      async function save(edited: Background) {
        const [fileId, previewFileShortId] = await Promise.all([upload(image$.getValue()), upload(previewImage$.getValue())]);
        const body = { ...edited, fileId, previewFileShortId };
        return id === undefined
          ? TavrinRestInternal.post('admin/backgrounds', body)
          : TavrinRestInternal.put(path`admin/backgrounds/${id}`, body);
      }

      // A click outside is ignored and a cancel rejects at once. Otherwise the dialog resolves
      // only after the server has answered, with that answer.
      $dialog.setCloseHandler(async ({ reasonToClose, isCancel, resolve, reject }) => {
        if (reasonToClose === $dialog.reasonsToClose.clickOutside) return;
        if (isCancel) return reject();
        const [isDeletion, edited] = [reasonToClose === deleteReason, edited$.getValue()];
        const title = isDeletion ? 'Deletion Failed!' : id === undefined ? 'Creation Failed!' : 'Update Failed!';
        const tellFailure = startAttempt($injector, { title, action: 'background' });
        try {
          // Deletion comes first and does not look at `edited`, so it also works while the form
          // lacks a required image.
          if (isDeletion) resolve(await TavrinRestInternal.delete(path`admin/backgrounds/${id!}`));
          else if (edited) resolve(await save(edited));
        } catch (error) {
          tellFailure(error);
        }
      });
    },
  );

lazyModule('tavrin.admin').factory(
  'AdminBackgroundEditDialog',
  inject(
    ['TavrinUiDialogService'],
    ({ createDialog }) =>
      ({ background }) =>
        createDialog({
          title: 'Admin Background',
          dialogClassNames: ['tavrin-ui-dialog--medium'],
          templateUrl: '/lazy-modules/tavrin.admin/admin-background-edit-dialog',
          controller: makeController(background),
        }),
  ),
);
