/*
 * Opens the file pickers of cloud providers, or a dialog for typing a link, and turns each answer
 * into the same link format. A picker first loads the provider's script, then wraps its callbacks
 * in a promise and renames the fields of the result. The pickers are built from plain settings,
 * separate from the service, which wraps their native promises in $q so that callers continue
 * within a digest.
 */
import { ObservableValue } from '../../../binding/observableValue';
import { expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { isSafeLink } from '../../../shared/urls';
import type { FileLink, ThirdPartyFileProviderService } from '../../contracts';
import { globals, loadCloudScript, loadGoogleClient } from './cloudScripts';
import { cloudSettings } from './cloudSettings';

/**
 * Just the fields that are read from a picked document.
 */
type GoogleDocument = { url: string; name: string; sizeBytes: number; mimeType: string };

/** Lets users select files in the pickers of cloud providers. Only links to them are stored. */
export const makeCloudPickers = (
  { dropbox, google, box }: typeof cloudSettings,
  providers: Record<'DROPBOX' | 'GOOGLE_DRIVE' | 'BOX', string>,
) => ({
  async selectDropboxFiles(): Promise<FileLink[]> {
    const chooser = await loadCloudScript('Dropbox', dropbox.scriptUrl, { id: 'dropboxjs', 'data-app-key': dropbox.appKey });
    // Cancelling rejects without a reason, since there is no error to report. Without it, the
    // promise would stay pending after the chooser is closed.
    const files = await new Promise<{ link: string; name: string; bytes: number }[]>((success, reject) =>
      chooser.choose({ success, cancel: () => reject(), linkType: 'preview', multiselect: false }),
    );
    // No type is set, so code that checks types has to expect undefined for these links.
    return files.map(({ link, name, bytes }) => ({ fileUrl: link, fileName: name, size: bytes, provider: providers.DROPBOX }));
  },

  async selectGoogleDriveFiles(): Promise<FileLink[]> {
    const gapi = await loadGoogleClient(google.scriptUrl, ['auth', 'picker']);
    // The callback receives refusals as well, as null or as an object with an error. The promise
    // therefore resolves in both cases, and the outcome is checked afterwards.
    const authorization = await new Promise<{ access_token: string; error?: string } | null>((resolve) =>
      gapi.auth.authorize(
        { client_id: google.clientId, scope: 'https://www.googleapis.com/auth/drive.readonly', immediate: false },
        resolve,
      ),
    );
    // With null there is no error to pass on, so the fixed text is thrown instead.
    if (!authorization || authorization.error) throw authorization?.error ?? 'Tavrin <=> Google: User authorization failed';

    // Read only now, because the picker is available only after the client was loaded.
    const { picker } = globals.google;
    // this never resolves if the user closes the picker
    const documents = await new Promise<GoogleDocument[]>((resolve) => {
      new picker.PickerBuilder()
        .addView(picker.ViewId.DOCS)
        .setOAuthToken(authorization.access_token)
        .setDeveloperKey(google.developerKey)
        .setCallback(({ action, docs }: { action: string; docs: GoogleDocument[] }) => {
          // The callback also runs for other actions, for example when the picker has loaded, and
          // those bring no selection.
          if (action === 'picked') resolve(docs);
        })
        .build()
        .setVisible(true);
      // shown above all dialogs of the client
      for (const element of document.querySelectorAll<HTMLElement>('.picker-dialog')) element.style.zIndex = '99999';
    });
    return documents.map(({ url, name, sizeBytes, mimeType }) => ({
      fileUrl: url,
      fileName: name,
      size: sizeBytes,
      mimetype: mimeType,
      provider: providers.GOOGLE_DRIVE,
    }));
  },

  async selectBoxFiles(): Promise<FileLink[]> {
    const BoxSelect = await loadCloudScript('BoxSelect', box.scriptUrl);
    const files = await new Promise<{ url: string; name: string; size: number }[]>((resolve, reject) => {
      const picker = new BoxSelect({ clientId: box.clientId, linkType: 'shared', multiselect: false });
      // Both callbacks are registered before the popup opens, so no answer can be missed.
      picker.success(resolve);
      picker.cancel(() => reject());
      picker.launchPopup();
    });
    return files.map(({ url, name, size }) => ({ fileUrl: url, fileName: name, size, provider: providers.BOX }));
  },
});

lazyModule('tavrin.dialogs').factory(
  'ThirdPartyFileProviderService',
  inject(
    ['$q', '$translate', 'TavrinControlsShared', 'TavrinUiDialogService'],
    ($q, $translate, { thirdPartyFileProviders }, TavrinUiDialogService): ThirdPartyFileProviderService => {
      // The settings of each provider are read when a picker is opened. A script URL that is
      // changed later still takes effect, but replacing a provider's whole settings object would
      // not.
      const pickers = makeCloudPickers(cloudSettings, thirdPartyFileProviders);

      const askForLink = () =>
        TavrinUiDialogService.createDialog<string>({
          title: $translate.instant('FILES.UPLOAD.ENTER_LINK'),
          submitOnEnter: true,
          dialogClassNames: ['tavrin-ui-dialog--medium'],
          templateUrl: '/templates/shared/controls/files_link_dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const link$ = ObservableValue('');
            const isRefused$ = ObservableValue(false);
            // Any edit hides the refusal, which then appears again only after another submit.
            const endFollowing = link$.onChange(() => isRefused$.setValue(false));
            onScopeEnd($scope, endFollowing);
            expose($scope, { link$, isRefused$ });

            // Closing without submitting rejects with the given reason. A submitted link is
            // trimmed and checked; if it is refused, neither resolve nor reject is called, so the
            // promise stays pending and the user can correct the input.
            $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve, reject }) => {
              const link = link$.getValue().trim();
              if (!isSubmit) reject(reasonToClose);
              else if (isSafeLink(link)) resolve(link);
              else isRefused$.setValue(true);
            });
          }),
        }).open();

      return {
        selectDropboxFiles: () => $q.when(pickers.selectDropboxFiles()),
        selectGoogleDriveFiles: () => $q.when(pickers.selectGoogleDriveFiles()),
        selectBoxFiles: () => $q.when(pickers.selectBoxFiles()),
        // A typed link has no file name or known size, so the address serves as the name and the
        // size is null. An empty answer gives an empty list, not a link without an address.
        selectLinkFiles: () =>
          askForLink().then((link) =>
            link ? [{ fileUrl: link, fileName: link, size: null, provider: thirdPartyFileProviders.LINK }] : [],
          ),
      };
    },
  ),
);
