/*
 * Controls the menu from which users pick files. The accepted types and the permissions are
 * reduced to one object, which decides which sources are offered, whether drawing is possible and
 * which files are taken. Files from the sources and pasted files end in the same select function,
 * which filters them, hands them to the caller and closes the surrounding sheet. Pasting is set up
 * only outside of the mobile app and ends with the scope.
 */
import type { ObservableValue as Observable } from '../../../binding/contracts';
import { startAttempt } from '../../../binding/failureToast';
import { ObservableValue } from '../../../binding/observableValue';
import { expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { describedError } from '../../../shared/utils/errorOf';
import type { ChosenFile, DialogPage } from '../../contracts';
import { describeAccept, readAccept } from './accept';
import { type FileSource, getFileSources } from './fileSources';

/**
 * The two kinds of files name their type differently. Links from some providers have no type, so
 * the result can be undefined.
 */
const mimetypeOf = (file: ChosenFile) => ('fileUrl' in file ? file.mimetype : file.type);

interface Bindings {
  onFilesSelected: (locals: { files: readonly ChosenFile[] }) => unknown;
  allowMultiple$: Observable<boolean>;
  accept?: string;
  imageOnly: boolean;
  allowImages?: boolean;
  allowDrawings?: boolean;
  allowLinks?: boolean;
  allowVideos?: boolean;
  allowAudio?: boolean;
}

/** A menu with all sources for files. The caller receives the selected files and uploads them. */
lazyModule('tavrin.dialogs').component('tavrinUiFilesSelect', {
  templateUrl: '/templates/tavrinUi/tavrin-ui-files-select',
  controller: inject(
    [
      '$attrs',
      '$element',
      '$injector',
      '$scope',
      'TavrinFileService',
      'TavrinGlobalEventService',
      'globals',
      'tavgularComponentBindings',
      'tavrinIsOnMobilePhone',
      'tavrinLazyLoad',
    ],
    (
      $attrs,
      $element,
      $injector,
      $scope,
      TavrinFileService,
      TavrinGlobalEventService,
      { isMobileApp },
      tavgularComponentBindings,
      isOnMobilePhone,
      tavrinLazyLoad,
    ) => {
      // The optional permissions count as given if the attribute is missing, so a caller only
      // names what it wants to forbid.
      const {
        onFilesSelected,
        allowMultiple$,
        imageOnly,
        allowImages = true,
        allowDrawings = true,
        allowLinks = true,
        allowVideos = true,
        allowAudio = true,
        ...given
      } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        onFilesSelected: '&',
        allowMultiple$: '!$',
        accept: '?*',
        imageOnly: '!*',
        allowImages: '?!*',
        allowDrawings: '?!*',
        allowLinks: '?!*',
        allowVideos: '?!*',
        allowAudio: '?!*',
      });
      if (imageOnly && given.accept) console.warn('Passing both imageOnly and accept is not supported. Ignoring accept.');
      const accept: string | undefined = imageOnly ? 'image/*' : given.accept;
      const accepted = readAccept(accept, { images: allowImages, videos: allowVideos, audio: allowAudio, links: allowLinks });

      // the menu that contains the rows, which are rendered before they are added to it
      const findSheet = () =>
        $element.closest('.tavrin-ui-action-sheet-window').length > 0
          ? ($scope.$parent as angular.IScope & { $dialog?: DialogPage }).$dialog
          : undefined;

      // Refused files are reported only if none is left. Of two images and a PDF in an image menu,
      // the images are passed on without a message; the PDF alone leads to the message. An empty
      // list does nothing.
      function select(files: readonly ChosenFile[]) {
        const tellFailure = startAttempt($injector, { title: $injector.get('$translate').instant('FILES.NOT_ACCEPTED') });
        const taken = files.filter((file) => accepted.accepts(mimetypeOf(file)));
        if (taken.length > 0) {
          onFilesSelected({ files: taken });
          // Closes the sheet only after files were taken, so after a refusal the user can choose
          // again. Outside of a sheet there is nothing to close.
          findSheet()?.cancel();
        } else if (files.length > 0) {
          tellFailure(describedError($injector.get('$translate').instant('FILES.ACCEPTED_FORMATS', { formats: describeAccept(accept) })));
        }
      }

      // The browser of a phone counts as a browser here, but offers no dropping. Drawing also
      // needs images to be accepted, not just its own permission.
      expose($scope, {
        accept,
        allowMultiple$,
        isInBrowser: !isMobileApp,
        canDrop: !(isMobileApp || isOnMobilePhone),
        sources$: ObservableValue(getFileSources($injector, accepted)),
        canDraw: accepted.images && allowDrawings,
        select,
        // The source receives the accepted types as a hint, but its files still go through select.
        // $q.when moves the answer into a digest, because sources may return native promises.
        choose: ({ choose }: FileSource) =>
          $injector
            .get('$q')
            .when(choose({ imageOnly: accepted.isImageOnly, accept }))
            // the user has cancelled, or the provider has shown an error
            .then(select, () => {}),
        openDrawing: tavrinLazyLoad.makeDialog('tavrin.dialogs', 'TavrinUiDrawDialog'),
      });
      if (isMobileApp) return;

      // the menu handles pasted files only while there is no dialog on top of it
      const identifier = `tavrin-ui-files-select--${$scope.$id}`;
      const releaseKeys = TavrinGlobalEventService.requestExclusiveKeyListenerAccess(identifier, ({ key }) => key !== 'Escape');
      const endPasting = TavrinFileService.onFilesPasted((files) => {
        // Access is checked at the moment of pasting, not when the delayed selection runs, so a
        // dialog that opens in between does not swallow the files.
        if (TavrinGlobalEventService.hasKeyListenerAccess(identifier)) $scope.$applyAsync(() => select(files));
      });
      // Without this, the menu would keep its key access and go on reacting to pasted files after
      // it is gone.
      onScopeEnd($scope, () => {
        releaseKeys();
        endPasting();
      });
    },
  ),
});
